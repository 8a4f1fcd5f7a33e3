// Small windows with a few settings: rows of a caption and a control, then OK and Cancel.
import { html, type TemplateResult } from 'lit-html';
import { micon } from './icon';
import { closeModal, modal } from './messages';
import { fieldsReady } from './number-field';

export const field = (label: string, control: unknown): TemplateResult =>
  html`<label class="field"><span>${label}</span>${control}</label>`;

export const textBox = (id: string, value: string | number, unit = ''): TemplateResult => html`
  <span class="well">
    <input id=${id} .value=${String(value)} spellcheck="false" autocomplete="off"><span class="unit">${unit}</span>
  </span>`;

export const tick = (id: string, on = false, fixed = false): TemplateResult => html`
  <span class="check"><input type="checkbox" id=${id} .checked=${on} ?disabled=${fixed}></span>`;

export const choice = (
  id: string,
  options: [value: string, caption: string][],
  chosen = options[0][0],
) => html`
  <span class="choice">
    <select id=${id}>
      ${options.map(([value, caption]) => html`<option value=${value} ?selected=${value === chosen}>${caption}</option>`)}
    </select>
    ${micon('down', 10)}
  </span>`;

export const typed = (id: string): string => (document.getElementById(id) as HTMLInputElement).value;
export const ticked = (id: string): boolean => (document.getElementById(id) as HTMLInputElement).checked;

/**
 * A window whose entries count when OK is pressed. `onOk` reads the controls; the window closes after
 * it, unless it answers false. A number that cannot be read keeps OK waiting.
 */
export function form(title: string, rows: unknown, onOk: () => unknown, okLabel = 'OK'): void {
  const ok = () => {
    if (fieldsReady(document.getElementById('modal')!) && onOk() !== false) closeModal();
  };
  modal(
    title,
    html`
      <div class="mbody settings">${rows}</div>
      <footer class="mfoot">
        <button class="btn primary" @click=${ok}>${okLabel}</button>
        <button class="btn" @click=${closeModal}>Cancel</button>
      </footer>`,
  );
  setTimeout(() => document.querySelector<HTMLInputElement>('#modal .settings .well input')?.select(), 20);
}
