// What a dimension measures, and how that is written.
import { roundTo, toDegrees } from '../../base/numbers';
import { crs, dist, dot } from '../../base/vec2';
import { fitDeviation } from './fits';
import type { Drawing, DrawingDimension, DrawingNote, Measure, Tolerance } from './types';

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
  }
  // With so many it is the same number again when the units are changed back.
  const decimals = units === 'in' ? 7 : 5;
  for (const note of d.notes)
    if (note.kind === 'fcf')
      note.tol = note.tol?.replace(/\d*\.?\d+/g, size => `${roundTo(Number(size) * factor, decimals)}`);
}

/** In other units these keep their numbers: only who typed them knows which are lengths. */
export const hasTypedNumbers = ({ dims, notes }: Drawing): boolean =>
  [
    ...dims.map(({ kind, text }) => kind !== 'angular' && text),
    ...notes.map(note => (note.kind === 'weld' ? note.size : !note.shows && note.text)),
  ].some(text => text && /\d/.test(text));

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
      return f * (dim.real ?? Math.abs(dim.p2[axisOf(dim)] - dim.p1[axisOf(dim)]));
    case 'aligned':
      return f * (dim.real ?? dist(dim.p1, dim.p2));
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

/**
 * What is subtracted for the lower limit. Below zero it lies above the nominal size; where that would put it above
 * the upper limit too, it was typed with the sign that it has.
 */
export const subtracted = ({ plus = 0, minus = 0 }: Tolerance): number =>
  minus < 0 && plus < -minus ? -minus : minus;

const FINEST = 4;

/** In the units of the drawing, as they are written. */
function deviationsOf(tol: Tolerance, value: number, units: string): number[] {
  const { type, fit } = tol;
  // Some files have null for a number that was never typed.
  const plus = tol.plus ?? 0;
  if (type === 'sym') return [Math.abs(plus)];
  if (type === 'dev' || type === 'limits') return [plus, -subtracted(tol)];
  const f = unitFactor(units);
  // Half a micrometre, and any fit in inches, needs the fourth decimal.
  const limits = (type === 'fit' && fit && fitDeviation(fit, value / f)) || [];
  return limits.map(deviation => roundTo(deviation * f, FINEST));
}

/** As many as were chosen, or up to four where a deviation would be rounded away. */
function decimalsFor(deviations: number[], chosen: number): number {
  const isExact = (decimals: number) =>
    deviations.every(one => Math.abs(roundTo(one, decimals) - one) < 1e-7);
  for (let decimals = chosen; decimals < FINEST; decimals++) if (isExact(decimals)) return decimals;
  return Math.max(chosen, FINEST);
}

function toleranceText({ type, fit }: Tolerance, deviations: number[], decimals: number): string {
  if (type === 'sym') return ` ±${fmt2(deviations[0], decimals)}`;
  const limits = deviations.map(one => sgn(one, decimals)).join('/');
  if (type === 'dev') return ` ${limits}`;
  if (type !== 'fit' || !fit) return '';
  return limits ? ` ${fit} (${limits})` : ` ${fit}`;
}

type Leader = DrawingNote & { kind: 'leader' };

/** Such as M6, 4xM8x1, #8-32, 1/4"-20 or 1-8 UNC. */
const SCREW = /(?:\b|\d[xX])M\d|(?:\d\/|#)\d+"?-\d|UN[CF]\b/;

/** A dimension may also go around a circle of holes. */
const isOnBore = (a: DrawingDimension | Leader): boolean =>
  a.kind === 'leader' || ('r' in a && !a.holes) || ('dia' in a && !!a.dia);

/** Another bore is for another screw. */
const isOtherScrew = (text: string, then: number[], now: number[]): boolean =>
  SCREW.test(text) && Math.abs(Math.min(...then) - Math.min(...now)) > 1e-3;

/** Typed text stays as it is. True when it holds a size that was there as it was typed, and is not there now. */
export function isOutdated(a: DrawingDimension | Leader, { units, precision = 2 }: Style): boolean {
  if (a.lost || !a.text || a.told === undefined) return false;
  const f = a.kind === 'angular' ? 1 : unitFactor(units);
  const [then, now] = [
    [a.told].flat(),
    a.kind === 'leader' ? (a.sizes ?? []) : [Math.abs(dimValue(a, 'mm'))],
  ];
  if (isOnBore(a) && isOtherScrew(a.text, then, now)) return true;
  return numbersIn(a.text).some(([typed, decimals]) => {
    const places = Math.max(decimals, Math.min(1, precision));
    const isAmong = (sizes: number[]) => sizes.some(size => typed === roundTo(f * size, places));
    return isAmong(then) && !isAmong(now);
  });
}

/** With their decimals. In inches .266 and 17/64 are written so; the 4 of "4 1/4" may be a count. */
function numbersIn(text: string): [value: number, decimals: number][] {
  const fractions = [...text.matchAll(/(?:(\d+)[ -])?(\d+)\/(\d+)/g)].flatMap(([, whole = 0, a, b]) =>
    [0, Number(whole)].map((more): [number, number] => [roundTo(more + Number(a) / Number(b), 4), 4]),
  );
  const others = [...text.matchAll(/\d*[.,](\d+)|\d+/g)].map(([digits, decimals = '']): [number, number] => [
    Number(digits.replace(',', '.')),
    decimals.length,
  ]);
  return [...fractions, ...others];
}

/** Empty while each leader with a size in its text points at something of that size. */
export function outdatedLeaders(notes: DrawingNote[], style: Style): string {
  const old = notes.filter(note => note.kind === 'leader' && isOutdated(note, style));
  const texts = old.map(({ text }) => `"${text}"`).join(', ');
  if (old.length < 2) return texts && `${texts} points at something of another size now: place it anew`;
  return `${texts} point at something of another size now: place them anew`;
}

/** Empty while no typed text holds a former size. */
export function outdatedWords(dims: DrawingDimension[], style: Style): string {
  const old = dims.filter(dim => isOutdated(dim, style));
  const each = old.map(
    dim => `"${dim.text}" measures ${dimText({ ...dim, text: '', tol: null }, style)} now`,
  );
  return old.length ? `${each.join(', ')}: type ${old.length > 1 ? 'these texts' : 'its text'} anew` : '';
}

export function dimText(dim: DrawingDimension, { units, precision, decimal }: Style): string {
  if (dim.text) return dim.text;
  const value = dimValue(dim, units);
  const prefix =
    dim.kind === 'radius' ? 'R' : dim.kind === 'diameter' || ('dia' in dim && dim.dia) ? '⌀' : '';
  const tol: Tolerance = dim.tol ?? { type: 'none' };
  const deviations = deviationsOf(tol, value, units);
  const decimals = decimalsFor(deviations, Math.max(precision ?? 2, tol.prec ?? 0));
  const measured =
    dim.kind === 'angular' ? `${fmt2(value, decimalsFor(deviations, 1))}°` : prefix + fmt2(value, decimals);
  let text = measured + toleranceText(tol, deviations, decimals);
  if (tol.type === 'basic') text = `[${measured}]`;
  if (tol.type === 'limits')
    text = `${prefix}${deviations.map(one => fmt2(value + one, decimals)).join('/')}`;
  return decimal === 'comma' ? text.replace(/(?<=\d)\.(?=\d)/g, ',') : text;
}
