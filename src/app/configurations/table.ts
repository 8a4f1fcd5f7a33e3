// A design as a family of variants: each row of the table gives values to parameters, suppression,
// appearance and visibility. The active row is written into the design before every rebuild.
import type { ConfigColumn, ConfigRow, ConfigRule, ConfigTable } from '../document/types';
import { evaluateParams } from '../params/propagate';
import { A } from '../state';

type Values = ConfigRow['values'];

export const ensureTable = (): ConfigTable =>
  (A.config ??= { items: [], rows: [{ name: 'Configuration1', values: {} }], active: 0 });

export const activeRow = ({ rows, active }: ConfigTable): ConfigRow => rows[active] ?? rows[0];

export const column = (kind: ConfigColumn['kind'], ref: string, label: string): ConfigColumn => ({
  key: `${kind}:${ref}`,
  kind,
  ref,
  label,
});

export const cellText = (values: Values, key: string): string => String(values[key] ?? '');

/** The two words of a column that switches; the first stands for true. */
export const SWITCHES = { suppress: ['Suppressed', 'Unsuppressed'], visible: ['Visible', 'Hidden'] } as const;
export const isOn = (kind: keyof typeof SWITCHES, text: string): boolean =>
  text === 'true' || text === SWITCHES[kind][0];

const SETTERS: Record<ConfigColumn['kind'], (ref: string, text: string) => void> = {
  param(name, expr) {
    if (Object.hasOwn(A.params, name)) A.params[name].expr = expr;
    else A.params[name] = { expr, unit: 'mm', comment: '' };
  },
  suppress(id, text) {
    const feature = A.features.find(f => f.id === id);
    const on = isOn('suppress', text);
    if (feature && !!feature.suppressed !== on) feature.suppressed = on;
  },
  appearance(key, appearance) {
    A.looks[key] = { ...A.looks[key], appearance };
  },
  visible(key, text) {
    if (isOn('visible', text)) A.hidden.bodies.delete(key);
    else A.hidden.bodies.add(key);
  },
};

/** An empty cell leaves its target as it is. Never rebuilds: every rebuild begins with it. */
export function applyConfig(): void {
  const table = A.config;
  if (!table?.rows.length) return;
  const values = configRuleValues(table, activeRow(table).values);
  for (const { key, kind, ref } of table.items) {
    const text = cellText(values, key);
    if (text) SETTERS[kind](ref, text);
  }
  evaluateParams();
}

export const OPERATORS: ConfigRule['op'][] = ['=', '≠', '>', '<', '≥', '≤'];

/** A row's values with the rules applied in order; each rule sees what those before it did. */
export function configRuleValues({ rules = [] }: ConfigTable, row: Values): Values {
  const values = { ...row };
  for (const rule of rules)
    if (
      !rule.off &&
      rule.thenKey &&
      Object.hasOwn(values, rule.ifKey) &&
      holds(cellText(values, rule.ifKey), rule)
    )
      values[rule.thenKey] = rule.thenVal;
  return values;
}

/** Texts are compared by the numbers that they begin with; one without a number is only equal or not. */
function holds(text: string, { op, val }: ConfigRule): boolean {
  const [a, b] = [Number.parseFloat(text), Number.parseFloat(val)];
  const equal = text === val || a === b;
  return { '=': equal, '≠': !equal, '>': a > b, '<': a < b, '≥': a >= b, '≤': a <= b }[
    OPERATORS.includes(op) ? op : '≤'
  ];
}
