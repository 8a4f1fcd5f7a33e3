// Type a few letters, press Enter, and the command runs.
import { html, nothing, render } from 'lit-html';
import { icon, micon } from '../../ui/icon';
import { CMDS } from '../commands/table';
import { A } from '../state';
import { cmdInfo, runCommand } from './run';

let box: HTMLElement | null = null;
let candidates: string[] = [];

export const searchOpen = (): boolean => !!box?.isConnected;

export function closeSearch(): void {
  box?.remove();
}

/** While sketching it finds sketch tools only, else everything but them. */
export function openSearch(): void {
  const sketching = A.mode === 'sketch';
  candidates = [...CMDS].filter(([, def]) => !!def.sketch === sketching).map(([id]) => id);
  if (!box) {
    box = document.createElement('div');
    box.id = 'search';
    box.className = 'search';
  }
  document.body.append(box);
  draw('');
  const field = box.querySelector('input')!;
  field.value = '';
  field.focus();
}

function hits(text: string): string[] {
  const query = text.toLowerCase();
  return candidates.filter(id => id.includes(query) || cmdInfo(id).name.toLowerCase().includes(query));
}

function run(id: string | undefined): void {
  if (!id) return;
  closeSearch();
  runCommand(id);
}

function keys(event: KeyboardEvent): void {
  if (event.key === 'Escape') closeSearch();
  else if (event.key === 'Enter') run(hits((event.target as HTMLInputElement).value)[0]);
  else return;
  event.stopPropagation();
}

/** The other half of the commands may hold what was meant. */
const noHit = () =>
  A.mode === 'sketch'
    ? 'No sketch tool has this name. Finish the sketch to find other commands.'
    : 'No command has this name. Sketch tools are found while a sketch is open.';

function draw(text: string): void {
  const row = (id: string, i: number) => {
    const { name, icon: picture, key } = cmdInfo(id);
    return html`
      <button class="item" aria-selected=${i ? nothing : 'true'} @click=${() => run(id)}>
        <i class="slot">${icon(picture)}</i>${name}${key ? html`<span class="key">${key}</span>` : nothing}
      </button>`;
  };
  const found = hits(text);
  render(
    html`
      <label class="well">
        ${micon('search')}
        <input placeholder="Search commands, e.g. extrude" spellcheck="false" autocomplete="off"
          @keydown=${keys} @input=${(event: Event) => draw((event.target as HTMLInputElement).value)}>
      </label>
      <div class="menu scroll">${found.length ? found.map(row) : html`<p class="head">${noHit()}</p>`}</div>`,
    box!,
  );
}
