// What the tables of the operation dialogs are made of.
import { choice } from '../../app/commands/kit/rows';
import type { DialogField, Option } from '../../app/commands/types';
import type { OpKind } from '../../engine/cam/kinds';
import { toolOf } from '../../engine/cam/tools';
import type { CamOperation, CamTool, OpNumber } from '../../engine/cam/types';
import { hasUsual, usualSize } from '../../engine/cam/usual';
import { camTools } from './library';

export type Field = DialogField<CamOperation>;
/** The kinds that have the rows, or all. */
export type Rows = [kinds: OpKind[] | 'all', ...rows: Field[]][];

/** 0 is what the operation is then made with, and less than that is nothing. */
function sized(kind: OpKind, row: Field): Field {
  const key = row.key as OpNumber;
  if (row.type !== 'number' || row.idle || !hasUsual(kind, key)) return row;
  const zero = (op: CamOperation) => {
    const tool = toolOf(op, camTools());
    return tool && usualSize(op, tool, key);
  };
  return { zero, above: 0, ...row };
}

export const rowsFor = (kind: OpKind, rows: Rows): Field[] =>
  rows
    .flatMap(([kinds, ...own]) => (kinds === 'all' || kinds.includes(kind) ? own : []))
    .map(row => sized(kind, row));

export const measured = (key: string, label: string, unit: string): Field => ({
  key,
  type: 'number',
  label,
  unit,
});

/** A number that may be left blank; 0 says the same, unless `optional` is true. */
export const blank = (key: string, label: string, unit: string): Field => ({
  ...measured(key, label, unit),
  optional: 'zero',
});

/** A text that follows the chosen tool. */
export const about = (
  label: string | undefined,
  text: (tool: CamTool, op: CamOperation) => string,
): Field => ({
  key: 'about',
  type: 'info',
  label,
  text({ values }) {
    const tool = toolOf(values, camTools());
    return tool ? text(tool, values) : 'The tool library is empty';
  },
});

export const toolChoice = (tools: () => CamTool[]): Field => ({
  key: 'tool',
  type: 'select',
  label: 'Tool',
  options: () => tools().map(({ id, n, desc }): Option => [id, `#${n} - ${desc}`]),
});

export const COOLANT = choice(
  'coolant',
  'Coolant',
  ['flood', 'Flood'],
  ['mist', 'Mist'],
  ['disabled', 'Disabled'],
);
