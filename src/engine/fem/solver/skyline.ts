// The direct solve on the coarsest grid. Cells much larger than a wall is thick lock in bending, so the finer
// this grid can be, the fewer iterations a thin part takes; and thin parts have the narrow bands that allow it.
import type { Arena } from './arena';
import { eachElement, type Grid, isFree, pointOf } from './grids';
import type { Level } from './level';

export interface Skyline {
  /** The row of each entry of a grid vector, or -1. */
  row: Int32Array;
  /** The first column of each row. */
  first: Int32Array;
  entries: number;
  /** Multiplications to factorise it. */
  work: number;
}

/** Numbers the free entries with the longest axis slowest. */
export function skylineOf(grid: Grid): Skyline {
  const { dim, slots } = grid;
  const size = [grid.nx, grid.ny, grid.nz];
  const [fast, middle, slow] = [0, 1, 2].sort((a, b) => size[a] - size[b]);
  const row = new Int32Array(dim * slots).fill(-1);
  const at = [0, 0, 0];
  let rows = 0;
  for (at[slow] = 0; at[slow] <= size[slow]; at[slow]++)
    for (at[middle] = 0; at[middle] <= size[middle]; at[middle]++)
      for (at[fast] = 0; at[fast] <= size[fast]; at[fast]++) {
        const s = grid.slot[pointOf(grid, at[0], at[1], at[2])];
        if (s >= 0) for (let i = s; i < row.length; i += slots) if (isFree(grid, i)) row[i] = rows++;
      }
  const first = new Int32Array(rows).fill(rows);
  eachRows(grid, row, own => {
    let lowest = rows;
    for (const r of own) if (r >= 0 && r < lowest) lowest = r;
    for (const r of own) if (r >= 0 && lowest < first[r]) first[r] = lowest;
  });
  let [entries, work] = [0, 0];
  for (let r = 0; r < rows; r++) {
    entries += r - first[r] + 1;
    work += (r - first[r]) ** 2 / 2;
  }
  return { row, first, entries, work };
}

function eachRows(grid: Grid, row: Int32Array, see: (rows: Int32Array, factor: number) => void): void {
  const { dim, slots } = grid;
  const own = new Int32Array(8 * dim);
  eachElement(grid, (corners, factor) => {
    for (let a = 0; a < 8; a++) for (let q = 0; q < dim; q++) own[dim * a + q] = row[q * slots + corners[a]];
    see(own, factor);
  });
}

export const skylineBytes = ({ entries, first }: Skyline): number => 8 * entries + 16 * first.length + 64;

/** Factorises the level's matrix; the answer solves its `b` into its `x`. */
export function directSolver({ grid, Ke, b, x }: Level, { row, first, entries }: Skyline, arena: Arena) {
  const n = first.length;
  const matrix = arena.reals(entries);
  let used = 0;
  const origin = first.map((from, r) => (used += r - from + 1) - r - 1);
  eachRows(grid, row, (own, factor) => {
    for (let i = 0; i < own.length; i++)
      for (let j = 0; j < own.length; j++)
        if (own[j] >= 0 && own[j] <= own[i])
          matrix[origin[own[i]] + own[j]] += factor * Ke[i * own.length + j];
  });
  grid.springs?.forEach((spring, i) => {
    if (row[i] >= 0) matrix[origin[row[i]] + row[i]] += spring;
  });
  const firstAt = arena.integers(first).byteOffset;
  const rowsAt = arena.integers(origin.map(at => matrix.byteOffset + 8 * at)).byteOffset;
  const y = arena.reals(n);
  arena.loops.factor(n, firstAt, rowsAt);
  return (): void => {
    for (let i = 0; i < row.length; i++) if (row[i] >= 0) y[row[i]] = b[i];
    arena.loops.substitute(n, firstAt, rowsAt, y.byteOffset);
    for (let i = 0; i < row.length; i++) x[i] = row[i] >= 0 ? y[row[i]] : 0;
  };
}
