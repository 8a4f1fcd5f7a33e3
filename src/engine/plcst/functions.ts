// The functions that need no memory: of numbers, and of texts.
import { toDegrees, toRadians } from '../../base/numbers';
import type { Value } from './tree';
import { clip, numberOf, textForm } from './values';

const root = (x: number) => (x > 0 ? Math.sqrt(x) : 0);

export const FUNCS: ReadonlyMap<string, (...x: number[]) => number> = new Map(
  Object.entries<(...x: number[]) => number>({
    ABS: Math.abs,
    SQRT: root,
    SQR: root,
    SIN: Math.sin,
    COS: Math.cos,
    TAN: Math.tan,
    ASIN: Math.asin,
    ACOS: Math.acos,
    ATAN: Math.atan,
    LN: x => (x > 0 ? Math.log(x) : 0),
    LOG: x => (x > 0 ? Math.log10(x) : 0),
    EXP: Math.exp,
    TRUNC: Math.trunc,
    ROUND: Math.round,
    FLOOR: Math.floor,
    CEIL: Math.ceil,
    MIN: Math.min,
    MAX: Math.max,
    LIMIT: (low, x, high) => Math.min(high, Math.max(low, x)),
    SEL: (g, a = 0, b = 0) => (g ? b : a),
    DEG: toDegrees,
    RAD: toRadians,
  }),
);

const count = (value: Value) => Math.max(0, Math.trunc(numberOf(value)));

/** Where a stretch of `length` characters from position `pos` (counted from 1) begins and ends. */
function stretch(length: Value, pos: Value): [number, number] {
  const from = Math.max(0, count(pos) - 1);
  return [from, from + count(length)];
}

export const STRFUNCS: ReadonlyMap<string, (...v: Value[]) => Value> = new Map(
  Object.entries<(...v: Value[]) => Value>({
    LEN: s => textForm(s).length,
    CONCAT: (...all) => clip(all.map(textForm).join('')),
    LEFT: (s, n) => textForm(s).slice(0, count(n)),
    RIGHT: (s, n) => (count(n) ? textForm(s).slice(-count(n)) : ''),
    MID: (s, length, pos) => textForm(s).slice(...stretch(length, pos)),
    FIND: (s, t) => textForm(s).indexOf(textForm(t)) + 1,
    UPPER: s => textForm(s).toUpperCase(),
    LOWER: s => textForm(s).toLowerCase(),
    TRIM: s => textForm(s).trim(),
    TO_STRING: textForm,
    TO_INT: v => Math.trunc(numberOf(v)),
    TO_REAL: numberOf,
    REPLACE(s, t, length, pos) {
      const [from, to] = stretch(length, pos);
      return clip(textForm(s).slice(0, from) + textForm(t) + textForm(s).slice(to));
    },
  }),
);

export const STR_RETURNS: ReadonlySet<string> = new Set(
  'CONCAT LEFT RIGHT MID UPPER LOWER TRIM TO_STRING REPLACE'.split(' '),
);
