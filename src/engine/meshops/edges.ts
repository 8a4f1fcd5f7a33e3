// Which triangles meet at which edge. A side of a triangle is named by the entry of `idx` where it begins.
import { SideTable } from '../../base/weld';
import { nextCorner } from './mesh';

export interface EdgeMap {
  count: number;
  /** The edge of every side; edges are numbered as they are first met. */
  edgeOf: Int32Array;
  /** The first side on every edge. */
  first: Int32Array;
  /** The next side on the same edge, in the order of the triangles; -1 after the last. */
  next: Int32Array;
  /** How many triangles use every edge. */
  uses: Int32Array;
}

export function edgeMap(idx: Uint32Array): EdgeMap {
  const table = new SideTable(idx.length);
  const lastInSlot = new Int32Array(table.capacity).fill(-1);
  const edgeOf = new Int32Array(idx.length);
  const first = new Int32Array(idx.length);
  const next = new Int32Array(idx.length).fill(-1);
  const uses = new Int32Array(idx.length);
  let count = 0;
  for (let side = 0; side < idx.length; side++) {
    const slot = table.slot(idx[side], idx[nextCorner(side)]);
    const last = lastInSlot[slot];
    if (last < 0) first[count] = side;
    else next[last] = side;
    edgeOf[side] = last < 0 ? count++ : edgeOf[last];
    uses[edgeOf[side]]++;
    lastInSlot[slot] = side;
  }
  return { count, edgeOf, first: first.subarray(0, count), next, uses: uses.subarray(0, count) };
}

/** The sides that have no triangle beyond them. */
export const openSides = ({ first, uses }: EdgeMap): Int32Array =>
  first.filter((_, edge) => uses[edge] === 1);
