// Lengths as people read and type them. Records, kernel and scripts are in millimetres throughout.
import { unitNamed } from './quantities';

/** Decimals beyond those of millimetres, so that a length reads about as finely in every unit. */
const FINER: Record<string, number> = { mm: 0, cm: 1, m: 3, in: 1, ft: 2 };
const known = (unit: string | undefined): string => (unit && Object.hasOwn(FINER, unit) ? unit : 'mm');

/** Millimetres in one of the unit; anything unknown counts as millimetres. */
export const unitMm = (unit: string | undefined): number => unitNamed(known(unit))!.factor;

/** A length in the active unit, `decimals` being those wanted for millimetres. */
export const showLength = (mm: number, unit?: string, decimals = 2, show = showNumber): string =>
  show(mm / unitMm(unit), decimals + FINER[known(unit)]);

/** Rounded, and without trailing zeros. */
export function showNumber(value: number, decimals = 2): string {
  // 28.575 is stored as a little less, but 1 1/8 inches are meant: 28.58.
  const text = String(Number((value * (1 + 4 * Number.EPSILON)).toFixed(decimals)));
  return text === '-0' ? '0' : text;
}
