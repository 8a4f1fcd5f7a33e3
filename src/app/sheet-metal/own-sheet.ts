// What is bent from a sheet that is there goes by the rule of that sheet, whichever is active.
import { html } from 'lit-html';
import type { Ruled } from '../../engine/sheetmetal/records';
import type { Command, DialogField, Values } from '../commands/types';
import type { SelectionItem } from '../selection/types';
import { A } from '../state';
import { activeRuleName, ruleFor, ruleName } from './state';
import { bodiesOf } from '../selection/bodies';

/** The sheet that was picked; without a pick, the only one of the design. A profile makes a new one. */
function sheetOf(items: SelectionItem[]) {
  if (items.some(({ kind }) => kind === 'profile')) return undefined;
  const sheets = A.result.bodies.filter(({ sm }) => sm);
  const picked = bodiesOf(items);
  if (picked.length) return sheets.find(({ key }) => picked.includes(key));
  return sheets.length === 1 ? sheets[0] : undefined;
}

/** For `onChange` of what is picked. A size that was typed stays. */
export function followSheet(items: SelectionItem[], cmd: Command): void {
  const sheet = sheetOf(items);
  if (cmd.record || !sheet) return;
  const { values, exprs } = cmd;
  const before = ruleFor(values);
  values.rule = sheet.sm!.rule === activeRuleName() ? A.smActive : sheet.sm!.rule;
  const now = ruleFor(values);
  for (const key of ['radius', 'gap'] as const)
    if (key in values && values[key] === before[key] && !exprs[key]) values[key] = now[key];
}

/** The rule with the thickness of the sheet, which may be another than that of the rule. */
export const sheetInfo = <V extends Ruled>(picks: (values: V) => SelectionItem[]) =>
  ({
    key: 'ruleInfo',
    type: 'info',
    label: 'Sheet Metal Rule',
    text({ values }: Command<V>) {
      const { thickness, k } = ruleFor(values);
      return html`<span><b>${ruleName(values)}</b> — thickness ${sheetOf(picks(values))?.sm?.t ?? thickness} mm, K ${k}</span>`;
    },
  }) satisfies DialogField<V & Values>;
