// What the windows of the electrical design are made of.
import { html, nothing } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import './panels.css';

interface EntryOptions {
  /** Every key. */
  typed?(text: string): void;
  /** When the box is left. */
  changed?(text: string): void;
  placeholder?: string;
  wrong?: boolean;
  /** The id of a list of suggestions. */
  list?: string;
}

const textOf = (event: Event) => (event.target as HTMLInputElement).value;

/** Unlike `textBox`, it shows `value` after every drawing, whatever was typed. */
export const entry = (
  id: string,
  value: unknown,
  { typed, changed, placeholder, wrong, list }: EntryOptions = {},
) =>
  html`<span class="well"><input id=${id} .value=${live(String(value ?? ''))} spellcheck="false" autocomplete="off"
    placeholder=${placeholder ?? nothing} list=${list ?? nothing} aria-invalid=${wrong || nothing}
    @input=${(event: Event) => typed?.(textOf(event))} @change=${(event: Event) => changed?.(textOf(event))}></span>`;

export const tickBox = (id: string, on: boolean, set: (on: boolean) => void) =>
  html`<span class="check"><input type="checkbox" id=${id} .checked=${live(on)}
    @change=${(event: Event) => set((event.target as HTMLInputElement).checked)}></span>`;

export const bold = (words: unknown) => html`<b>${words}</b>`;
export const dim = (words: unknown) => html`<span class="dim">${words}</span>`;
export const red = (words: unknown) => html`<b class="wrong">${words}</b>`;
