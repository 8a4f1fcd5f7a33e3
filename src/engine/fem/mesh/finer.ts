// Cells in which a field changes too fast for their eight corners, as stress does in a tight fillet. Behind its nodes,
// such a field has the values at a little grid of points in each of them.
import type { Vec3 } from '../../../base/vec';
import { vertexAt } from '../../meshops/mesh';
import { type FinerCell, type FinerCells, originOf, stepsOf, type VoxelMesh } from './voxelize';

/** Lays the points of some cells. */
export function finerCells(mesh: VoxelMesh, splits: Map<number, number>): FinerCells {
  const [origin, step] = [originOf(mesh), stepsOf(mesh)];
  const cells = new Map<number, FinerCell>();
  let count = 0;
  for (const [cell, split] of splits) {
    cells.set(cell, { from: count, split });
    count += (split + 1) ** 3;
  }
  const points = new Float64Array(3 * count);
  let at = 0;
  for (const [cell, split] of splits) {
    const [x, y, z] = placeOf(mesh, cell);
    for (let k = 0; k <= split; k++)
      for (let j = 0; j <= split; j++)
        for (let i = 0; i <= split; i++) {
          points[at++] = origin[0] + (x + i / split) * step[0];
          points[at++] = origin[1] + (y + j / split) * step[1];
          points[at++] = origin[2] + (z + k / split) * step[2];
        }
  }
  return { cells, points };
}

/** Along x, y and z in the grid. */
export const placeOf = ({ nx, ny }: VoxelMesh, cell: number): Vec3 => [
  cell % nx,
  Math.floor(cell / nx) % ny,
  Math.floor(cell / nx / ny),
];

/** Where a value of a field belongs: at a node, or at a point behind them. */
export const pointAt = ({ nodes, nnode, finer }: VoxelMesh, index: number): Vec3 =>
  index < nnode ? vertexAt(nodes, index) : vertexAt(finer!.points, index - nnode);
