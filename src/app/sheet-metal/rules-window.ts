// The window in which the design's sheet metal rules are made, changed and chosen.
import { html } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import type { NumberKind } from '../../base/typed-number';
import { roundTo } from '../../base/numbers';
import { listInWords } from '../../base/words';
import { ownSizesOf } from '../../engine/sheetmetal/own-sizes';
import { DEFAULT_RULE, type RuleSize, SM_RULES } from '../../engine/sheetmetal/rules';
import { CLOSE, choice, field, liveWindow } from '../../ui/form';
import { idleGroup } from '../../ui/idle';
import { ask, toast } from '../../ui/messages';
import { numberField } from '../../ui/number-field';
import { rebuild } from '../document/rebuild';
import { tellingName } from '../document/names';
import { markChanged } from '../document/title';
import { A } from '../state';
import './rules-window.css';
import { activeRuleName, ruleName, smRules } from './state';

/**
 * Shared by the sizes that may be zero: `least` lets 0 itself through, where the `above` of the
 * thickness does not.
 */
const SIZE = { unit: 'mm', fixed: true, least: 0 };

/**
 * The key does double duty: it picks the value out of the rule and names the input. `remnant` is
 * added by hand because it is drawn as a size but is no RuleSize to the type checker's knowledge
 * here.
 */
type SizeRow = [key: RuleSize | 'remnant', label: string, kind: NumberKind];
/**
 * The order here is the order of the fields in the window, and the labels serve again as captions
 * in `sizesApart`.
 */
const ROWS: SizeRow[] = [
  ['thickness', 'Thickness', { unit: 'mm', fixed: true, above: 0 }],
  ['radius', 'Bend Radius', SIZE],
  // The neutral fibre lies within the sheet.
  ['k', 'K Factor', { least: 0, most: 1 }],
  ['reliefWidth', 'Relief Width', SIZE],
  ['reliefDepth', 'Relief Depth', SIZE],
  ['gap', 'Gap (hems / rips)', SIZE],
];
/**
 * Kept out of ROWS so that it can stand beside the relief shape in the idle group instead of among
 * the main sizes.
 */
const REMNANT: SizeRow = ['remnant', 'Relief Remnant', SIZE];
const CORNERS = ['Round', 'Square', 'Tear', 'None'];

/** What a changed rule does not reach. */
function sizesApart(rule: string): string {
  // The `!` holds as long as ROWS has a row for each size that `ownSizesOf` can return; a size
  // without one would throw here and keep the window from opening.
  const caption = (key: RuleSize) => ROWS.find(row => row[0] === key)![1];
  // Features are matched by the name their rule resolves to, not by the stored one. A feature
  // without a rule, or with one that is gone, therefore counts under the active rule.
  const parts = A.features
    .filter(f => ruleName({ rule: f.rule }) === rule)
    .flatMap(f => {
      // Rounded for reading only: a radius of 1.23456 is told as 1.2346, while the feature keeps
      // its full value.
      const sizes = ownSizesOf(f).map(([key, size]) => `${caption(key)} ${roundTo(size, 4)}`);
      // An empty list lets `flatMap` drop the feature, so those that follow the rule entirely are
      // not named.
      return sizes.length ? [`${tellingName(f)} (${sizes.join(', ')})`] : [];
    });
  return parts.length ? `With sizes of their own, which stay: ${listInWords(parts)}` : '';
}

/**
 * `selected` is the rule being looked at, which need not be the active one. The window holds no
 * state of its own: a choice or an edit calls this function again, and it draws from the design's
 * current rules.
 */
export function showSheetMetalRules(selected = activeRuleName()): void {
  const rules = smRules();
  // The edit has to come first, since the rebuild and the redrawn window both read what it wrote.
  // `rules` was taken before the edit and is stale afterwards, which is why the window is opened
  // anew.
  const change = (edit: () => void, next = selected) => {
    edit();
    markChanged();
    rebuild();
    showSheetMetalRules(next);
  };
  // Stores a whole rule: a copy of the selected one with the changes laid over it. Changing a
  // built-in rule thus puts a full copy under the same name into the design, and a new name
  // without changes gives a duplicate of the selected rule.
  const store = (name: string, changes: object = {}) =>
    change(() => (A.smRules = { ...A.smRules, [name]: { ...rules[selected], ...changes } }), name);

  // A cancelled or blank name ends without a word. The check runs against the merged table, so the
  // names of built-in rules are taken too.
  const add = async () => {
    const name = (await ask('Rule name', 'Custom (mm)'))?.trim();
    if (name && Object.hasOwn(rules, name)) toast(`There is a rule "${name}" already`);
    else if (name) store(name);
  };
  const remove = () => {
    // Tested against the built-in table and not against the design's own, because a built-in rule
    // that was changed is found in both.
    if (Object.hasOwn(SM_RULES, selected)) return toast('The built-in rules cannot be deleted');
    // Leaves the old table untouched and collects the rest into a new one. If the deleted rule was
    // active, its name stays in `smActive`, but `ruleName` passes over names it cannot find and
    // ends at the default.
    const { [selected]: _, ...others } = A.smRules;
    change(() => (A.smRules = others), DEFAULT_RULE);
  };
  // A click only looks at the rule; making it the active one takes the button at the foot of the
  // window.
  const nameRow = (name: string) => html`
    <button class="item" role="option" aria-selected=${name === selected} @click=${() => showSheetMetalRules(name)}>
      ${name === activeRuleName() ? '● ' : ''}${name}
    </button>`;
  const sizeRow = ([key, label, kind]: SizeRow) =>
    field(
      label,
      numberField({ name: key }, rules[selected][key], kind, value => store(selected, { [key]: value })),
    );
  // The shown text is also the stored value, so rewording a shape here would leave the rules of
  // existing designs without a matching option.
  const shapeRow = (key: 'reliefShape' | 'twoBend' | 'threeBend', label: string, shapes: string[]) => {
    const options = shapes.map((shape): [string, string] => [shape, shape]);
    return field(
      label,
      choice({ label }, options, rules[selected][key], shape => store(selected, { [key]: shape })),
    );
  };
  const idle = idleGroup([
    shapeRow('reliefShape', 'Relief Shape', ['Rectangular', 'Obround', 'Tear']),
    sizeRow(REMNANT),
    shapeRow('twoBend', 'Two Bend Relief', CORNERS),
    shapeRow('threeBend', 'Three Bend Corner', CORNERS),
  ]);
  // The fields are keyed by the selected and the active rule, so lit-html builds them anew when
  // either changes and no input carries over what was typed for another rule. An edit within the
  // same rule keeps the elements.
  liveWindow(
    'SHEET METAL RULES',
    'sheet-rules',
    html`
      <div>
        <div class="scroll" role="listbox" aria-label="Rules">${Object.keys(rules).map(nameRow)}</div>
        <button class="btn" @click=${add}>New Rule</button>
        <button class="btn" @click=${remove}>Delete</button>
      </div>
      <div>${keyed(selected + activeRuleName(), [html`<h3>${selected}</h3>`, ROWS.map(sizeRow), idle])}</div>
      <p class="dim scroll own-sizes">${sizesApart(selected)}</p>`,
    [
      ['Set as active rule', () => change(() => (A.smActive = selected))],
      ['OK', CLOSE[1]],
    ],
  );
}
