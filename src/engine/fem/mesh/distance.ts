// How far each cell lies from the outside: the exact Euclidean distance transform, one axis after another.
import { countsOf, stepsOf, type VoxelMesh } from './voxelize';

const FAR = 1e20;

/**
 * d[q] = the least of ((q − p) · h)² + f[p], by the lower envelope of parabolas. `v` takes the apexes of the
 * envelope, and `z`, which is one longer, where each begins.
 */
export function edt1d(
  f: Float64Array,
  n: number,
  h: number,
  d: Float64Array,
  v: Int32Array,
  z: Float64Array,
) {
  const crossing = (p: number, q: number) => (f[q] - f[p]) / (2 * (q - p) * h * h) + (p + q) / 2;
  [v[0], z[0], z[1]] = [0, -Infinity, Infinity];
  for (let q = 1, k = 0; q < n; q++) {
    while (crossing(v[k], q) <= z[k]) k--;
    z[k + 1] = crossing(v[k], q);
    v[++k] = q;
    z[k + 1] = Infinity;
  }
  for (let q = 0, k = 0; q < n; q++) {
    while (z[k + 1] < q) k++;
    d[q] = ((q - v[k]) * h) ** 2 + f[v[k]];
  }
}

/** In mm for each cell of the grid, 0 outside the part; half a cell for those at its surface. */
export function wallDistance(mesh: VoxelMesh): Float64Array {
  const { cell, nx, ny, h } = mesh;
  const squared = new Float64Array(cell.length);
  for (let c = 0; c < cell.length; c++) if (cell[c]) squared[c] = FAR;
  countsOf(mesh).forEach((n, axis) => {
    const [stride, step] = [[1, nx, nx * ny][axis], stepsOf(mesh)[axis]];
    // Each line has an empty cell at both ends.
    const [f, d, z] = [2, 2, 3].map(more => new Float64Array(n + more));
    const v = new Int32Array(n + 2);
    for (let block = 0; block < cell.length; block += n * stride)
      for (let first = block; first < block + stride; first++) {
        for (let q = 0; q < n; q++) f[q + 1] = squared[first + q * stride];
        edt1d(f, n + 2, step, d, v, z);
        for (let q = 0; q < n; q++) squared[first + q * stride] = d[q + 1];
      }
  });
  for (let c = 0; c < cell.length; c++)
    if (cell[c]) squared[c] = Math.max(h / 2, Math.sqrt(squared[c]) - h / 2);
  return squared;
}
