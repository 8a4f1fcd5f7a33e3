// The user parameters, and the numbers of the timeline that can be typed as expressions.
import { deriveSizes } from '../../engine/kernel/derived-sizes';
import { getAt, setAt } from '../../base/path';
import { type Evaluated, evaluate, withRenamed } from '../../base/expr';
import { unitNamed } from '../../base/quantities';
import { misfit, type NumberKind } from '../../base/typed-number';
import '../../engine/kernel/features';
import { traitsOf } from '../../engine/kernel/features/registry';
import type { FeatureRecord } from '../../engine/kernel/types';
import { toast } from '../../ui/messages';
import { keepTyped, readTyped } from '../../ui/number-field';
import { rebuild } from '../document/rebuild';
import { markChanged } from '../document/title';
import { changeSnapshots, parameterChanged, snapshot } from '../document/undo';
import type { ConfigTable } from '../document/types';
import { A } from '../state';
import { type DrivenRecord, drivenBeside, rebuildFromParams } from './propagate';

export interface ModelParameter {
  feature: FeatureRecord;
  field: string;
  /** "mm" for a length, which is shown and typed in the active unit. */
  unit: 'mm' | 'deg' | '';
}

const unitFor = (field: string): ModelParameter['unit'] => {
  if (/angle|taper/.test(field)) return 'deg';
  return field === 'nx' || field === 'ny' ? '' : 'mm';
};

export const paramRows = (): ModelParameter[] =>
  A.features.flatMap(feature =>
    (traitsOf(feature.type).numbers ?? [])
      .filter(field => typeof getAt(feature, field) === 'number')
      .map(field => ({ feature, field, unit: unitFor(field) })),
  );

export const kindOf = ({ unit }: ModelParameter): NumberKind => (unit ? { unit } : { whole: true });

/** False when the text gives no number; then nothing changes. */
export function setModelParameter(row: ModelParameter, text: string): boolean {
  const { feature, field, unit } = row;
  const { value, problem } = readTyped(text, kindOf(row));
  if (problem) return false;
  // What means the active unit goes on meaning it when the unit has changed.
  const kept = [keepTyped(text, kindOf(row)), `${text} ${A.units}`].find(
    (one, i) => (!i || unit === 'mm') && Math.abs(evaluate(one, A.params).value - value) < 1e-9,
  );
  snapshot();
  feature.exprs = { ...feature.exprs, [field]: kept ?? String(value) };
  setAt(feature, field, value);
  deriveSizes(feature, field);
  rebuild();
  return true;
}

/** Why the text cannot be the expression of the parameter. Alone, a number in it is in millimetres. */
export function problemIn(name: string, text: string, unit = A.params[name]?.unit): string | undefined {
  const { problem, of } = evaluate(text, { ...A.params, [name]: { expr: text } });
  return problem ?? foreignUnit(of, unit);
}

/** A parameter may stand for anything as a number alone. What has a unit of its own is held to that of the parameter. */
export function foreignUnit(of: Evaluated['of'], unit = 'mm'): string | undefined {
  const wrong = unitNamed(unit) && misfit(of, unit);
  return wrong && `${wrong}, or a number without a unit`;
}

export function addParameter(): void {
  let i = 1;
  while (Object.hasOwn(A.params, `d${i}`)) i++;
  A.params[`d${i}`] = { expr: '10', unit: 'mm', comment: '' };
  markChanged();
  rebuildFromParams(); // something may still name it
}

export function deleteParameter(name: string): void {
  delete A.params[name];
  markChanged();
  rebuildFromParams();
  parameterChanged(name);
}

export function setExpression(name: string, text: string): void {
  A.params[name].expr = text;
  markChanged();
  rebuildFromParams();
  parameterChanged(name);
}

const plainName = (typed: string): string => typed.replace(/[^A-Za-z0-9_]/g, '');

/** Why the parameter cannot be called that. */
export function nameProblem(name: string, typed: string): string | undefined {
  const wanted = plainName(typed);
  if (wanted === name) return undefined;
  if (!/^[A-Za-z_]/.test(wanted)) return 'A name begins with a letter from A to Z';
  return Object.hasOwn(A.params, wanted) ? `There is a parameter "${wanted}" already` : undefined;
}

/** Keeps the place in the list, and everything that names the parameter follows. */
export function renameParameter(name: string, typed: string): void {
  const wanted = plainName(typed);
  if (nameProblem(name, typed)) return;
  if (wanted !== typed.trim())
    toast(`The parameter is called "${wanted}": a name has only the letters A to Z, digits and _`);
  if (wanted === name) return;
  A.params = Object.fromEntries(
    Object.entries(A.params).map(([key, param]) => [key === name ? wanted : key, param]),
  );
  const rename = (text: string) => withRenamed(text, name, wanted);
  for (const param of Object.values(A.params)) param.expr = rename(param.expr);
  const followFields = ({ exprs = {} }: DrivenRecord) => {
    for (const [field, text] of Object.entries(exprs)) exprs[field] = rename(text);
  };
  const follow = (f: FeatureRecord) => {
    followFields(f);
    for (const c of f.constraints ?? []) if (c.expr) c.expr = rename(c.expr);
  };
  A.features.forEach(follow);
  drivenBeside.flatMap(list => list()).forEach(followFields);
  changeSnapshots(follow);
  if (A.config) renameInTable(A.config, name, wanted, rename);
  markChanged();
  rebuild();
}

/** Its column, and the cells and rules that are expressions. */
function renameInTable(table: ConfigTable, from: string, to: string, rename: (text: string) => string): void {
  const rekey = (key: string) => (key === `param:${from}` ? `param:${to}` : key);
  const follow = (key: string, text: string) => (key.startsWith('param:') ? rename(text) : text);
  for (const column of table.items)
    if (column.kind === 'param' && column.ref === from)
      Object.assign(column, { key: `param:${to}`, ref: to, label: to });
  for (const row of table.rows)
    row.values = Object.fromEntries(
      Object.entries(row.values).map(([key, cell]) => [rekey(key), follow(key, String(cell ?? ''))]),
    );
  for (const rule of table.rules ?? []) {
    const { ifKey, val, thenKey, thenVal } = rule;
    Object.assign(rule, {
      ifKey: rekey(ifKey),
      val: follow(ifKey, val),
      thenKey: rekey(thenKey),
      thenVal: follow(thenKey, thenVal),
    });
  }
}
