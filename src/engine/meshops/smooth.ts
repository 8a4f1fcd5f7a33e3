// Taubin smoothing: each vertex moves towards the mean of its neighbours and then a little further
// back, which takes out the noise and keeps the size.
import { edgeMap, openSides } from './edges';
import { nextCorner, type TriMesh } from './mesh';
import { weld } from './weld';

const INFLATE = -1.05;

export function smooth(
  rawPos: Float64Array,
  rawIdx: Uint32Array,
  iterations = 3,
  factor = 0.5,
  preserveBoundary = true,
): TriMesh {
  const mesh = weld(rawPos, rawIdx);
  relax(mesh, iterations, [factor, INFLATE * factor], preserveBoundary);
  return mesh;
}

/** In place. Each pass takes these steps: so far does every vertex move towards the mean of its neighbours. */
export function relax(
  { pos, idx }: TriMesh,
  passes: number,
  steps: number[],
  preserveBoundary = false,
): void {
  const edges = edgeMap(idx);
  // Left at zero for the vertices that stay.
  const neighbours = new Uint32Array(pos.length / 3);
  for (const side of edges.first) {
    neighbours[idx[side]]++;
    neighbours[idx[nextCorner(side)]]++;
  }
  if (preserveBoundary)
    for (const side of openSides(edges)) neighbours[idx[side]] = neighbours[idx[nextCorner(side)]] = 0;

  const sums = new Float64Array(pos.length);
  const take = (step: number) => {
    sums.fill(0);
    for (const side of edges.first) {
      const a = 3 * idx[side];
      const b = 3 * idx[nextCorner(side)];
      for (let k = 0; k < 3; k++) {
        sums[a + k] += pos[b + k];
        sums[b + k] += pos[a + k];
      }
    }
    neighbours.forEach((count, v) => {
      if (count) for (let i = 3 * v; i < 3 * v + 3; i++) pos[i] += step * (sums[i] / count - pos[i]);
    });
  };
  for (let pass = 0; pass < passes; pass++) steps.forEach(take);
}
