// A symmetric matrix whose entries lie near its diagonal, put together cell by cell and solved directly.
import type { Arena } from './arena';

export interface Outline {
  /** The first column of each row. */
  first: Int32Array;
  entries: number;
  /** Multiplications to factorise it. */
  work: number;
}

/** `eachCell` hands over the rows that a cell ties together, or -1 for what is held. */
export function outlineOf(rows: number, eachCell: (see: (own: Int32Array) => void) => void): Outline {
  const first = new Int32Array(rows).fill(rows);
  eachCell(own => {
    let lowest = rows;
    for (const r of own) if (r >= 0 && r < lowest) lowest = r;
    for (const r of own) if (r >= 0 && lowest < first[r]) first[r] = lowest;
  });
  let [entries, work] = [0, 0];
  for (let r = 0; r < rows; r++) {
    entries += r - first[r] + 1;
    work += (r - first[r]) ** 2 / 2;
  }
  return { first, entries, work };
}

export const narrowBytes = ({ entries, first }: Outline): number => 8 * entries + 16 * first.length + 64;

export interface NarrowMatrix {
  /** Adds the stiffness of a cell, times `factor`. */
  add(own: Int32Array, cell: Float64Array, factor?: number): void;
  addTo(row: number, spring: number): void;
  /** No more can be added. `solve` turns the right side in `x` into the answer. */
  factorise(): { x: Float64Array; solve(): void };
}

export function narrowMatrix({ first, entries }: Outline, arena: Arena): NarrowMatrix {
  const matrix = arena.reals(entries);
  let used = 0;
  const origin = first.map((from, r) => (used += r - from + 1) - r - 1);
  return {
    add(own, cell, factor = 1) {
      for (let i = 0; i < own.length; i++)
        for (let j = 0; j < own.length; j++)
          if (own[j] >= 0 && own[j] <= own[i])
            matrix[origin[own[i]] + own[j]] += factor * cell[i * own.length + j];
    },
    addTo(row, spring) {
      matrix[origin[row] + row] += spring;
    },
    factorise() {
      const n = first.length;
      const firstAt = arena.integers(first).byteOffset;
      const rowsAt = arena.integers(origin.map(at => matrix.byteOffset + 8 * at)).byteOffset;
      const x = arena.reals(n);
      arena.loops.factor(n, firstAt, rowsAt);
      return { x, solve: () => arena.loops.substitute(n, firstAt, rowsAt, x.byteOffset) };
    },
  };
}
