// In files of before, the unit at the end covered the whole text: "w + 1 in" was (w + 1) in. Their
// texts are written so that they go on giving the values that the design was made with.
import { evaluate, isPlain, type NamedValues, namesIn } from '../../base/expr';
import { foreignUnit } from './edit';

/** The key of the file that says which reading its texts are written for. */
export const READING = 3;

/** "mm" was passed over wherever it stood behind a value. */
const MM_INSIDE = /(?<=[\d.)]\s*|\w\s+)mm(?![\w])/g;
const ENDING = /(?<=[\d.)]\s*|\w\s+)(mm|cm|m|in|ft|")\s*$/;

/** The text that gives today what this one gave; null for one that gave nothing. */
function covered(text: string): string | null {
  const [, unit = 'mm'] = ENDING.exec(text) ?? [];
  const inner = text.replace(ENDING, '').replace(MM_INSIDE, '').replaceAll(',', '.').trim();
  if (/\d\s+[\d.]/.test(inner) || !isPlain(probe(inner, 1).of) || Number.isNaN(probe(inner, 1).value))
    return null;
  if (unit === 'mm') return inner;
  return unit === '"' ? `(${inner})"` : `(${inner}) ${unit}`;
}

/** The text with made-up values for its parameters. */
function probe(text: string, seed: number) {
  const names: NamedValues = {};
  for (const [i, name] of namesIn(text).entries()) names[name] = { expr: String(seed * (i + 1.37) + 0.61) };
  return evaluate(text, names);
}

const same = (a: number, b: number) => Math.abs(a - b) <= 1e-9 * Math.max(1, Math.abs(a));

export function asBefore(text: string): string {
  if (!text.trim()) return text;
  const old = covered(text);
  // What gave no number then moved nothing, and must not begin to as the design is opened.
  if (old === null) return Number.isNaN(probe(text, 1).value) ? text : `? ${text}`;
  return [1, 7].every(seed => same(probe(text, seed).value, probe(old, seed).value)) ? text : old;
}

/** A parameter in mm took "45 deg" for 45. As a number alone it may go on doing so. */
function withoutForeignUnit(text: string, unit?: string): string {
  const { value, of, named } = evaluate(text);
  return !named && foreignUnit(of, unit) ? String(value) : text;
}

type Texts = Record<string, any>;

/** Takes a design that has been checked. */
export function readOldTexts(design: Texts): void {
  const { params = {}, config, features = [], reading } = design;
  if (reading >= READING) return;
  const keep = (record: Texts | undefined, key: string, param?: { unit?: string }) => {
    const text = record?.[key];
    if (typeof text !== 'string') return;
    const today = reading >= 2 ? text : asBefore(text);
    record![key] = param ? withoutForeignUnit(today, param.unit) : today;
  };
  for (const param of Object.values<Texts>(params)) keep(param, 'expr', param);
  for (const feature of features as Texts[]) {
    for (const key of Object.keys(feature.exprs ?? {})) keep(feature.exprs, key);
    if (feature.type === 'sketch') for (const dimension of feature.constraints ?? []) keep(dimension, 'expr');
  }
  const { rows = [], rules = [] } = (config ?? {}) as Record<string, Texts[]>;
  const keepCell = (record: Texts, key: string, column: unknown) => {
    const [, name] = /^param:(.*)/.exec(String(column)) ?? [];
    if (name !== undefined) keep(record, key, (Object.hasOwn(params, name) && params[name]) || {});
  };
  for (const { values } of rows) for (const key of Object.keys(values)) keepCell(values, key, key);
  for (const rule of rules) {
    keepCell(rule, 'val', rule.ifKey);
    keepCell(rule, 'thenVal', rule.thenKey);
  }
}
