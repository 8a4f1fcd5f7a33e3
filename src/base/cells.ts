// A plane or a space cut into cells, for finding quickly what lies near a point.

/**
 * The numbers of the cells within `reach` of a place along one axis. Their count is what the loop counts: so far
 * out that numbers have no last digit left, a cell's own number stands still.
 */
export function cellsAround(at: number, reach: number, cell: number): number[] {
  const first = Math.floor((at - reach) / cell);
  const more = Math.floor((at + reach) / cell) - first;
  const cells = [first];
  for (let i = 1; i <= more; i++) cells.push(first + i);
  return cells;
}
