// Elements that hang together face to face.
import { type Neighbours, neighboursOf } from './neighbours';
import { meshOfCells, type VoxelMesh } from './voxelize';

export interface SubMesh extends VoxelMesh {
  /** The element of the whole mesh that each of them was. */
  fromElem: Int32Array;
}

/** Some of the elements, on the same grid. */
export function subMesh(mesh: VoxelMesh, wanted: (cell: number, element: number) => unknown): SubMesh {
  const from: number[] = [];
  let next = 0;
  const cell = mesh.cell.map((filled, c) => {
    const element = next;
    next += filled;
    if (!filled || !wanted(c, element)) return 0;
    from.push(element);
    return 1;
  });
  const { elemBody, share, slit } = mesh;
  return {
    ...meshOfCells(mesh, cell),
    fromElem: Int32Array.from(from),
    elemBody: elemBody && Int16Array.from(from, e => elemBody[e]),
    ...(share && { slit, share: Float64Array.from(from, e => share[e]) }),
  };
}

/** The elements that are reached from the seeds through those that are 1 in `open`, where they become 0. */
export function flood({ beside }: Neighbours, open: Uint8Array, seeds: number[]): number[] {
  const reached: number[] = [];
  const take = (e: number) => {
    if (!open[e]) return;
    open[e] = 0;
    reached.push(e);
  };
  seeds.forEach(take);
  for (const e of reached) for (let side = 6 * e; side < 6 * e + 6; side++) take(beside[side]);
  return reached;
}

const CRUMB_CELLS = 8;

/**
 * Meshing breaks crumbs off sharp ridges. One that hangs on an edge is a hinge, and the least load on it leaves
 * the whole part without an equilibrium. They stay where they are more than `share` of the mesh.
 */
export function withoutCrumbs(mesh: VoxelMesh, share: number): VoxelMesh {
  const [neighbours, open] = [neighboursOf(mesh), new Uint8Array(mesh.nel).fill(1)];
  const crumbs = new Set<number>();
  for (let seed = open.indexOf(1); seed >= 0; seed = open.indexOf(1, seed)) {
    const piece = flood(neighbours, open, [seed]);
    if (piece.length <= CRUMB_CELLS) for (const e of piece) crumbs.add(e);
  }
  return crumbs.size && crumbs.size <= share * mesh.nel ? subMesh(mesh, (_, e) => !crumbs.has(e)) : mesh;
}
