// What the windows of this workspace share.
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { micon } from '../../../ui/icon';
import { closeModal, modal } from '../../../ui/messages';

export const button = (caption: string, run: () => unknown, kind = '') =>
  html`<button class=${`btn ${kind}`} @click=${run}>${caption}</button>`;

export const verdict = (good: boolean, text: string) => html`<b class=${good ? 'good' : 'bad'}>${text}</b>`;

export const chooser = (
  label: string,
  options: [string, string][],
  chosen: string,
  set: (value: string) => unknown,
) => html`
  <span class="choice"><select aria-label=${label} @change=${(event: Event) => set((event.target as HTMLSelectElement).value)}>
    ${options.map(([value, caption]) => html`<option value=${value} .selected=${live(value === chosen)}>${caption}</option>`)}
  </select>${micon('down', 10)}</span>`;

export function camWindow(
  title: string,
  body: unknown,
  buttons: unknown = button('Close', closeModal, 'primary'),
  kind = '',
): void {
  modal(
    title,
    html`<div class=${`mbody scroll cam-window ${kind}`}>${body}</div><footer class="mfoot">${buttons}</footer>`,
  );
}
