// A plane or a space cut into cells, for finding quickly what lies near a point.

/**
 * The numbers of the cells within `reach` of a place along one axis, for a reach below half a cell: one or
 * two. They are listed and not counted up, because so far out that numbers have no last digit left, counting stands still.
 */
export function cellsAround(at: number, reach: number, cell: number): number[] {
  const first = Math.floor((at - reach) / cell);
  const last = Math.floor((at + reach) / cell);
  return first === last ? [first] : [first, last];
}
