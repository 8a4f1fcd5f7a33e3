// The window in which the design's sheet metal rules are made, changed and chosen.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { showNumber } from '../../base/units';
import { DEFAULT_RULE, isSoundSize, type RuleSize, SM_RULES } from '../../engine/sheetmetal/rules';
import { field } from '../../ui/form';
import { ask, closeModal, modal, toast } from '../../ui/messages';
import { evalNum } from '../commands/dialog/numbers';
import { rebuild } from '../document/rebuild';
import { markChanged } from '../document/title';
import { A } from '../state';
import './rules-window.css';
import { activeRuleName, smRules } from './state';

/** The shapes of reliefs and corners stay in a rule, but form no geometry, and so have no row. */
const ROWS: [key: RuleSize, label: string, unit: string][] = [
  ['thickness', 'Thickness', 'mm'],
  ['radius', 'Bend Radius', 'mm'],
  ['k', 'K Factor', ''],
  ['reliefWidth', 'Relief Width', 'mm'],
  ['reliefDepth', 'Relief Depth', 'mm'],
  ['gap', 'Gap (hems / rips)', 'mm'],
];

export function showSheetMetalRules(selected = activeRuleName()): void {
  const rules = smRules();
  const change = (edit: () => void, next = selected) => {
    edit();
    markChanged();
    showSheetMetalRules(next);
  };
  const store = (name: string, changes: object = {}) =>
    change(() => (A.smRules = { ...A.smRules, [name]: { ...rules[selected], ...changes } }), name);

  const type = (key: RuleSize) => (event: Event) => {
    const value = evalNum((event.target as HTMLInputElement).value);
    if (isSoundSize(key, value)) store(selected, { [key]: value });
    else showSheetMetalRules(selected);
  };
  const add = async () => {
    const name = (await ask('Rule name', 'Custom (mm)'))?.trim();
    if (name && !Object.hasOwn(rules, name)) store(name);
  };
  const remove = () => {
    if (Object.hasOwn(SM_RULES, selected)) return toast('The built-in rules cannot be deleted');
    const { [selected]: _, ...others } = A.smRules;
    change(() => (A.smRules = others), DEFAULT_RULE);
  };
  const done = () => {
    closeModal();
    rebuild();
  };

  const nameRow = (name: string) => html`
    <button class="item" role="option" aria-selected=${name === selected} @click=${() => showSheetMetalRules(name)}>
      ${name === activeRuleName() ? '● ' : ''}${name}
    </button>`;
  const sizeRow = ([key, label, unit]: (typeof ROWS)[number]) =>
    field(
      label,
      html`<span class="well">
        <input name=${key} .value=${live(showNumber(rules[selected][key], 6))} @change=${type(key)}
          spellcheck="false" autocomplete="off"><span class="unit">${unit}</span>
      </span>`,
    );
  modal(
    'SHEET METAL RULES',
    html`
      <div class="mbody sheet-rules">
        <div>
          <div class="scroll" role="listbox" aria-label="Rules">${Object.keys(rules).map(nameRow)}</div>
          <button class="btn" @click=${add}>New Rule</button>
          <button class="btn" @click=${remove}>Delete</button>
        </div>
        <div><h3>${selected}</h3>${ROWS.map(sizeRow)}</div>
      </div>
      <footer class="mfoot">
        <button class="btn primary" @click=${() => change(() => (A.smActive = selected))}>Set as active rule</button>
        <button class="btn" @click=${done}>OK</button>
      </footer>`,
  );
}
