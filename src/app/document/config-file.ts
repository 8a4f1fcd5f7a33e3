// The configuration table where it enters from a file. Every rebuild reads it, so it must be sound.
import { toast } from '../../ui/messages';
import type { ConfigColumn, ConfigRow, ConfigRule, ConfigTable } from './types';

export const OPERATORS: ConfigRule['op'][] = ['=', '≠', '>', '<', '≥', '≤'];
const KINDS = ['param', 'suppress', 'appearance', 'visible'];

type Fields = Record<string, unknown>;
const isRecord = (value: unknown): value is Fields => !!value && typeof value === 'object';
const text = (value: unknown): string => (isRecord(value) ? '' : String(value ?? ''));

const readColumn = ({ key, kind, ref, label }: Fields): ConfigColumn | null =>
  KINDS.includes(text(kind)) && text(key) && text(ref)
    ? { key: text(key), kind: kind as ConfigColumn['kind'], ref: text(ref), label: text(label ?? ref) }
    : null;

const readRow = ({ name, values }: Fields): ConfigRow => ({
  name: text(name),
  values: Object.fromEntries(
    Object.entries(isRecord(values) ? values : {}).map(([key, cell]) => [key, text(cell)]),
  ),
});

const readRule = ({ ifKey, op, val, thenKey, thenVal, off }: Fields): ConfigRule => ({
  ifKey: text(ifKey),
  op: OPERATORS.find(one => one === op) ?? '≤',
  val: text(val),
  thenKey: text(thenKey),
  thenVal: text(thenVal),
  ...(off ? { off: true } : {}),
});

export function readConfig(value: unknown): ConfigTable {
  let damaged = !isRecord(value);
  function list<T>(found: unknown, read: (fields: Fields) => T | null): T[] {
    const all = Array.isArray(found) ? found : [];
    const sound = all.filter(isRecord).flatMap(fields => read(fields) ?? []);
    damaged ||= sound.length < all.length || (found != null && found !== all);
    return sound;
  }
  const { items, rows, active, sel, rules } = Object(value);
  const table: ConfigTable = { items: list(items, readColumn), rows: list(rows, readRow), active: 0 };
  if (Number.isInteger(active)) table.active = active;
  if (Number.isInteger(sel)) table.sel = sel;
  if (rules) table.rules = list(rules, readRule);
  if (damaged) toast('Parts of the configuration table are damaged and were left out', 'err');
  return table;
}
