// Type a few letters, press Enter, and the command runs.
import { html, nothing, render } from 'lit-html';
import { icon, micon } from '../../../ui/icon';
import { CMDS, DECLARED, hasCommand } from '../../commands/table';
import { A } from '../../state';
import { MANIFESTS, manifestNow } from '../../workspace/table';
import { DESIGN_PANELS } from '../toolbar/design-tabs';
import { toolbarOrder } from '../toolbar/order';
import { type Panel, panelCommands } from '../toolbar/panels';
import { ANY_MODE, cmdInfo, type CommandInfo, runCommand } from '../run';

let box: HTMLElement | null = null;
let candidates: CommandInfo[] = [];
/** Second names of a command. Undo and redo go to whichever editor is on show. */
const SECOND = new Set(['el_undo', 'el_redo', 'filaments']);

export const searchOpen = (): boolean => !!box?.isConnected;

export function closeSearch(): void {
  box?.remove();
}

/** While sketching it finds the sketch tools, else everything but them. */
export function openSearch(): void {
  const fits = (id: string) => !!CMDS.get(id)?.sketch === (A.mode === 'sketch') && !SECOND.has(id);
  const all = new Set([...toolbarOrder(), ...CMDS.keys(), ...DECLARED.keys()]);
  candidates = [...all].filter(id => hasCommand(id) && fits(id)).map(cmdInfo);
  if (!box) {
    box = document.createElement('div');
    box.id = 'search';
    box.className = 'search';
    document.addEventListener(
      'pointerdown',
      event => box!.contains(event.target as Node) || closeSearch(),
      true,
    );
  }
  document.body.append(box);
  draw('');
  const field = box.querySelector('input')!;
  field.value = '';
  field.focus();
}

function hits(text: string): CommandInfo[] {
  const query = text.toLowerCase();
  return candidates.filter(({ id, name }) => id.includes(query) || name.toLowerCase().includes(query));
}

const inPanels = (tabs: Record<string, Panel[]>, id: string): boolean =>
  Object.values(tabs).flat().flatMap(panelCommands).includes(id);

/** The workspace of a command, when that is not the one on show. */
function elsewhere(id: string): string | undefined {
  const here = manifestNow();
  if (inPanels(here?.tabs ?? DESIGN_PANELS, id)) return undefined;
  const home = MANIFESTS.get(DECLARED.get(id)?.workspace ?? '');
  // The tools of a form share their names with solid ones.
  if (home?.mode && id !== home.mode.feature) return home === here ? undefined : home.mode.name;
  if (home?.switcher) return home === here ? undefined : home.switcher.name;
  return here?.switcher && inPanels(DESIGN_PANELS, id) && !ANY_MODE.has(id) ? 'Design' : undefined;
}

function run(found: CommandInfo | undefined): void {
  if (!found) return;
  closeSearch();
  runCommand(found.id);
}

function keys(event: KeyboardEvent): void {
  const { key } = event;
  if (key === 'Escape') closeSearch();
  else if (key === 'Enter') run(hits((event.target as HTMLInputElement).value)[0]);
  else return;
  event.stopPropagation();
  // Else the key that chose the command is also typed into the field that the command opens.
  event.preventDefault();
}

/** The other half of the commands may hold what was meant. */
const noHit = () =>
  A.mode === 'sketch'
    ? 'No sketch tool has this name. Finish the sketch to find other commands.'
    : 'No command has this name. Sketch tools are found while a sketch is open.';

function draw(text: string): void {
  const row = (found: CommandInfo, i: number) => {
    const beside = elsewhere(found.id) ?? found.key;
    return html`
      <button class="item" aria-selected=${i ? nothing : 'true'} @click=${() => run(found)}>
        <i class="slot">${icon(found.icon)}</i>${found.name}${beside ? html`<span class="key">${beside}</span>` : nothing}
      </button>`;
  };
  const found = hits(text);
  render(
    html`
      <label class="well">
        ${micon('search')}
        <input placeholder="Search commands, e.g. extrude" spellcheck="false" autocomplete="off"
          @keydown=${keys} @input=${({ target }: Event) => draw((target as HTMLInputElement).value)}>
      </label>
      <div class="menu scroll">${found.length ? found.map(row) : html`<p class="head">${noHit()}</p>`}</div>`,
    box!,
  );
}
