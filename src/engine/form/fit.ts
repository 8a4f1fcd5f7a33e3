// Edits that only move vertices: onto a plane, a line, their neighbours' mean, other edges, or so
// that the smooth surface runs through them.
import { add, cross, dist, dot, len, norm, partOnSegment, scale, sub, type Vec3 } from '../../base/vec';
import { between, type FormCage, meanOf, neighboursOf, transformVerts, within } from './cage';
import { subdivideN } from './subdivide';

const NOTHING = 1e-12;

/** The first of the pairs of points that give the longest vector, and that vector. */
function longestOfPairs(points: Vec3[], vector: (p: Vec3, q: Vec3) => Vec3): [from: Vec3, vector: Vec3] {
  let best: [Vec3, Vec3] = [points[0], [0, 0, 0]];
  let most = 0;
  for (let i = 0; i < points.length; i++)
    for (let j = i + 1; j < points.length; j++) {
      const v = vector(points[i], points[j]);
      const square = dot(v, v);
      if (square > most) [best, most] = [[points[i], v], square];
    }
  return best;
}

const pointsOf = (cage: FormCage, ids: readonly number[]) => within(cage.verts, ids).map(v => cage.verts[v]);

export function flattenVerts(cage: FormCage, ids: readonly number[]): FormCage {
  const points = pointsOf(cage, ids);
  const centre = meanOf(points);
  const spokes = points.map(p => sub(p, centre));
  const [, normal] = longestOfPairs(spokes, cross);
  if (points.length < 3 || len(normal) < NOTHING) return cage;
  const n = norm(normal);
  return transformVerts(cage, ids, p => sub(p, scale(n, dot(sub(p, centre), n))));
}

export function straightenVerts(cage: FormCage, ids: readonly number[]): FormCage {
  const points = pointsOf(cage, ids);
  const [from, way] = longestOfPairs(points, (p, q) => sub(q, p));
  if (points.length < 3 || len(way) <= NOTHING) return cage;
  const d = norm(way);
  return transformVerts(cage, ids, p => add(from, scale(d, dot(sub(p, from), d))));
}

/** Laplacian smoothing: each pass moves the vertices by the part `amount` towards their neighbours' mean. */
export function smoothVerts(cage: FormCage, ids: readonly number[], amount = 0.5, passes = 1): FormCage {
  const around = neighboursOf(cage);
  for (let pass = 0; pass < passes; pass++) {
    const before = [...cage.verts];
    transformVerts(cage, ids, (p, v) =>
      around[v].length ? between(p, meanOf(around[v].map(u => before[u])), amount) : p,
    );
  }
  return cage;
}

/** Moves the vertices so that the smooth surface passes through the places where they are now. */
export function interpolateVerts(cage: FormCage, ids: readonly number[]): FormCage {
  const targets = [...cage.verts];
  for (let pass = 0, error = Infinity; pass < 12 && error >= 1e-4; pass++) {
    const smooth = subdivideN(cage, 3);
    error = 0;
    transformVerts(cage, ids, (p, v) => {
      const miss = sub(targets[v], smooth.verts[v]);
      error = Math.max(error, len(miss));
      return add(p, miss);
    });
  }
  return cage;
}

/** Each vertex goes to the nearest point of any segment. */
export const snapToSegments = (cage: FormCage, ids: readonly number[], segments: readonly [Vec3, Vec3][]) =>
  transformVerts(cage, ids, p =>
    segments
      .map(([a, b]) => between(a, b, partOnSegment(p, a, b)))
      .reduce((best, foot) => (dist(foot, p) < dist(best, p) ? foot : best)),
  );

/** Weight 1 for the vertices, and the weights of `falloff` for the rings of neighbours around them. */
export function softWeights(cage: FormCage, ids: readonly number[], falloff = [0.5, 0.2]) {
  const around = neighboursOf(cage);
  const weights = new Map(ids.map(v => [v, 1]));
  let ring = ids;
  for (const weight of falloff) {
    ring = [...new Set(ring.flatMap(v => around[v]))].filter(v => !weights.has(v));
    for (const v of ring) weights.set(v, weight);
  }
  return weights;
}
