// Bodies, meshes and supports for the tests of the solvers.
import type { Vec3 } from '../../base/vec';
import type { TriMesh } from '../meshops/mesh';
import { meshOfCells, type VoxelMesh } from './mesh/voxelize';

export { boxBody } from './mesh/box';

/** Along z; the triangles of its bore come first, then the outside, the bottom and the top. */
export function pipeBody(inner: number, outer: number, length: number, n = 96): TriMesh {
  const rings = [[inner, 0], [inner, length], [outer, length], [outer, 0]]; // biome-ignore format: a table
  const pos = rings.flatMap(([r, z]) =>
    Array.from({ length: n }, (_, i) => [
      r * Math.cos((2 * Math.PI * i) / n),
      r * Math.sin((2 * Math.PI * i) / n),
      z,
    ]).flat(),
  );
  const idx = [0, 2, 3, 1].flatMap(ring =>
    Array.from({ length: n }, (_, i) => {
      const [a, b, next] = [ring * n, ((ring + 1) % 4) * n, (i + 1) % n];
      return [a + i, b + i, b + next, a + i, b + next, a + next];
    }).flat(),
  );
  return { pos: new Float64Array(pos), idx: new Uint32Array(idx) };
}

export const block = ([x, y, z]: Vec3, [nx, ny, nz]: Vec3): VoxelMesh =>
  meshOfCells(
    { nx, ny, nz, hx: x / nx, hy: y / ny, hz: z / nz, x0: 0, y0: 0, z0: 0 },
    new Uint8Array(nx * ny * nz).fill(1),
  );

export const nodesAt = ({ nodes, nnode }: VoxelMesh, axis: number, at: number): number[] =>
  Array.from({ length: nnode }, (_, n) => n).filter(n => Math.abs(nodes[3 * n + axis] - at) < 1e-6);

export const dofsAt = (mesh: VoxelMesh, axis: number, at: number, held = [0, 1, 2]): number[] =>
  nodesAt(mesh, axis, at).flatMap(n => held.map(q => 3 * n + q));

/** A force along an axis, shared equally by the nodes at one x. */
export function endLoad(mesh: VoxelMesh, x: number, axis: number, total: number): Float64Array {
  const F = new Float64Array(3 * mesh.nnode);
  const dofs = dofsAt(mesh, 0, x, [axis]);
  for (const dof of dofs) F[dof] = total / dofs.length;
  return F;
}
