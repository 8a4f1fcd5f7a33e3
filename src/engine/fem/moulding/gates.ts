// Where the melt comes in: at points that were picked, or at the spot that fills the part most evenly.
import { dist, type Vec3 } from '../../../base/vec';
import { centreOf } from '../mesh/neighbours';
import { countsOf, stepsOf, type VoxelMesh } from '../mesh/voxelize';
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
const ALL_TRIALS = FIRST_TRIALS + ROUNDS * CLOSER_TRIALS;

const spread = (among: number[], count: number, offset: number): number[] => [
  ...new Set(
    Array.from({ length: count }, (_, q) => among[Math.floor(((q * GOLDEN + offset) % 1) * among.length)]),
  ),
];

/**
 * Tries spots all over the surface, then ever closer to the best. The trials of a round do not depend on each
 * other, so `score` may share them out; when it answers null, so does the search.
 */
export async function bestGate(
  { mesh, neighbours, speed, depth }: Cavity,
  score: (trials: GateTrials) => number[] | Promise<number[] | null>,
): Promise<number | null> {
  const skin = 0.75 * Math.max(...stepsOf(mesh));
  const surface: number[] = [];
  for (let e = 0; e < mesh.nel; e++) if (depth[e] <= skin) surface.push(e);
  const size = Math.max(...countsOf(mesh).map((count, axis) => count * stepsOf(mesh)[axis]));
  let [best, least, tried] = [surface[0], Infinity, 0];
  for (let round = 0; round <= ROUNDS; round++) {
    const [centre, reach] = [centreOf(mesh, best), size / 5 / 2 ** (round - 1)];
    const near = () => surface.filter(e => dist(centreOf(mesh, e), centre) < reach);
    const gates = round ? spread(near(), CLOSER_TRIALS, 0.11 * round) : spread(surface, FIRST_TRIALS, 0.37);
    const scores = await score({
      ...{ neighbours, speed, gates },
      done: [tried / ALL_TRIALS, (tried += gates.length) / ALL_TRIALS],
    });
    if (!scores) return null;
    for (const [i, wait] of scores.entries()) if (wait < least) [best, least] = [gates[i], wait];
  }
  return best;
}
