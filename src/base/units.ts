// Lengths as people read and type them. Records, kernel and scripts are in millimetres throughout.
import { evaluate, type NamedValues, UNIT_MM } from './expr';

export type LengthUnit = 'mm' | 'cm' | 'm' | 'in' | 'ft';

const UNITS: Record<string, { mm: number; extraDecimals: number }> = {
  mm: { mm: 1, extraDecimals: 0 },
  cm: { mm: 10, extraDecimals: 1 },
  m: { mm: 1000, extraDecimals: 3 },
  in: { mm: 25.4, extraDecimals: 1 },
  ft: { mm: 304.8, extraDecimals: 2 },
};
const entry = (unit: string | undefined) => (unit && Object.hasOwn(UNITS, unit) ? UNITS[unit] : UNITS.mm);

/** Millimetres in one of the unit; anything unknown counts as millimetres. */
export const unitMm = (unit: string | undefined): number => UNIT_MM[known(unit)];

/**
 * The millimetres that a typed length stands for, or NaN. A bare number is in the active unit;
 * a text that names a unit says so itself; one that names parameters is in millimetres, as they are.
 */
export function readLength(text: unknown, unit?: string, names: NamedValues = {}): number {
  const { value, bare } = evaluate(text, names);
  return bare ? value * unitMm(unit) : value;
}

/** A length in the active unit, `decimals` being those wanted for millimetres. */
export function showLength(mm: number, unit?: string, decimals = 2): string {
  return showNumber(mm / unitMm(unit), decimals + FINER[known(unit)]);
}

/** Rounded, and without trailing zeros. */
export function showNumber(value: number, decimals = 2): string {
  const text = String(Number(value.toFixed(decimals)));
  return text === '-0' ? '0' : text;
}
