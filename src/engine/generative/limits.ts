// What each way of manufacture forbids, as a filter on the densities. Z is up, and kept elements are never lowered.
import { eachFilledCell, elementFinder } from '../fem/mesh/neighbours';
import type { VoxelMesh } from '../fem/mesh/voxelize';
import { FLOOR } from '../fem/shape-opt';
import type { Method } from './settings';

/** Changes them in place. */
export type Limit = (density: Float64Array) => void;

/** The elements that need another below them, and those that will do, which come before them in the mesh. */
type Resting = [element: number, supports: number[]][];

function resting(
  mesh: VoxelMesh,
  keep: Uint8Array,
  restsOn: (i: number, j: number, k: number) => number[] | null,
): Resting {
  const held: Resting = [];
  eachFilledCell(mesh, (e, i, j, k) => {
    const supports = !keep[e] && restsOn(i, j, k);
    if (supports) held.push([e, supports]);
  });
  return held;
}

/** No element is denser than the densest of those it rests on. */
const supported =
  (held: Resting): Limit =>
  density => {
    for (const [e, supports] of held) {
      let most = FLOOR;
      for (const below of supports) most = Math.max(most, density[below]);
      density[e] = Math.min(density[e], most);
    }
  };

/** The elements of each upright column, from the bottom. */
function columnsOf(mesh: VoxelMesh): number[][] {
  const columns = Array.from({ length: mesh.nx * mesh.ny }, (): number[] => []);
  eachFilledCell(mesh, (e, i, j) => columns[j * mesh.nx + i].push(e));
  return columns;
}

function additive(mesh: VoxelMesh, keep: Uint8Array): Resting {
  const [at, columns] = [elementFinder(mesh), columnsOf(mesh)];
  return resting(mesh, keep, (i, j, k) => {
    const onFloor = columns[j * mesh.nx + i][0] === at(i, j, k);
    if (onFloor) return null;
    return [-1, 0, 1].flatMap(dj => [-1, 0, 1].map(di => at(i + di, j + dj, k - 1))).filter(e => e >= 0);
  });
}

function milling(mesh: VoxelMesh, keep: Uint8Array): Resting {
  const at = elementFinder(mesh);
  return resting(mesh, keep, (i, j, k) => (at(i, j, k - 1) < 0 ? null : [at(i, j, k - 1)]));
}

function cutting(mesh: VoxelMesh, keep: Uint8Array): Limit {
  const columns = columnsOf(mesh);
  return density => {
    for (const column of columns) {
      const even = column.some(e => keep[e])
        ? 1
        : column.reduce((sum, e) => sum + density[e], 0) / column.length;
      for (const e of column) density[e] = even;
    }
  };
}

const STANDING = new Map<Method, typeof additive>([
  ['additive', additive],
  ['milling', milling],
]);

/** Undefined where the method forbids nothing. */
export function manufacturingLimit(method: Method, mesh: VoxelMesh, keep: Uint8Array): Limit | undefined {
  if (method === 'cutting') return cutting(mesh, keep);
  const held = STANDING.get(method)?.(mesh, keep);
  return held && supported(held);
}

/** Adds to a solid shape what the method needs in order to make all of it. */
export function underpin(method: Method, mesh: VoxelMesh, keep: Uint8Array, solid: Uint8Array): void {
  if (method === 'cutting') {
    for (const column of columnsOf(mesh))
      if (column.some(e => solid[e])) for (const e of column) solid[e] = 1;
    return;
  }
  for (const [e, supports] of STANDING.get(method)?.(mesh, keep).reverse() ?? [])
    if (solid[e] && supports.length && !supports.some(below => solid[below]))
      solid[supports[supports.length >> 1]] = 1; // straight below, unless an obstacle is there
}
