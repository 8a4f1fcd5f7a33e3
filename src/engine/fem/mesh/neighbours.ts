// From elements to their cells, and to the elements beside them.
import type { Vec3 } from '../../../base/vec';
import { stepsOf, type VoxelMesh } from './voxelize';

/** The element in each cell of the grid, or -1. */
export function elementsByCell({ cell }: VoxelMesh): Int32Array {
  const elements = new Int32Array(cell.length);
  for (let c = 0, e = 0; c < cell.length; c++) elements[c] = cell[c] ? e++ : -1;
  return elements;
}

/** Finds the element at a place in the grid; -1 where there is none. */
export function elementFinder(mesh: VoxelMesh) {
  const { nx, ny, nz } = mesh;
  const elements = elementsByCell(mesh);
  return (i: number, j: number, k: number): number =>
    i < 0 || j < 0 || k < 0 || i >= nx || j >= ny || k >= nz ? -1 : elements[(k * ny + j) * nx + i];
}

export function eachFilledCell(
  { nx, ny, nz, cell }: Pick<VoxelMesh, 'nx' | 'ny' | 'nz' | 'cell'>,
  see: (element: number, i: number, j: number, k: number) => void,
): void {
  for (let k = 0, c = 0, e = 0; k < nz; k++)
    for (let j = 0; j < ny; j++) for (let i = 0; i < nx; i++, c++) if (cell[c]) see(e++, i, j, k);
}

/** Of values for each cell of the grid, those of the elements. */
export function byElement({ cell, nel }: VoxelMesh, byCell: Float64Array): Float64Array {
  const values = new Float64Array(nel);
  for (let c = 0, e = 0; c < cell.length; c++) if (cell[c]) values[e++] = byCell[c];
  return values;
}

export function centreOf({ nodes, elems, hx, hy, hz }: VoxelMesh, element: number): Vec3 {
  const at = 3 * elems[8 * element];
  return [nodes[at] + hx / 2, nodes[at + 1] + hy / 2, nodes[at + 2] + hz / 2];
}

export interface Neighbours {
  /** Six for each element, towards -x, +x, -y, +y, -z and +z; `count` where there is none. */
  beside: Int32Array;
  count: number;
  steps: Vec3;
}

export function neighboursOf(mesh: VoxelMesh): Neighbours {
  const at = elementFinder(mesh);
  const beside = new Int32Array(6 * mesh.nel);
  eachFilledCell(mesh, (e, i, j, k) => {
    for (let side = 0; side < 6; side++) {
      const way = side & 1 ? 1 : -1;
      const other = side < 2 ? at(i + way, j, k) : side < 4 ? at(i, j + way, k) : at(i, j, k + way);
      beside[6 * e + side] = other < 0 ? mesh.nel : other;
    }
  });
  return { beside, count: mesh.nel, steps: stepsOf(mesh) };
}
