// How thick the part is at each of its cells.
import { clamp } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import { byElement } from './neighbours';
import { isFilled } from './sample';
import { countsOf, stepsOf, type VoxelMesh } from './voxelize';

/** To the 26 neighbours of a cell, one of each opposite two. */
const DIRECTIONS = Array.from(
  { length: 13 },
  (_, n): Vec3 => [((n + 14) % 3) - 1, (Math.floor((n + 14) / 3) % 3) - 1, Math.floor((n + 14) / 9) - 1],
);

/** Hands over each unbroken row of part cells along a direction: its first cell, the step to the next, and how many. */
function eachChord(
  mesh: VoxelMesh,
  [di, dj, dk]: Vec3,
  see: (first: number, step: number, n: number) => void,
) {
  const { nx, ny, nz, cell } = mesh;
  const step = (dk * ny + dj) * nx + di;
  for (let k = 0, c = 0; k < nz; k++)
    for (let j = 0; j < ny; j++)
      for (let i = 0; i < nx; i++, c++) {
        if (!cell[c] || isFilled(mesh, i - di, j - dj, k - dk)) continue;
        let n = 1;
        while (isFilled(mesh, i + n * di, j + n * dj, k + n * dk)) n++;
        see(c, step, n);
      }
}

/**
 * In mm for each cell of the grid, 0 outside the part: the shortest chord through the cell. Chords across a
 * corner are short however thick the part is, so each cell then takes the largest value around it.
 */
export function wallThickness(mesh: VoxelMesh): Float64Array {
  const thick = new Float64Array(mesh.cell.length);
  for (const direction of DIRECTIONS) {
    const pitch = Math.hypot(...stepsOf(mesh).map((h, axis) => h * direction[axis]));
    eachChord(mesh, direction, (first, step, n) => {
      for (let s = 0, c = first; s < n; s++, c += step)
        if (!thick[c] || n * pitch < thick[c]) thick[c] = n * pitch;
    });
  }
  const median = byElement(mesh, thick).sort()[mesh.nel >> 1] ?? 0;
  const line = new Float64Array(Math.max(...countsOf(mesh)));
  stepsOf(mesh).forEach((h, axis) => {
    const reach = clamp(Math.round((0.5 * median) / h), 1, 4);
    eachChord(mesh, [+(axis === 0), +(axis === 1), +(axis === 2)], (first, step, n) => {
      for (let s = 0; s < n; s++) line[s] = thick[first + s * step];
      for (let s = 0, c = first; s < n; s++, c += step)
        for (let near = Math.max(0, s - reach); near < n && near <= s + reach; near++)
          if (line[near] > thick[c]) thick[c] = line[near];
    });
  });
  return thick;
}
