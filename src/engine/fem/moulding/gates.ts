// Where the melt comes in: at points that were picked, or at the spot that fills the part most evenly.
import { dist, type Vec3 } from '../../../base/vec';
import { centreOf, eachFilledCell, elementsByCell, neighboursOf } from '../mesh/neighbours';
import { countsOf, meshOfCells, stepsOf, type VoxelMesh } from '../mesh/voxelize';
import type { Cavity } from './cavity';
import type { GateTrials } from './try-gates.job';

/** The elements around the node nearest to a point; none when the point is not on the part. */
export function elementsAt(mesh: VoxelMesh, [x, y, z]: Vec3): number[] {
  const { nodes, elems } = mesh;
  let [nearest, least] = [-1, (3 * Math.max(...stepsOf(mesh))) ** 2];
  for (let at = 0; at < nodes.length; at += 3) {
    const square = (nodes[at] - x) ** 2 + (nodes[at + 1] - y) ** 2 + (nodes[at + 2] - z) ** 2;
    if (square < least) [nearest, least] = [at / 3, square];
  }
  const around: number[] = [];
  for (let at = elems.indexOf(nearest); at >= 0; at = elems.indexOf(nearest, at + 1)) around.push(at >> 3);
  return around;
}

const GOLDEN = 0.6180339887;
const [FIRST_TRIALS, CLOSER_TRIALS, ROUNDS] = [40, 8, 3];
/** Above this many cells, the first spots are compared on cells of twice the size, where a trial takes a tenth. */
const MANY_CELLS = 100_000;

const spread = (among: number[], count: number, offset: number): number[] => [
  ...new Set(
    Array.from({ length: count }, (_, q) => among[Math.floor(((q * GOLDEN + offset) % 1) * among.length)]),
  ),
];

/** The cavity in cells of twice the size, and which of them each element lies in. */
function coarser({ mesh, speed }: Cavity) {
  const [nx, ny, nz] = countsOf(mesh).map(count => (count + 1) >> 1);
  const cell = new Uint8Array(nx * ny * nz);
  const cellOf = new Int32Array(mesh.nel);
  eachFilledCell(mesh, (e, i, j, k) => (cell[(cellOf[e] = ((k >> 1) * ny + (j >> 1)) * nx + (i >> 1))] = 1));
  const merged = meshOfCells(
    { ...mesh, nx, ny, nz, hx: 2 * mesh.hx, hy: 2 * mesh.hy, hz: 2 * mesh.hz },
    cell,
  );
  const elements = elementsByCell(merged);
  const [sums, parts] = [new Float64Array(merged.nel), new Uint8Array(merged.nel)];
  for (const [e, c] of cellOf.entries()) {
    sums[elements[c]] += speed[e];
    parts[elements[c]]++;
  }
  return {
    neighbours: neighboursOf(merged),
    speed: sums.map((sum, e) => sum / parts[e]),
    elementOf: (e: number) => elements[cellOf[e]],
  };
}

type Score = (trials: GateTrials) => number[] | Promise<number[] | null>;

/** The few spots of `gates` from which a coarser cavity fills best. */
async function mostLikely(cavity: Cavity, gates: number[], done: GateTrials['done'], score: Score) {
  const { elementOf, ...rough } = coarser(cavity);
  const scores = await score({ ...rough, gates: gates.map(elementOf), done });
  if (!scores) return null;
  const places = [...gates.keys()].sort((a, b) => scores[a] - scores[b]);
  return places.slice(0, CLOSER_TRIALS).map(place => gates[place]);
}

/**
 * Tries spots all over the surface, then ever closer to the best. The trials of a round do not depend on each
 * other, so `score` may share them out; when it answers null, so does the search.
 */
export async function bestGate(cavity: Cavity, score: Score): Promise<number | null> {
  const { mesh, neighbours, speed, depth } = cavity;
  const skin = 0.75 * Math.max(...stepsOf(mesh));
  const surface: number[] = [];
  for (let e = 0; e < mesh.nel; e++) if (depth[e] <= skin) surface.push(e);
  const size = Math.max(...countsOf(mesh).map((count, axis) => count * stepsOf(mesh)[axis]));
  const many = mesh.nel > MANY_CELLS;
  let first: number[] | null = spread(surface, FIRST_TRIALS, 0.37);
  if (many) first = await mostLikely(cavity, first, [0, 0.1], score);
  if (!first) return null;
  // The likeliest spots take the place of the widest round.
  const rounds = many ? ROUNDS - 1 : ROUNDS;
  const all = first.length + rounds * CLOSER_TRIALS;
  let [best, least, tried] = [surface[0], Infinity, 0];
  for (let round = 0; round <= rounds; round++) {
    const [centre, reach] = [centreOf(mesh, best), size / 5 / 2 ** (round - 1)];
    const near = () => surface.filter(e => dist(centreOf(mesh, e), centre) < reach);
    const gates = round ? spread(near(), CLOSER_TRIALS, 0.11 * round) : first;
    const scores = await score({
      ...{ neighbours, speed, gates },
      done: [tried / all, (tried += gates.length) / all],
    });
    if (!scores) return null;
    for (const [i, wait] of scores.entries()) if (wait < least) [best, least] = [gates[i], wait];
  }
  return best;
}
