// Type a few letters, press Enter, and the command runs.
import { html, nothing, render } from 'lit-html';
import { icon, micon } from '../../../ui/icon';
import type { MenuEntry, MenuItem } from '../../../ui/menu';
import { CMDS, DECLARED, hasCommand } from '../../commands/table';
import { A } from '../../state';
import { MANIFESTS, manifestNow } from '../../workspace/table';
import { DESIGN_PANELS } from '../toolbar/design-tabs';
import { toolbarOrder } from '../toolbar/order';
import { type Panel, panelCommands } from '../toolbar/panels';
import { ANY_MODE, cmdInfo, runCommand } from '../run';

interface Candidate {
  /** None for an entry of a menu. */
  id?: string;
  name: string;
  icon?: string;
  /** At the right end of its row: its workspace, or its key. */
  beside?: string;
  run(): void;
}

/** Menus whose entries are found too: who looks for Save does not ask whether it is a command. */
export const searchedMenus: (() => MenuItem[])[] = [];

let box: HTMLElement | null = null;
let candidates: Candidate[] = [];
/** Undo and redo are found once, and go to whichever editor is on show. */
const OWN_STEPS = new Set(['el_undo', 'el_redo']);
/** The entry that Enter runs. */
let marked = 0;

export const searchOpen = (): boolean => !!box?.isConnected;

export function closeSearch(): void {
  box?.remove();
}

/**
 * While sketching it finds what runs in a sketch, else everything but the sketch tools. While a sketch waits for its
 * plane they are found too, and say so: what has their name in another workspace is not meant.
 */
export function openSearch(): void {
  const sketching = A.mode === 'sketch';
  const isSought = (sketch: boolean) => sketch === sketching || (sketch && A.mode === 'pickPlane');
  const runsHere = (id: string) => ANY_MODE.has(id) || !!CMDS.get(id)?.anyMode;
  const fits = (id: string) => isSought(!!CMDS.get(id)?.sketch) || (sketching && runsHere(id));
  const all = new Set([...toolbarOrder(), ...CMDS.keys(), ...DECLARED.keys()]);
  const commands = [...all].filter(id => hasCommand(id) && fits(id) && !OWN_STEPS.has(id)).map(ofCommand);
  const names = new Set(commands.map(({ name }) => name));
  candidates = [...commands, ...menuEntries().filter(({ name }) => !names.has(name))];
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
  marked = 0;
  draw('');
  const field = box.querySelector('input')!;
  field.value = '';
  field.focus();
}

function ofCommand(id: string): Candidate {
  const { name, icon, key } = cmdInfo(id);
  return { id, name, icon, beside: elsewhere(id) ?? key, run: () => runCommand(id) };
}

function menuEntries(): Candidate[] {
  const flat = (items: MenuItem[], under?: string): MenuEntry[] =>
    items.flatMap(item => {
      if (Array.isArray(item)) return flat(item[1], item[0]);
      return typeof item === 'object' ? [{ ...item, key: item.key ?? under }] : [];
    });
  const found = new Map<string, Candidate>();
  for (const { label, icon, key: beside, run, na } of searchedMenus.flatMap(menu => flat(menu()))) {
    const name = label?.replace(/…$/, '');
    if (name && run && !na) found.set(name, { name, icon, beside, run });
  }
  return [...found.values()];
}

function hits(text: string): Candidate[] {
  const query = text.toLowerCase();
  const found = candidates.filter(
    ({ id, name }) => id?.includes(query) || name.toLowerCase().includes(query),
  );
  const fits = ({ name }: Candidate) =>
    Number(name.toLowerCase().startsWith(query)) + Number(name.toLowerCase() === query);
  return found.toSorted((a, b) => fits(b) - fits(a));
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

function run(found: Candidate | undefined): void {
  if (!found) return;
  closeSearch();
  found.run();
}

function keys(event: KeyboardEvent): void {
  const { key } = event;
  const text = (event.target as HTMLInputElement).value;
  if (key === 'Escape') closeSearch();
  else if (key === 'Enter') run(hits(text)[marked]);
  else if (key === 'ArrowDown' || key === 'ArrowUp') mark(text, key === 'ArrowDown' ? 1 : -1);
  else return;
  event.stopPropagation();
  // Else the key that chose the command is also typed into the field that the command opens.
  event.preventDefault();
}

function mark(text: string, step: number): void {
  marked = Math.max(0, Math.min(hits(text).length - 1, marked + step));
  draw(text);
  box!.querySelector('.item[aria-selected]')?.scrollIntoView({ block: 'nearest' });
}

function typed(event: Event): void {
  marked = 0;
  draw((event.target as HTMLInputElement).value);
}

/** The other half of the commands may hold what was meant. */
const noHit = () =>
  A.mode === 'sketch'
    ? 'No sketch tool has this name. Finish the sketch to find other commands.'
    : 'No command has this name. Sketch tools are found while a sketch is open.';

function draw(text: string): void {
  const row = (candidate: Candidate, i: number) => {
    const { name, icon: picture, beside } = candidate;
    return html`
      <button class="item" aria-selected=${i === marked ? 'true' : nothing} @click=${() => run(candidate)}>
        <i class="slot">${picture ? icon(picture) : nothing}</i>${name}${beside ? html`<span class="key">${beside}</span>` : nothing}
      </button>`;
  };
  const found = hits(text);
  render(
    html`
      <label class="well">
        ${micon('search')}
        <input placeholder="Search commands, e.g. extrude" spellcheck="false" autocomplete="off"
          @keydown=${keys} @input=${typed}>
      </label>
      <div class="menu scroll">${found.length ? found.map(row) : html`<p class="head">${noHit()}</p>`}</div>`,
    box!,
  );
}
