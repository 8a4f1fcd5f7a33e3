// The window in which the rules of the configuration table are edited.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { liveWindow } from '../../ui/form';
import { toast } from '../../ui/messages';
import { rebuild } from '../document/rebuild';
import { markChanged } from '../document/title';
import type { ConfigColumn, ConfigRule, ConfigTable } from '../document/types';
import { asOptions, choiceCell, valueCell } from './columns';
import { renderConfigTable } from './panel';
import { activeRow, ensureTable, OPERATORS, unreadIn } from './table';

export function configRulesModal() {
  const table = ensureTable();
  const rules = (table.rules ??= []);
  if (!table.items.length)
    return toast('Add columns to the Configuration Table first (Configure › Configuration Table)');
  const apply = () => {
    rebuild();
    toast(`Rules applied to ${activeRow(table)?.name || 'the active configuration'}`);
  };
  liveWindow(
    'Configuration Rules',
    'configrules',
    html`
        <p class="dim">Rules change a column automatically from another column's value, on top of whichever configuration is active (later rules win).</p>
        <table class="table">
          <thead><tr><th>On</th><th>When</th><th></th><th>Value</th><th>Set</th><th>To</th><th></th></tr></thead>
          <tbody>
            ${
              rules.length
                ? repeat(
                    rules,
                    rule => rule,
                    rule => line(table, rule),
                  )
                : html`<tr><td colspan="7" class="dim">No rules yet.</td></tr>`
            }
          </tbody>
        </table>`,
    [
      ['Apply', apply],
      ['+ Rule', () => change(() => rules.push(newRule(table)))],
    ],
  );
}

function change(edit: () => unknown): void {
  edit();
  markChanged();
  configRulesModal();
  renderConfigTable();
}

const FIRST_VALUE = { suppress: 'Suppressed', visible: 'Hidden', param: '', appearance: '' };

function newRule({ items: [first, second = first] }: ConfigTable): ConfigRule {
  return { ifKey: first.key, op: '>', val: '0', thenKey: second.key, thenVal: FIRST_VALUE[second.kind] };
}

function line(table: ConfigTable, rule: ConfigRule) {
  const columnOf = (key: string): ConfigColumn | undefined => table.items.find(one => one.key === key);
  const columns = table.items.map(({ key, label }): [string, string] => [key, label]);
  const set = (field: 'op' | 'val' | 'thenVal') => (text: string) =>
    change(() => Object.assign(rule, { [field]: text }));
  /** A value of another kind of column would mean something else there, or nothing. */
  const aim = (field: 'ifKey' | 'thenKey', value: 'val' | 'thenVal') => (key: string) =>
    change(() => {
      const { kind } = columnOf(key)!;
      if (kind !== columnOf(rule[field])?.kind) rule[value] = FIRST_VALUE[kind];
      rule[field] = key;
    });
  const problem = (key: string, text: string) =>
    text ? unreadIn(columnOf(key)?.ref ?? '', text) : undefined;
  const flip = () => change(() => (rule.off = rule.off ? undefined : true));
  const remove = () => change(() => table.rules!.splice(table.rules!.indexOf(rule), 1));
  return html`
    <tr>
      <td><label class="check"><input type="checkbox" aria-label="On" .checked=${live(!rule.off)} @change=${flip}></label></td>
      <td>${choiceCell('When', columns, rule.ifKey, aim('ifKey', 'val'))}</td>
      <td class="op">${choiceCell('Operator', asOptions(OPERATORS), rule.op, set('op'))}</td>
      <td>${valueCell(columnOf(rule.ifKey), rule.val, set('val'), problem(rule.ifKey, rule.val))}</td>
      <td>${choiceCell('Set', columns, rule.thenKey, aim('thenKey', 'thenVal'))}</td>
      <td>${valueCell(columnOf(rule.thenKey), rule.thenVal, set('thenVal'), problem(rule.thenKey, rule.thenVal))}</td>
      <td><button class="btn" @click=${remove}>Delete</button></td>
    </tr>`;
}
