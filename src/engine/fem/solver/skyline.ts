// The direct solve on the coarsest grid. Cells much larger than a wall is thick lock in bending, so the finer
// this grid can be, the fewer iterations a thin part takes; and thin parts have the narrow bands that allow it.
import type { Arena } from './arena';
import { eachElement, type Grid, isFree, pointOf } from './grids';
import type { Level } from './level';
import { narrowMatrix, type Outline, outlineOf } from './narrow';

export interface Skyline extends Outline {
  /** The row of each entry of a grid vector, or -1. */
  row: Int32Array;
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
  return { row, ...outlineOf(rows, see => eachRows(grid, row, see)) };
}

function eachRows(grid: Grid, row: Int32Array, see: (rows: Int32Array, factor: number) => void): void {
  const { dim, slots } = grid;
  const own = new Int32Array(8 * dim);
  eachElement(grid, (corners, factor) => {
    for (let a = 0; a < 8; a++) for (let q = 0; q < dim; q++) own[dim * a + q] = row[q * slots + corners[a]];
    see(own, factor);
  });
}

/** Factorises the level's matrix; the answer solves its `b` into its `x`. */
export function directSolver({ grid, Ke, b, x }: Level, { row, ...outline }: Skyline, arena: Arena) {
  const matrix = narrowMatrix(outline, arena);
  eachRows(grid, row, (own, factor) => matrix.add(own, Ke, factor));
  grid.springs?.forEach((spring, i) => {
    if (row[i] >= 0) matrix.addTo(row[i], spring);
  });
  const { x: y, solve } = matrix.factorise();
  return (): void => {
    for (let i = 0; i < row.length; i++) if (row[i] >= 0) y[row[i]] = b[i];
    solve();
    for (let i = 0; i < row.length; i++) x[i] = row[i] >= 0 ? y[row[i]] : 0;
  };
}
