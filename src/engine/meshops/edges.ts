// Which triangles meet at which edge. A side of a triangle is named by the entry of `idx` where it begins.
import { nextCorner, triangleOf } from './mesh';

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
  // Each edge is listed at that end where fewer triangles meet: the lists stay short beside a fan too,
  // and lie near each other in memory, which a hash table's slots do not.
  const valence = new Int32Array(idx.reduce((most, v) => Math.max(most, v), -1) + 1);
  for (let side = 0; side < idx.length; side++) valence[idx[side]]++;
  const listAt = new Int32Array(valence.length).fill(-1);
  const [listed, farEnd, last, edgeOf, first, next, uses] = Array.from(
    { length: 7 },
    () => new Int32Array(idx.length),
  );
  let count = 0;
  for (let side = 0; side < idx.length; side++) {
    const a = idx[side];
    const b = idx[nextCorner(side)];
    const near = (valence[a] - valence[b] || a - b) < 0 ? a : b;
    const far = a + b - near;
    let edge = listAt[near];
    while (edge >= 0 && farEnd[edge] !== far) edge = listed[edge];
    if (edge < 0) {
      edge = count++;
      listed[edge] = listAt[near];
      listAt[near] = edge;
      farEnd[edge] = far;
      first[edge] = side;
    } else next[last[edge]] = side;
    next[side] = -1;
    last[edge] = side;
    edgeOf[side] = edge;
    uses[edge]++;
  }
  return { count, edgeOf, first: first.subarray(0, count), next, uses: uses.subarray(0, count) };
}

/** The sides that have no triangle beyond them. */
export const openSides = ({ first, uses }: EdgeMap): Int32Array =>
  first.filter((_, edge) => uses[edge] === 1);

/** The triangle beyond every side; -1 where there is none, or more than one. */
export function neighboursOf(idx: Uint32Array): Int32Array {
  const { edgeOf, first, next, uses } = edgeMap(idx);
  return edgeOf.map((edge, side) => {
    if (uses[edge] !== 2) return -1;
    return triangleOf(first[edge] === side ? next[side] : first[edge]);
  });
}
