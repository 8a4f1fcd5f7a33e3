// One template for each kind of row. A control takes its first value from the record and is then left
// to the user, so that what is being typed is never written over.
import { captioned } from '../../../ui/select';
import { html, nothing, type TemplateResult } from 'lit-html';
import { micon } from '../../../ui/icon';
import { slidTo } from '../../../ui/form';
import { markField, readTyped } from '../../../ui/number-field';
import { EFFECTS } from '../apply';
import {
  defaultsOf,
  type PreferenceRecord,
  type PrefRow,
  type PrefValue,
  type RowExtras,
  stepped,
  typedValue,
} from '../rows';
import { CUSTOM } from './custom';

/**
 * What the row templates need of the window: record gives a control its first value, and set takes
 * one edited key at a time. The templates keep no copy of a value themselves, so a change reaches
 * the page only through set or reset.
 */
export interface Editor {
  record: PreferenceRecord;
  set(key: string, value: PrefValue): void;
  /** Gives these keys their defaults, and their controls too. */
  reset(keys: string[]): void;
}
/**
 * The slider's member of the PrefRow union, so that slider can take the tuple apart with the right
 * type at each place.
 */
type Slider = Extract<PrefRow, ['slider', ...unknown[]]>;

/** True for a row that stores something which nothing acts on. */
export function isIdle(row: PrefRow): boolean {
  // A custom row stores nothing itself, so it counts as idle when at least one row inside it is
  // idle. Without inner rows it is not.
  if (row[0] === 'custom') return !!row[2]?.some(isIdle);
  const keys = defaultsOf(row);
  // A row without keys, such as a heading, is never idle, and a row with several keys is idle only
  // when none of them is in EFFECTS.
  return keys.length > 0 && !keys.some(([key]) => key in EFFECTS);
}

/**
 * Also used for a select, of which only value is read.
 */
const input = (event: Event) => event.target as HTMLInputElement;
/**
 * Starts from the element that holds the listener, not from the icon inside it that may have been
 * clicked. The browser clears currentTarget once the event has been handled, so call this before
 * any await.
 */
const fieldBeside = (event: Event) => (event.currentTarget as Element).parentElement!.querySelector('input')!;

/**
 * Setting value from code fires no input event, so the record has to be told by hand. The field's
 * name is its key, because box writes it there.
 */
function write(editor: Editor, field: HTMLInputElement, text: string): void {
  field.value = text;
  editor.set(field.name, typedValue(text));
}

/**
 * The plain way to take text: each keystroke goes to the record through typedValue, with no check
 * for problems.
 */
const textInto = (editor: Editor, key: string) => (event: Event) =>
  editor.set(key, typedValue(input(event).value));

/**
 * The value is bound as an attribute, which the browser ignores once the user has typed in the
 * field. That lets the window redraw on each keystroke without disturbing the text, but it also
 * means that a value changed in the record shows only after the field has been made anew.
 */
const box = (
  editor: Editor,
  key: string,
  label: string,
  disabled?: boolean,
  take = textInto(editor, key),
) => html`
  <input name=${key} aria-label=${label} value=${String(editor.record[key] ?? '')} ?disabled=${disabled}
    spellcheck="false" autocomplete="off" @input=${take}>`;

/** What cannot be read stays red, and OK and Apply wait for it. */
function number(editor: Editor, key: string, label: string, disabled?: boolean) {
  // Unreadable text is marked and goes no further, so the record keeps the last number that could
  // be read.
  const take = ({ target }: Event) => {
    const field = target as HTMLInputElement;
    const { value, problem } = readTyped(field.value, { commas: 'decimal' });
    markField(field, problem);
    if (!problem) editor.set(key, value);
  };
  // Steps from the text in the field, not from the record, because the two differ while the text
  // cannot be read. The result is written to both, and then the mark is set again with no problem
  // to report.
  const spin = (way: 1 | -1) => (event: Event) => {
    const field = fieldBeside(event);
    write(editor, field, String(stepped(field.value, way)));
    markField(field);
  };
  return html`
    <span class="well num unit">${box(editor, key, label, disabled, take)}
      <button class="ibtn" title="Less" tabindex="-1" ?disabled=${disabled} @click=${spin(-1)}>${micon('down', 10)}</button>
      <button class="ibtn" title="More" tabindex="-1" ?disabled=${disabled} @click=${spin(1)}>${micon('up', 10)}</button>
    </span>`;
}

function text(editor: Editor, key: string, label: string, { wide, browse, after }: RowExtras = {}) {
  async function pick(event: Event) {
    // Found before the folder dialog is awaited, since the event no longer knows its button
    // afterwards.
    const field = fieldBeside(event);
    const folder = await kelderonHost!.pickDir();
    // When no folder comes back, the field and the record stay as they are.
    if (folder) write(editor, field, folder);
  }
  return some(html`
    <span class=${wide || browse ? 'well grow' : 'well'}>${box(editor, key, label)}</span>
    ${browse && globalThis.kelderonHost ? html`<button class="btn" title="Browse" @click=${pick}>···</button>` : nothing}
    ${remark(after)}`);
}

/**
 * Options are compared as text, so a stored number still finds its option. A new choice is stored
 * as the option's text, whatever type the value had before.
 */
const list = (
  editor: Editor,
  key: string,
  label: string,
  options: string[],
  style = '',
  disabled = false,
) => html`
  <span class="choice ${style}">
    <select name=${key} aria-label=${label} ?disabled=${disabled} @change=${(event: Event) => editor.set(key, input(event).value)}>
      ${captioned(options, String, option => html`<option value=${option} ?selected=${option === String(editor.record[key])}>${option}</option>`)}
    </select>
    ${micon('down', 10)}
  </span>`;

/**
 * Only a stored true gives a tick. Any other value, even the text "true", leaves the box empty.
 */
const tick = (editor: Editor, key: string, label: string, disabled?: boolean) => html`
  <input type="checkbox" name=${key} aria-label=${label} ?checked=${editor.record[key] === true} ?disabled=${disabled}
    @change=${(event: Event) => editor.set(key, input(event).checked)}>`;

/**
 * Buttons with the same name form one group. A change event comes only from the button that is
 * switched on, so its option can be stored without looking at the event.
 */
const radio = (editor: Editor, key: string, option: string) => html`
  <label class="check">
    <input type="radio" name=${key} ?checked=${editor.record[key] === option} @change=${() => editor.set(key, option)}>${option}
  </label>`;

function slider(editor: Editor, [, key, label, min, max, initial, { ends, shown, inline }]: Slider) {
  // A key that the record lacks falls back to the initial value in the row itself.
  const value = Number(editor.record[key] ?? initial);
  // The --at property is the position in percent of the range: with min 0, max 200 and value 50 it
  // is 25. The number beside or below the slider follows the thumb because each set draws the
  // window again with the new value.
  const control = html`
    <div class="ends">
      <span>${ends?.[0]}</span>
      <input type="range" class="slider" name=${key} aria-label=${label || 'Highlight'} min=${min} max=${max} value=${value}
        style="--at: ${((value - min) / (max - min)) * 100}" @input=${(event: Event) => editor.set(key, slidTo(event))}>
      <span>${shown === 'beside' ? value : ends?.[1]}</span>
      ${shown === 'below' || shown === 'percent' ? html`<output>${value}${shown === 'percent' ? ' %' : ''}</output>` : nothing}
    </div>`;
  // Without a label there is nothing for the left column, so the row takes the one-piece layout,
  // just as an inline one does.
  return inline || !label ? html`<div class="one">${label}${control}</div>` : field(label, control);
}

/**
 * The two-column frame of a row. Inside take, spin, pick and write the name field means a local
 * input element instead.
 */
const field = (label: unknown, control: unknown) =>
  html`<div class="field"><span>${label}</span>${control}</div>`;
/**
 * Takes single controls or a whole array, because lit-html renders nested arrays in order.
 */
const some = (...controls: unknown[]) => html`<div class="some">${controls}</div>`;
/**
 * A remark given as a function is called on each draw, so its text can change while the window is
 * open.
 */
const remark = (after: RowExtras['after']) =>
  after ? html`<span class="faint remark">${typeof after === 'string' ? after : after()}</span>` : nothing;

/** Copies nothing yet. */
const COPY = html`<button class="ibtn" title="Copy">${micon('copy', 14)}</button>`;

/**
 * Handles the rows that store a preference. Null tells renderRow that the row is not one of them
 * and belongs to reading. The place of the extras differs between kinds, so check the tuple in
 * PrefRow before adding a case.
 */
function setting(editor: Editor, row: PrefRow): TemplateResult | null {
  switch (row[0]) {
    case 'sel':
      return field(
        row[2],
        list(editor, row[1], row[2], row[3], row[5]?.wide ? 'wide' : '', row[5]?.disabled),
      );
    case 'chk':
      return field(
        row[4]?.bold ? html`<b>${row[2]}</b>` : row[2],
        html`<label class="check">${tick(editor, row[1], row[2], row[4]?.disabled)}</label>`,
      );
    // The caption sits inside the label, so a click on it ticks the box too.
    case 'lchk':
      return html`<label class="check one">${tick(editor, row[1], row[2], row[4]?.disabled)}${row[2]}</label>${remark(row[4]?.after)}`;
    case 'num':
      return field(
        row[2],
        some(
          number(editor, row[1], row[2], row[4]?.disabled),
          remark(row[4]?.after),
          row[4]?.copy ? COPY : nothing,
        ),
      );
    case 'txt':
      return field(row[2], text(editor, row[1], row[2], row[4]));
    case 'ltxt':
      return html`<label class="one">${row[2]}<span class="well">${box(editor, row[1], row[2])}</span></label>`;
    case 'radio':
      return field(row[2], some(row[3].map(option => radio(editor, row[1], option))));
    case 'slider':
      return slider(editor, row);
    // Each list has a key of its own, made from the row's key and its position: two lists under
    // "x" store "x.0" and "x.1". A colon stands before every list but the first.
    case 'sels':
      return field(
        row[2],
        some(row[3].map((options, i) => [i ? ':' : '', list(editor, `${row[1]}.${i}`, row[2], options)])),
      );
    // The number is stored under the row's key and its unit under the same key with ".u" added.
    case 'numu':
      return field(
        row[2],
        some(
          number(editor, row[1], row[2]),
          list(editor, `${row[1]}.u`, 'Unit', row[4], 'unit'),
          html`<button class="link">Finest</button>`,
        ),
      );
    // One number for each entry of row[3], stored under the key with its index added. This is the
    // form in which seedScene reads "rn.bg.0" to "rn.bg.2".
    case 'num3':
      return field(row[2], some(row[3].map((_, i) => number(editor, `${row[1]}.${i}`, row[2]))));
    default:
      return null;
  }
}

/**
 * Handles the rows that only show something, and custom rows. A kind that neither switch knows
 * draws nothing.
 */
function reading(editor: Editor, row: PrefRow): unknown {
  switch (row[0]) {
    case 'sec':
      return html`<h4 class=${row[2]?.left ? 'group' : 'group mid'}>${row[1]}</h4>`;
    case 'hsec':
      return html`<h4>${row[1]}</h4>`;
    case 'note':
      return html`<div class="note">${row[1].map(line => html`<p>${line}</p>`)}</div>`;
    case 'p':
      return html`<p class="dim">${row[1]}</p>`;
    case 'center':
      return html`<p class="center">${row[1]}</p>`;
    case 'ro':
      return field(row[1], html`<span class="faint">${row[2]}</span>`);
    case 'gap':
      return html`<div class="space"></div>`;
    // The inner rows go through renderRow first, so a custom layout receives finished controls and
    // only places them. This makes the rendering recursive.
    case 'custom':
      return CUSTOM[row[1]](
        (row[2] ?? []).map(inner => renderRow(editor, inner)),
        editor.reset,
      );
    default:
      return nothing;
  }
}

/**
 * A custom row gets no frame here. Its inner rows have each been framed, and dimmed where idle, on
 * their own pass through this function.
 */
export function renderRow(editor: Editor, row: PrefRow): unknown {
  const control = setting(editor, row);
  return control
    ? html`<div class=${isIdle(row) ? 'setting idle' : 'setting'}>${control}</div>`
    : reading(editor, row);
}
