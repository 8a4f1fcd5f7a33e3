// Numbers in command dialogs: how they are written, what a typed text means, and the expressions
// that keep a record tied to user parameters.
import { evaluate } from '../../../base/expr';
import { getAt } from '../../../base/path';
import type { NumberKind } from '../../../base/typed-number';
import { showLength, showNumber, unitMm } from '../../../base/units';
import { leadingPlace, placesOf } from '../../../engine/kernel/derived-sizes';
import type { FeatureRecord } from '../../../engine/kernel/types';
import { keepTyped, readTyped, showKept } from '../../../ui/number-field';
import '../../document/state';
import { A } from '../../state';
import '../state';
import type { Command, DialogField } from '../types';

/** Captions of plain numbers. A counterbore is none. */
const COUNTED =
  /triangles|count\b|number of|quantity|sides|teeth|lines per|instances|copies|segments|iterations/i;

const captionOf = ({ label }: DialogField, cmd: Command): string =>
  String(typeof label === 'function' ? label(cmd.values, cmd) : label);
const isCounted = (field: DialogField, cmd: Command): boolean => COUNTED.test(captionOf(field, cmd));

function roundOf(caption: string): NumberKind['round'] {
  if (/radius/i.test(caption)) return 'radius';
  return /diameter|ø/i.test(caption) ? 'diameter' : undefined;
}

/** "mm" marks a length, which is shown in the design's own unit; "" a plain number. */
export function unitOf(field: DialogField, cmd: Command): string {
  const unit = typeof field.unit === 'function' ? field.unit(cmd.values, cmd) : field.unit;
  if (unit !== undefined) return unit;
  return isCounted(field, cmd) ? '' : 'mm';
}

/** What a box takes; `unit` is for a value without a field. */
function kindOf(cmd: Command, field: DialogField | undefined, unit = 'mm'): NumberKind {
  const own = field ? unitOf(field, cmd) : unit;
  const { least, most, above, optional, otherwise } = field ?? {};
  const zero = typeof field?.zero === 'function' ? field.zero(cmd.values) : field?.zero;
  const mayBeNone = optional || (field && /\(0 = /.test(captionOf(field, cmd)));
  const limits = { least, most, above, zero, empty: otherwise ?? (mayBeNone ? 0 : undefined) };
  if (field && !own && isCounted(field, cmd))
    return { ...limits, whole: true, least: /quantity|instances/i.test(captionOf(field, cmd)) ? 1 : 0 };
  // A lens is named in millimetres in every design.
  if (own === 'mm ') return { ...limits, unit: 'mm', fixed: true };
  const round = own === 'mm' && field ? roundOf(captionOf(field, cmd)) : undefined;
  return { ...limits, unit: own, round };
}

export const unitCaption = (unit: string): string => (unit === 'mm' ? A.units || 'mm' : unit);

const isAngle = (unit: string) => unit === 'deg' || unit === '°';

/** A value as dialogs and handles write it. */
export function fmtVal(value: unknown, unit = 'mm'): string {
  if (typeof value !== 'number') return String(value ?? '');
  if (isAngle(unit)) return showNumber(value, 2);
  return unit === 'mm' ? showLength(value, A.units, A.precision) : showNumber(value, A.precision);
}

/** Takes over what was typed for a number; `unit` is for a value without a field. False when it gives
 *  none: the value stays as it was. */
export function typeNumber(cmd: Command, key: string, text: string, unit = 'mm'): boolean {
  const field = cmd.fields.find(f => f.key === key);
  const kind = kindOf(cmd, field, unit);
  const { value: read, named, problem } = readTyped(text, kind);
  if (problem) {
    cmd.typed[key] = { text, at: cmd.values[key], problem };
    return false;
  }
  const isNone = field?.optional && (!text.trim() || (field.optional === 'zero' && read === 0 && !named));
  const value = isNone ? null : read;
  cmd.values[key] = value;
  cmd.typed[key] = { text, at: value };
  if (named) cmd.exprs[key] = keepTyped(text, kind);
  else delete cmd.exprs[key];
  field?.onChange?.(value, cmd);
  return true;
}

/** The text of a number box after an arrow key, or null when there is nothing to step from. */
export function stepped(text: string, field: DialogField, cmd: Command, direction: 1 | -1): string | null {
  const unit = unitOf(field, cmd);
  const value = readTyped(text, kindOf(cmd, field)).value / (unit === 'mm' ? unitMm(A.units) : 1);
  const isBlank = field.optional && !text.trim();
  return isBlank || Number.isNaN(value) ? null : showNumber(value + direction * (field.step ?? 1), 4);
}

/** The expression that gives the field its present value. */
export function liveExpr(cmd: Command, field: DialogField): string | undefined {
  const text = cmd.exprs[field.key];
  return text !== undefined && same(evaluate(text, A.params).value, cmd.values[field.key]) ? text : undefined;
}

/** The first acting box whose text gives no number, though it has to. */
export const unreadable = (cmd: Command): DialogField | undefined =>
  cmd.fields.find(field => typedText(cmd, field)?.problem && isActing(field, cmd));

/** What the user typed into the box, as long as nothing else has changed the value since. */
export function typedText(cmd: Command, { key }: { key: string }) {
  const typed = cmd.typed[key];
  return typed && Object.is(typed.at, cmd.values[key]) ? typed : undefined;
}

/** Why the text typed for a value gives none. */
export const problemOf = (cmd: Command, key: string): string | undefined => typedText(cmd, { key })?.problem;

/** What a pick field asks for. */
export const askFor = ({ hint = '' }: DialogField): string => (/^[A-Z]/.test(hint) ? hint : `Select ${hint}`);

export const isShown = (field: DialogField, cmd: Command): boolean =>
  !field.when || field.when(cmd.values, cmd);

export const isIdle = <V>({ idle }: DialogField<V>, values: V): boolean =>
  typeof idle === 'function' ? idle(values) : !!idle;

/** Shown, and with an effect. */
export const isActing = (field: DialogField, cmd: Command): boolean =>
  isShown(field, cmd) && !isIdle(field, cmd.values);

/** Where a click in the view may go: never into a field that nobody sees. */
export const shownPicks = (cmd: Command): DialogField[] =>
  cmd.fields.filter(field => field.type === 'sel' && isActing(field, cmd));

/**
 * While a pick field is shown, clicks in the view have one to go to. Another stands in for the one that a choice
 * hides, until that is shown again.
 */
export function keepPickField(cmd: Command): void {
  const picks = shownPicks(cmd);
  const shown = (key?: string) => picks.find(field => field.key === key);
  const active = cmd.activeField?.key;
  // Whoever chose the active field meant it.
  if (shown(active) && active !== cmd.standIn?.by) cmd.standIn = null;
  const wanted = cmd.standIn?.for ?? active;
  cmd.activeField = shown(wanted) ?? shown(active) ?? picks[0] ?? null;
  cmd.standIn = !wanted || shown(wanted) ? null : { for: wanted, by: cmd.activeField?.key };
}

// ---------- expressions in records: path to text

function place({ to, key }: DialogField, { values }: Command) {
  const found = (typeof to === 'function' ? to(values) : to) ?? key;
  return { times: 1, ...(typeof found === 'string' ? { path: found } : found) };
}

/** What gives the record's number when the text gives the one in the dialog. */
const converted = (text: string, times: number): string => (times === 1 ? text : `(${text}) * ${times}`);

const same = (a: unknown, b: unknown) =>
  typeof a === 'number' && typeof b === 'number' && Math.abs(a - b) <= 1e-9 * Math.max(1, Math.abs(a));

const exprAt = (record: FeatureRecord, path: string): string | undefined =>
  placesOf(record, path)
    .map(at => record.exprs?.[at])
    .find(text => text !== undefined);

/** The expressions that the record being edited holds for these fields, as the dialog shows them. */
export function readExprs(cmd: Command, fields: DialogField[]): void {
  for (const field of fields) {
    const { path, times } = place(field, cmd);
    const text = cmd.record ? exprAt(cmd.record, path) : undefined;
    if (field.type !== 'number' || text === undefined) continue;
    const end = `) * ${times}`;
    const multiple = text.endsWith(end) ? text.slice(1, -end.length) : `(${text}) * ${1 / times}`;
    cmd.exprs[field.key] = showKept(times === 1 ? text : multiple, kindOf(cmd, field));
  }
}

/** What the new record is to keep: typed expressions, and those of the old one whose values stayed. */
export function recordExprs(
  cmd: Command,
  record: object,
  old?: FeatureRecord,
): Record<string, string> | undefined {
  const exprs: Record<string, string> = {};
  const numbers = [...cmd.known.values()].filter(field => field.type === 'number');
  for (const [path, text] of Object.entries(old?.exprs ?? {})) {
    // Its field has it, and puts it there.
    if (leadingPlace(record as FeatureRecord, path) !== path) continue;
    const field = numbers.find(f => place(f, cmd).path === path);
    const dropped = field && cmd.exprs[field.key] === undefined;
    if (!dropped && getAt(record, path) === getAt(old, path)) exprs[path] = text;
  }
  for (const field of numbers) {
    const { path, times } = place(field, cmd);
    const text = liveExpr(cmd, field);
    if (text === undefined || !isShown(field, cmd)) continue;
    if (same(getAt(record, path), cmd.values[field.key] * times)) exprs[path] = converted(text, times);
  }
  return Object.keys(exprs).length ? exprs : undefined;
}
