// The kit for windows with fields: a form, whose entries count with its OK, and a live window.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { micon } from './icon';
import type { NumberKind } from '../base/typed-number';
import { ask, closeModal, modal } from './messages';
import { type FieldName, fieldsReady, readTyped, shownNumber } from './number-field';
import { captioned } from './select';

export const field = (label: string, control: unknown): TemplateResult =>
  html`<label class="field"><span>${label}</span>${control}</label>`;

export const textBox = (id: string, value: string | number): TemplateResult => html`
  <span class="well">
    <input id=${id} .value=${String(value)} spellcheck="false" autocomplete="off">
  </span>`;

export const tick = (id: string, on = false, fixed = false): TemplateResult => html`
  <span class="check"><input type="checkbox" id=${id} .checked=${on} ?disabled=${fixed}></span>`;

/** `choose`, in a live window, takes each choice. */
export const choice = (
  name: FieldName,
  options: (readonly string[])[],
  chosen = options[0]?.[0],
  choose?: (value: string) => void,
) => {
  const { id, label } = typeof name === 'string' ? { id: name } : { id: undefined, ...name };
  const change = (event: Event) => choose?.((event.target as HTMLSelectElement).value);
  return html`
    <span class="choice">
      <select id=${id ?? nothing} aria-label=${label ?? nothing} @change=${change}>
        ${captioned(options, String, ([value, caption]) => {
          const on = value === chosen;
          return html`<option value=${value} .selected=${choose ? live(on) : on}>${caption}</option>`;
        })}
      </select>
      ${micon('down', 10)}
    </span>`;
};

export const typed = (id: string): string => (document.getElementById(id) as HTMLInputElement).value;
/** Where a slider stands. */
export const slidTo = (event: Event): number => (event.target as HTMLInputElement).valueAsNumber;
export const ticked = (id: string): boolean => (document.getElementById(id) as HTMLInputElement).checked;

/** The filled one is the first that is `main`, else the first of all. */
export type Button = [caption: string, press: () => unknown, main?: boolean];

function buttonRow(buttons: Button[]) {
  const filled = buttons.find(([, , main]) => main) ?? buttons[0];
  return html`
    <footer class="mfoot">
      ${buttons.map(one => html`<button class=${one === filled ? 'btn primary' : 'btn'} @click=${one[1]}>${one[0]}</button>`)}
    </footer>`;
}

const ready = () => fieldsReady(document.getElementById('modal')!);

/**
 * A window whose entries count when OK is pressed. `onOk` reads the controls; the window closes after
 * it, unless it answers false. What cannot be read keeps OK waiting. `style` names the look of its body.
 */
export function form(
  title: string,
  rows: unknown,
  onOk: () => unknown,
  okLabel = 'OK',
  { style = 'settings', others = [['Cancel', closeModal]] as Button[] } = {},
): void {
  const ok = () => {
    if (ready() && onOk() !== false) closeModal();
  };
  const again = document.querySelector('#modal > .modal')?.ariaLabel === title;
  const buttons = buttonRow([[okLabel, ok], ...others]);
  modal(title, html`<div class=${`mbody ${style}`}>${rows}</div>${buttons}`, 'form');
  if (!again)
    setTimeout(() => document.querySelector<HTMLInputElement>('#modal .mbody .well input')?.select(), 20);
}

/** What cannot be read is not left behind unseen. */
export const CLOSE: Button = ['Close', () => ready() && closeModal()];

/** A window in which each change is stored as it is made: its fields are given a `store`. */
export function liveWindow(title: string, style: string, body: unknown, buttons: Button[] = [CLOSE]): void {
  modal(title, html`<div class=${`mbody scroll ${style}`}>${body}</div>${buttonRow(buttons)}`);
}

/** One number from the user; null when the question is left in any way but OK or Enter. */
export async function askNumber(
  label: string,
  value: number | undefined,
  kind: NumberKind,
): Promise<number | null> {
  const shown = shownNumber(value, kind);
  const text = await ask(label, shown, text => readTyped(text, kind).problem);
  if (text === null) return null;
  return text === shown && value !== undefined ? value : readTyped(text, kind).value;
}
