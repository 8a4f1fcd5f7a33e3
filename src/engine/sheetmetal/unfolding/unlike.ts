// What a feature does to a sheet has to be the same however its bends lie. Where it is not, it says so.
import { evaluation, warn } from '../../kernel/evaluation';

export const UNLIKE = 'not the same in the flat sheet as in the folded one';

/** Of the volume that a feature adds or takes away. A slanting cut through a bend cannot be made from above. */
const TOLERANCE = 0.05;

export function sayUnlike(volume: number, wanted: number): void {
  const isUnlike = Math.abs(volume - wanted) > TOLERANCE * Math.abs(wanted) + 1e-3;
  if (isUnlike && !evaluation.CUR?.warn?.includes(UNLIKE)) warn(UNLIKE);
}
