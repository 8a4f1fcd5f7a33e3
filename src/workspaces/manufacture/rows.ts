// What the tables of the operation dialogs are made of.
import { choice } from '../../app/commands/kit/rows';
import type { DialogField, Option } from '../../app/commands/types';
import type { OpKind } from '../../engine/cam/kinds';
import { toolOf } from '../../engine/cam/tools';
import type { CamOperation, CamTool } from '../../engine/cam/types';
import { camTools } from './library';

export type Field = DialogField<CamOperation>;
/** The kinds that have the rows, or all. */
export type Rows = [kinds: OpKind[] | 'all', ...rows: Field[]][];

/** With nothing or less of these no tool gets on. */
const MORE_THAN_NONE = new Set([
  ...[
    'rpm',
    'feed',
    'plunge',
    'stepover',
    'stepdown',
    'radialStep',
    'passStep',
    'pitch',
    'peckDepth',
    'spacing',
  ],
  ...['layerHeight', 'firstLayer', 'filament', 'speed', 'firstSpeed'],
]);

export const rowsFor = (kind: OpKind, rows: Rows): Field[] =>
  rows
    .flatMap(([kinds, ...own]) => (kinds === 'all' || kinds.includes(kind) ? own : []))
    .map(row => (MORE_THAN_NONE.has(row.key) && !row.idle ? { ...row, above: 0 } : row));

export const measured = (key: string, label: string, unit: string): Field => ({
  key,
  type: 'number',
  label,
  unit,
});

/** A number that may be left blank. */
export const blank = (key: string, label: string, unit: string): Field => ({
  ...measured(key, label, unit),
  optional: true,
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
