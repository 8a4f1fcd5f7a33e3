// What the logic's dialogs are made of.
import { html } from 'lit-html';
import { type ControlProject, tagList } from '../../../engine/controls';
import { closeModal, modal, toast } from '../../../ui/messages';
import './logic.css';

/** Says why, and keeps the window. */
export function refuse(problem: string): false {
  toast(problem, 'err');
  return false;
}

export const codeBox = (id: string, text: string, rows: number) =>
  html`<textarea id=${id} rows=${rows} wrap="off" spellcheck="false" .value=${text}></textarea>`;

/** Offers the names of `tagSuggestions`, which stands once in its window. */
export const tagBox = (id: string, tag: string) =>
  html`<span class="well"><input id=${id} list="tag-names" .value=${tag} spellcheck="false" autocomplete="off"></span>`;

export function tagSuggestions(project: ControlProject) {
  const names = tagList(project).flatMap(({ name, kind }) =>
    kind === 'timer' || kind === 'counter' ? [`${name}.ACC`, `${name}.DN`] : [name],
  );
  return html`<datalist id="tag-names">${names.map(name => html`<option value=${name}></option>`)}</datalist>`;
}

/** `warning` tells of what runs, but not as it reads. */
export const verdict = (mistake: string | undefined, more = '', warning?: string) =>
  mistake || warning
    ? html`<p class=${mistake ? 'mistake' : 'caution'} role="status">${mistake ?? warning}</p>`
    : html`<p role="status"><span class="sound">✓ No mistakes.</span>${more}</p>`;

/** A window whose text is checked as it is typed; `ok` closes it when it agrees. */
export function textDialog(title: string, body: unknown, recheck: () => void, ok: () => void): void {
  const keys = (event: KeyboardEvent) => {
    if (event.key === 'Escape') closeModal();
    else if (event.key === 'Enter' && event.ctrlKey) ok();
    else return;
    event.stopPropagation();
  };
  modal(
    title,
    html`
      <div class="mbody logic" @input=${recheck} @keydown=${keys}>${body}</div>
      <footer class="mfoot">
        <button class="btn primary" @click=${ok}>OK</button>
        <button class="btn" @click=${closeModal}>Cancel</button>
      </footer>`,
    'form',
  );
}
