// What is bent from a sheet that is there is proposed as that sheet is bent already, whichever rule is active.
import { html } from 'lit-html';
import { roundTo } from '../../base/numbers';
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

/** The radius of its last bend; a hem is folded flat and tells nothing. */
function radiusOf(sheet: string, cmd: Command): number | undefined {
  const own = A.result.bends.filter(
    ({ id, body, theta }) => body === sheet && id !== cmd.newId && theta < 3.1,
  );
  return own.length ? roundTo(own.at(-1)!.R, 4) : undefined;
}

/** For `onChange` of what is picked. A size that was typed stays. */
export function followSheet(items: SelectionItem[], cmd: Command): void {
  const sheet = sheetOf(items);
  if (cmd.record || !sheet) return;
  const { values, exprs } = cmd;
  const before = { ...ruleFor(values), ...cmd.ofSheet };
  values.rule = sheet.sm!.rule === activeRuleName() ? A.smActive : sheet.sm!.rule;
  const rule = ruleFor(values);
  cmd.ofSheet = { radius: radiusOf(sheet.key, cmd) ?? rule.radius, gap: rule.gap };
  for (const key of ['radius', 'gap'] as const)
    if (key in values && values[key] === before[key] && !exprs[key]) values[key] = cmd.ofSheet[key];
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
