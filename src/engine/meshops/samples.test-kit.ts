// Meshes for tests and benchmarks.
import type { Vec3 } from '../../base/vec';
import { edgeMap } from './edges';
import { nextCorner, type TriMesh } from './mesh';
import { weld } from './weld';

export const meshFrom = (pos: number[], idx: number[]): TriMesh => ({
  pos: Float64Array.from(pos),
  idx: Uint32Array.from(idx),
});

/** Twelve triangles, the last two on top. */
export const boxMesh = (size: Vec3, at: Vec3 = [0, 0, 0]): TriMesh =>
  meshFrom(
    Array.from({ length: 8 }, (_, v) => at.map((low, k) => low + ((v >> k) & 1) * size[k])).flat(),
    [0, 2, 1, 1, 2, 3, 0, 1, 4, 1, 5, 4, 1, 3, 5, 3, 7, 5, 3, 2, 7, 2, 6, 7, 2, 0, 6, 0, 4, 6, 4, 5, 6, 5, 7, 6],
  ); // biome-ignore format: a table

/** 2 x `nu` x `nv` triangles over a surface whose parameters run from 0 to 1. */
export function gridMesh(nu: number, nv: number, at: (u: number, v: number) => Vec3): TriMesh {
  const pos: number[] = [];
  const idx: number[] = [];
  for (let j = 0; j <= nv; j++)
    for (let i = 0; i <= nu; i++) {
      const v = pos.push(...at(i / nu, j / nv)) / 3 - 1;
      if (i < nu && j < nv) idx.push(v, v + 1, v + nu + 2, v, v + nu + 2, v + nu + 1);
    }
  return weld(pos, idx);
}

/** A ring of radius 30 around a tube of radius 10, rippled by `ripple` millimetres. */
export const ringMesh = (nu: number, nv: number, ripple = 0): TriMesh =>
  gridMesh(nu, nv, (u, v) => {
    const [a, b] = [2 * Math.PI * (u % 1), 2 * Math.PI * (v % 1)];
    const tube = 10 + ripple * Math.sin(9 * a) * Math.cos(5 * b);
    const r = 30 + tube * Math.cos(b);
    return [r * Math.cos(a), r * Math.sin(a), tube * Math.sin(b)];
  });

export const together = (a: TriMesh, b: TriMesh): TriMesh =>
  meshFrom([...a.pos, ...b.pos], [...a.idx, ...b.idx.map(v => v + a.pos.length / 3)]);

/** The edges that are not run once each way by exactly two triangles. */
export function faultyEdges({ idx }: TriMesh): number {
  const { first, next, uses } = edgeMap(idx);
  return first.filter((side, edge) => uses[edge] !== 2 || idx[next[side]] !== idx[nextCorner(side)]).length;
}
