// Bodies, meshes and supports for the tests of the solvers.
import type { Vec2, Vec3 } from '../../base/vec';
import type { TriMesh } from '../meshops/mesh';
import { type Soup, soupOf } from './mesh/near';
import { meshOfCells, type VoxelMesh } from './mesh/voxelize';

export { seenAlong as turned } from './mesh/axes';
export { boxBody } from './mesh/box';
export { prismBody } from './mesh/prism';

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

export const arc = ([x, z]: Vec2, r: number, from = 0, to = 2 * Math.PI, n = 48): Vec2[] =>
  Array.from({ length: n }, (_, i) => {
    const angle = from + ((to - from) * i) / n;
    return [x + r * Math.cos(angle), z + r * Math.sin(angle)];
  });

/** The triangles of a body whose corners all lie at one place along an axis. */
export const sideAt = (body: TriMesh, axis: number, at: number): Soup => {
  const soup = soupOf(body);
  return soup.filter((_, i) => {
    const first = 9 * Math.floor(i / 9) + axis;
    return [0, 3, 6].every(corner => Math.abs(soup[first + corner] - at) < 1e-6);
  });
};
