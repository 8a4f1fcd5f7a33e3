// What the order of filling tells: where two fronts meet head on, and where air is shut in.
import { eachFilledCell, elementFinder, type Neighbours } from '../mesh/neighbours';
import type { Cavity } from './cavity';

/** Around a gate the front is no front yet. */
const NEAR_GATE = 0.08;
const HEAD_ON = 0.75;

/** How much of the flow at an element runs along an axis, from -1 to 1. */
function flowAlong({ beside, steps }: Neighbours, times: Float64Array, e: number, axis: number): number {
  const slopes = steps.map((h, q) => {
    const [before, after] = [times[beside[6 * e + 2 * q]], times[beside[6 * e + 2 * q + 1]]];
    if (before < Infinity && after < Infinity) return (after - before) / (2 * h);
    return before < Infinity ? (times[e] - before) / h : after < Infinity ? (after - times[e]) / h : 0;
  });
  return slopes[axis] / (Math.hypot(...slopes) || 1);
}

function isWeld(neighbours: Neighbours, times: Float64Array, e: number): boolean {
  const { beside } = neighbours;
  const comesFrom = (side: number) => {
    const near = beside[6 * e + side];
    const far = times[near] <= times[e] ? beside[6 * near + side] : neighbours.count;
    return times[far] < times[near] ? far : -1;
  };
  for (let axis = 0; axis < 3; axis++) {
    const low = comesFrom(2 * axis);
    const high = comesFrom(2 * axis + 1);
    if (low < 0 || high < 0) continue;
    if (
      flowAlong(neighbours, times, low, axis) > HEAD_ON &&
      flowAlong(neighbours, times, high, axis) < -HEAD_ON
    )
      return true;
  }
  return false;
}

/** The elements of weld lines, and those that fill later than all around them, the latest first. */
export function defectsOf({ mesh, neighbours }: Cavity, times: Float64Array, last: number) {
  const at = elementFinder(mesh);
  function isTrap(e: number, i: number, j: number, k: number): boolean {
    for (let n = 0; n < 27; n++) {
      const other = at(i + (n % 3) - 1, j + (Math.floor(n / 3) % 3) - 1, k + Math.floor(n / 9) - 1);
      if (other >= 0 && (times[other] > times[e] || (times[other] === times[e] && other > e))) return false;
    }
    return true;
  }
  const [welds, traps]: number[][] = [[], []];
  eachFilledCell(mesh, (e, i, j, k) => {
    if (times[e] < NEAR_GATE * last || times[e] === Infinity) return;
    if (isWeld(neighbours, times, e)) welds.push(e);
    if (isTrap(e, i, j, k)) traps.push(e);
  });
  return { welds, traps: traps.sort((a, b) => times[b] - times[a]) };
}
