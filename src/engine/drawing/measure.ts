// What a dimension measures, and how that is written.
import { roundTo, toDegrees } from '../../base/numbers';
import { crs, dist, dot } from '../../base/vec2';
import { fitDeviation } from './fits';
import type { Drawing, DrawingDimension, Measure, Tolerance } from './types';

type Style = Pick<Drawing, 'units' | 'precision' | 'decimal'>;

/** From millimetres. */
export const unitFactor = (units: string): number => (units === 'in' ? 1 / 25.4 : units === 'cm' ? 0.1 : 1);

/** Tolerances are kept in the units of the drawing, and have to allow as much in the new ones. */
export function changeUnits(d: Drawing, units: string): void {
  const factor = unitFactor(units) / unitFactor(d.units);
  d.units = units;
  if (factor === 1) return;
  for (const { tol, kind } of d.dims) {
    if (!tol || kind === 'angular') continue;
    for (const side of ['plus', 'minus'] as const) tol[side] &&= roundTo(tol[side] * factor, 9);
    if (factor < 1) tol.prec = 4;
  }
}

/** Without zeros at the end. What lies on a half but for the noise of measuring is rounded up. */
export const fmt2 = (value: number, decimals = 2): string =>
  String(roundTo(value + Math.sign(value) * 1e-9, decimals));

function sgn(value: number, decimals: number): string {
  const digits = fmt2(Math.abs(value), decimals);
  return digits === '0' ? digits : `${value > 0 ? '+' : '−'}${digits}`;
}

export const axisOf = ({ axis }: { axis?: string }): 0 | 1 => (axis === 'x' ? 0 : 1);

/** In the units of the drawing; angles in degrees. */
export function dimValue(dim: Measure, units: string): number {
  const f = unitFactor(units);
  switch (dim.kind) {
    case 'linear':
      return f * Math.abs(dim.p2[axisOf(dim)] - dim.p1[axisOf(dim)]);
    case 'aligned':
      return f * dist(dim.p1, dim.p2);
    case 'radius':
      return f * dim.r;
    case 'diameter':
      return f * 2 * dim.r;
    case 'ordinate':
      return f * (dim.p[axisOf(dim)] - dim.o[axisOf(dim)]);
    case 'angular':
      return toDegrees(Math.atan2(Math.abs(crs(dim.d1, dim.d2)), dot(dim.d1, dim.d2)));
  }
}

function toleranceText(
  { type, plus, minus, fit }: Tolerance,
  value: number,
  decimals: number,
  units: string,
): string {
  if (type === 'sym') return ` ±${fmt2(plus ?? 0, decimals)}`;
  if (type === 'dev') return ` ${sgn(plus ?? 0, decimals)}/${sgn(-(minus ?? 0), decimals)}`;
  if (type !== 'fit' || !fit) return '';
  const f = unitFactor(units);
  // Half a micrometre, and any fit in inches, needs the fourth decimal.
  const limits = fitDeviation(fit, value / f)?.map(deviation => sgn(deviation * f, 4));
  return limits ? ` ${fit} (${limits.join('/')})` : ` ${fit}`;
}

export function dimText(dim: DrawingDimension, { units, precision, decimal }: Style): string {
  if (dim.text) return dim.text;
  const value = dimValue(dim, units);
  const prefix =
    dim.kind === 'radius' ? 'R' : dim.kind === 'diameter' || ('dia' in dim && dim.dia) ? '⌀' : '';
  const measured = dim.kind === 'angular' ? `${fmt2(value, 1)}°` : prefix + fmt2(value, precision ?? 2);
  const tol: Tolerance = dim.tol ?? { type: 'none' };
  const decimals = Math.max(precision ?? 2, tol.prec ?? 0);
  let text = measured + toleranceText(tol, value, decimals, units);
  if (tol.type === 'basic') text = `[${measured}]`;
  if (tol.type === 'limits')
    text = `${prefix}${fmt2(value + (tol.plus ?? 0), decimals)}/${fmt2(value - (tol.minus ?? 0), decimals)}`;
  return decimal === 'comma' ? text.replace(/(?<=\d)\.(?=\d)/g, ',') : text;
}
