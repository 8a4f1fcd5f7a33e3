// The stresses of a section at one place along the way. What changes evenly along the way is taken from the whole
// part; what happens in the section is solved.
import { clamp } from '../../../base/numbers';
import { dot, type Vec2, type Vec3 } from '../../../base/vec';
import { type Elastic, lame } from '../element';
import { addScaled } from '../solver/vectors';
import type { Moves } from './box';
import { POINTS, shapes9, slopes9 } from './quadratic';
import { heldNodes, inCell, FLAT_NODES as NODES, nodeAt, type SectionCells } from './section-cells';
import { sectionSolver } from './section-solver';
import type { Sweep } from './sweep';

export interface Stretch {
  /** Between which places the face runs. */
  from: number;
  to: number;
  /** mm, between two places that are solved, and over which movements along the way are compared. */
  step: number;
  reach: number;
}

interface Place {
  shapes: Float64Array;
  dx: number[];
  dy: number[];
}

const placesAt = (at: Vec2[], side: Vec2): Place[] =>
  at.map(([x, y]) => {
    const shapes = new Float64Array(NODES);
    shapes9(x, y, shapes);
    const [dx, dy] = slopes9(x, y, side);
    return { shapes, dx, dy };
  });

const INNER = [0, 1, 2, 3].map(
  (p): Vec2 => [(p & 1 ? 1 : -1) / Math.sqrt(3), (p & 2 ? 1 : -1) / Math.sqrt(3)],
);
/** What a node has of each inner point's value, in a straight line through them. */
const OUTWARDS = Array.from({ length: NODES }, (_, a) =>
  INNER.map(([x, y]) => ((1 + 3 * x * ((a % 3) - 1)) * (1 + 3 * y * (Math.floor(a / 3) - 1))) / 4),
);

/** How movements change along the way, at the middle of a section and for each mm across it. */
type Even = [number, number, number];

/** Six for each node of the section: in it, along the way, and the three shears. */
export type StressesAt = (along: number) => Float64Array;

/** Null where the section holds no material that can be solved. */
export function stressesAlong(
  cells: SectionCells,
  mat: Elastic,
  sweep: Sweep,
  stretch: Stretch,
  moves: Moves,
): StressesAt | null {
  const { n, side, low, live, share, nodes, held } = cells;
  const probes = probesIn(cells);
  if (probes.length < 4 || !held.includes(1)) return null;
  const middle = low.map((at, q) => at + (n[q] * side[q]) / 2);
  const planeOf = planeFit(probes.map(([x, y]) => [x - middle[0], y - middle[1]]));
  const { lambda, G } = lame(mat);
  /** Round a ring, what moves outwards grows: by so much for each mm. */
  const growth = (x: number) => (sweep.round ? 1 / x : 0);
  const { solveFlat, solveAlong, flatLoads, alongLoads } = systemsOf(cells, mat, middle, growth);

  const inner = placesAt(INNER, side);
  const edge = heldNodes(cells);
  const [here, there, moved] = [0, 1, 2].map(() => new Float64Array(3));

  function solveAt(along: number): Float64Array {
    const ways = sweep.waysAt(along);
    const seen = (v: ArrayLike<number>, q: number) =>
      ways[q][0] * v[0] + ways[q][1] * v[1] + ways[q][2] * v[2];
    const [u, w] = [new Float64Array(2 * held.length), new Float64Array(held.length)];
    for (const node of edge) {
      moves(...sweep.pointAt([...nodeAt(cells, node), along]), moved);
      [u[2 * node], u[2 * node + 1], w[node]] = [seen(moved, 0), seen(moved, 1), seen(moved, 2)];
    }
    const ends = [along - stretch.reach, along + stretch.reach];
    const [back, ahead] = sweep.round ? ends : ends.map(at => clamp(at, stretch.from, stretch.to));
    const slopes = probes.map(([x, y]) => {
      // A millimetre along the way is longer further out.
      const length = (ahead - back) * (sweep.round ? (2 * Math.PI * x) / sweep.round : 1);
      moves(...sweep.pointAt([x, y, back]), here);
      moves(...sweep.pointAt([x, y, ahead]), there);
      moves(...sweep.pointAt([x, y, along]), moved);
      for (let q = 0; q < 3; q++) there[q] = (there[q] - here[q]) / length;
      return [seen(there, 0), seen(there, 1), seen(there, 2) - growth(x) * seen(moved, 0)];
    });
    const [shear1, shear2, pull] = [0, 1, 2].map(q => planeOf(slopes.map(slope => slope[q])));
    const [fu, fw] = [new Float64Array(u.length), new Float64Array(w.length)];
    for (let k = 0; k < 3; k++) {
      addScaled(fu, -pull[k], flatLoads[k]);
      addScaled(fw, -shear1[k], alongLoads[k]);
      addScaled(fw, -shear2[k], alongLoads[3 + k]);
    }
    solveFlat(u, fu);
    solveAlong(w, fw);
    return stressesOf(u, w, shear1, shear2, pull);
  }

  function stressesOf(
    u: Float64Array,
    w: Float64Array,
    shear1: Even,
    shear2: Even,
    pull: Even,
  ): Float64Array {
    const [sums, counts] = [new Float64Array(6 * held.length), new Float64Array(held.length)];
    const own = new Float64Array(24);
    for (const [e, c] of live.entries()) {
      for (const [p, { shapes, dx, dy }] of inner.entries()) {
        const [x, y] = inCell(cells, c, INNER[p]);
        const even = ([a, b, d]: Even) => a + b * (x - middle[0]) + d * (y - middle[1]);
        let [xx, yy, zz, xy, yz, zx] = [0, 0, even(pull), 0, even(shear2), even(shear1)];
        const ring = growth(x);
        for (let a = 0; a < NODES; a++) {
          const node = nodes[NODES * e + a];
          xx += dx[a] * u[2 * node];
          yy += dy[a] * u[2 * node + 1];
          zz += ring * shapes[a] * u[2 * node];
          xy += dy[a] * u[2 * node] + dx[a] * u[2 * node + 1];
          yz += dy[a] * w[node];
          zx += dx[a] * w[node];
        }
        const all = lambda * (xx + yy + zz);
        own.set([all + 2 * G * xx, all + 2 * G * yy, all + 2 * G * zz, G * xy, G * yz, G * zx], 6 * p);
      }
      for (let a = 0; a < NODES; a++) {
        const node = nodes[NODES * e + a];
        counts[node] += share[e];
        for (let p = 0; p < 4; p++) {
          const part = share[e] * OUTWARDS[a][p];
          for (let q = 0; q < 6; q++) sums[6 * node + q] += part * own[6 * p + q];
        }
      }
    }
    for (let node = 0; node < counts.length; node++)
      if (counts[node]) for (let q = 0; q < 6; q++) sums[6 * node + q] /= counts[node];
    return sums;
  }

  return solveAt;
}

/** Some places well within the material. */
function probesIn({ n, side, low, live, share }: SectionCells): Vec2[] {
  const whole = live.filter((_, e) => share[e] > 0.9);
  const every = Math.max(1, Math.floor(whole.length / 24));
  return whole
    .filter((_, k) => k % every === 0)
    .map(
      (c): Vec2 => [low[0] + ((c % n[0]) + 0.5) * side[0], low[1] + (Math.floor(c / n[0]) + 0.5) * side[1]],
    );
}

/** The solvers, and the forces of one unit of what changes along the way, evenly and for each mm across. */
function systemsOf(cells: SectionCells, mat: Elastic, middle: number[], growth: (x: number) => number) {
  const { n, side, low, live, weights, nodes, held } = cells;
  const { lambda, G } = lame(mat);
  const firm = lambda + 2 * G;
  const points = placesAt(
    POINTS.flatMap(y => POINTS.map((x): Vec2 => [x, y])),
    side,
  );
  const flatLoads = [0, 1, 2].map(() => new Float64Array(2 * held.length));
  const alongLoads = [0, 1, 2, 3, 4, 5].map(() => new Float64Array(held.length));
  const [flat, along]: Float64Array[][] = [[], []];
  const isRing = growth(1) > 0;
  const known = new Map<Float64Array, number>();
  for (const [e, c] of live.entries()) {
    const alike = isRing ? undefined : known.get(weights[e]);
    known.set(weights[e], e);
    const K = alike === undefined ? new Float64Array(4 * NODES ** 2) : flat[alike];
    const L = alike === undefined ? new Float64Array(NODES ** 2) : along[alike];
    flat.push(K);
    along.push(L);
    for (let p = 0; p < points.length; p++) {
      const { shapes: N, dx, dy } = points[p];
      const x = low[0] + ((c % n[0]) + (POINTS[p % 5] + 1) / 2) * side[0];
      const y = low[1] + (Math.floor(c / n[0]) + (POINTS[Math.floor(p / 5)] + 1) / 2) * side[1];
      const ring = growth(x);
      // A ring has more material further out.
      const weight = weights[e][p] * (isRing ? x / middle[0] : 1);
      for (let a = 0; a < NODES; a++) {
        const node = nodes[NODES * e + a];
        const [pull, rise] = [weight * (lambda * dx[a] + firm * ring * N[a]), weight * lambda * dy[a]];
        for (let k = 0; k < 3; k++) {
          const even = k ? (k === 1 ? x - middle[0] : y - middle[1]) : 1;
          flatLoads[k][2 * node] += even * pull;
          flatLoads[k][2 * node + 1] += even * rise;
          alongLoads[k][node] += even * weight * G * dx[a];
          alongLoads[3 + k][node] += even * weight * G * dy[a];
        }
        if (alike !== undefined) continue;
        const [ax, ay, an] = [weight * dx[a], weight * dy[a], weight * ring * N[a]];
        for (let b = 0; b < NODES; b++) {
          const [bx, by, bn] = [dx[b], dy[b], ring * N[b]];
          const at = 4 * NODES * a + 2 * b;
          K[at] += firm * (ax * bx + an * bn) + G * ay * by + lambda * (ax * bn + an * bx);
          K[at + 1] += lambda * (ax + an) * by + G * ay * bx;
          K[at + 2 * NODES] += lambda * ay * (bx + bn) + G * ax * by;
          K[at + 2 * NODES + 1] += firm * ay * by + G * ax * bx;
          L[NODES * a + b] += G * (ax * bx + ay * by);
        }
      }
    }
  }
  return {
    ...{ flatLoads, alongLoads },
    solveFlat: sectionSolver(cells, 2, flat),
    solveAlong: sectionSolver(cells, 1, along),
  };
}

/** The plane a + b x + c y nearest to values at some places. */
function planeFit(places: number[][]): (values: number[]) => Even {
  const M = [0, 1, 2].map(() => [0, 0, 0]);
  for (const [x, y] of places)
    for (const [i, a] of [1, x, y].entries()) for (const [j, b] of [1, x, y].entries()) M[i][j] += a * b;
  const minor = (i: number, j: number) => {
    const [a, b] = [(i + 1) % 3, (i + 2) % 3];
    const [c, d] = [(j + 1) % 3, (j + 2) % 3];
    return M[a][c] * M[b][d] - M[a][d] * M[b][c];
  };
  const size = [0, 1, 2].reduce((sum, j) => sum + M[0][j] * minor(0, j), 0);
  const inverse = [0, 1, 2].map(i => [0, 1, 2].map(j => minor(i, j) / size));
  return values => {
    const sums: Vec3 = [0, 0, 0];
    for (const [k, [x, y]] of places.entries())
      for (const [i, a] of [1, x, y].entries()) sums[i] += a * values[k];
    return inverse.map(own => dot(own as Vec3, sums)) as Even;
  };
}
