// Open, save and choose a folder: drawn here over everything else, because no dialog of the system could
// hand the host a path. The host lists the folders and decides what a choice means.
import { html, nothing, render } from 'lit-html';
import type { ChoiceAnswer, FileDialog, FileFilter, Folder, HostBridge } from '../../contract/bridge';
import './filedialog.css';
import { clamp } from '../base/numbers';
import { icon, micon } from './icon';
import { failuresOnShow } from './messages';

interface Row {
  name: string;
  path: string;
  folder: boolean;
  mtime?: number;
  size?: number;
}
interface State {
  asked: FileDialog;
  host: HostBridge;
  box: HTMLDialogElement;
  folder: Folder | null;
  rows: Row[];
  selected: number;
  name: string;
  filter: number;
  /** What is wrong with the choice. */
  reason: string;
  /** The file that would be replaced. */
  taken: string | null;
  newFolder: boolean;
  /** What the file will lack was said a moment ago, and would now lie behind the dialog. */
  told: string[];
}

const TITLES = { open: 'Open', save: 'Save As', folder: 'Choose a Folder' };
const BUTTONS = { open: 'Open', save: 'Save', folder: 'Choose' };
const day = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });
let shown: State | null = null;

/** Called when a file dialog opens, with its title. */
export const fileDialogOpened: ((title: string) => void)[] = [];

/** The title of the file dialog that waits for the user, if one does. */
export const openFileDialog = (): string | null => shown && TITLES[shown.asked.kind];

export const cancelFileDialog = (): void => void (shown && choose(shown, null));

/** Lets the host show its file dialogs in this window. */
export function bindFileDialogs(host: HostBridge): void {
  host.onFileDialog(asked => {
    if (shown) void choose(shown, null);
    const box = document.createElement('dialog');
    box.className = 'modal files';
    box.setAttribute('aria-label', TITLES[asked.kind]);
    document.body.append(box);
    const state: State = {
      asked,
      host,
      box,
      folder: null,
      rows: [],
      selected: -1,
      name: asked.name,
      filter: 0,
      reason: '',
      taken: null,
      newFolder: false,
      told: asked.kind === 'save' ? failuresOnShow() : [],
    };
    shown = state;
    for (const heard of fileDialogOpened) heard(TITLES[asked.kind]);
    box.addEventListener('cancel', event => {
      event.preventDefault();
      void choose(state, null);
    });
    // The program behind the dialog has keys of its own.
    box.addEventListener('keydown', event => {
      event.stopPropagation();
      onKey(event, state);
    });
    draw(state);
    box.showModal();
    void go(state, asked.folder).then(() => {
      const field = box.querySelector<HTMLInputElement>('.name input')!;
      field.focus();
      // With its ending, which the host adds again: many people type one.
      field.select();
    });
  });
}

async function go(state: State, path: string): Promise<void> {
  try {
    state.folder = await state.host.browse(path);
    state.reason = '';
  } catch (error) {
    state.reason = `This folder cannot be opened: ${(error as Error).message}`;
  }
  state.taken = null;
  list(state);
}

/** The folders, and the files of the chosen type. */
function list(state: State): void {
  const { folder, asked } = state;
  const extensions = extensionsOf(state);
  const fits = (name: string) =>
    !extensions.length ||
    extensions.some(e => e === '*' || name.toLowerCase().endsWith(`.${e.toLowerCase()}`));
  state.rows = [
    ...(folder?.dirs ?? []).map(dir => ({ ...dir, folder: true })),
    ...(asked.kind === 'folder' ? [] : (folder?.files ?? []).filter(file => fits(file.name))).map(file => ({
      ...file,
      folder: false,
    })),
  ];
  state.selected = -1;
  draw(state);
}

const extensionsOf = ({ asked, filter }: State): string[] => asked.filters[filter]?.extensions ?? [];

function select(state: State, index: number): void {
  if (!state.rows.length) return;
  state.selected = clamp(index, 0, state.rows.length - 1);
  const row = state.rows[state.selected];
  if (!row.folder) state.name = row.name;
  state.reason = '';
  state.taken = null;
  draw(state);
  state.box.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
}

/** What Enter, a double click and the filled button do. */
function accept(state: State): void {
  const row = state.rows[state.selected];
  const typed = state.name.trim();
  if (state.taken) void choose(state, typed, true);
  else if (row?.folder && state.asked.kind !== 'folder') void go(state, row.path);
  else if (state.asked.kind === 'folder') void choose(state, row?.path ?? typed);
  else if (typed) void choose(state, typed);
}

async function choose(state: State, name: string | null, replace = false): Promise<void> {
  const { asked, host, folder } = state;
  const place = folder?.path ?? asked.folder;
  const extensions = extensionsOf(state);
  const answer: ChoiceAnswer = await host.chooseFile({
    id: asked.id,
    folder: place,
    name,
    extensions,
    replace,
  });
  if (answer.is === 'done') return close(state);
  if (answer.is === 'folder') {
    state.name = asked.kind === 'save' ? asked.name : '';
    return go(state, answer.path);
  }
  state.taken = answer.is === 'taken' ? answer.name : null;
  state.reason = answer.is === 'wrong' ? answer.reason : '';
  draw(state);
}

function close(state: State): void {
  state.box.close();
  state.box.remove();
  if (shown === state) shown = null;
}

function onKey(event: KeyboardEvent, state: State): void {
  const target = event.target as HTMLElement;
  const up = event.altKey && event.key === 'ArrowUp';
  if (up && state.folder?.parent) void go(state, state.folder.parent);
  else if (target.closest('select, .newfolder')) return;
  else if (event.key === 'ArrowDown') select(state, state.selected + 1);
  else if (event.key === 'ArrowUp') select(state, state.selected - 1);
  else if (event.key === 'Enter' && !target.closest('button')) accept(state);
  else return;
  event.preventDefault();
}

function setFilter(state: State, index: number): void {
  const old = extensionsOf(state);
  state.filter = index;
  const [next] = extensionsOf(state);
  const at = state.name.lastIndexOf('.');
  const had = old.includes(state.name.slice(at + 1).toLowerCase());
  if (state.asked.kind === 'save' && had && next) state.name = `${state.name.slice(0, at)}.${next}`;
  list(state);
}

async function makeFolder(state: State, name: string): Promise<void> {
  state.newFolder = false;
  if (!name.trim() || !state.folder) return draw(state);
  try {
    const path = await state.host.joinPath([state.folder.path, name.trim()]);
    await go(state, await state.host.makeDir(path));
  } catch (error) {
    state.reason = `The folder could not be made: ${(error as Error).message}`;
    draw(state);
  }
}

// ---------- what it looks like

function draw(state: State): void {
  const { asked, folder, name, newFolder } = state;
  const typed = (event: Event) => {
    Object.assign(state, {
      name: (event.target as HTMLInputElement).value,
      selected: -1,
      reason: '',
      taken: null,
    });
    draw(state);
  };
  const startFolder = () => {
    state.newFolder = true;
    draw(state);
    state.box.querySelector<HTMLInputElement>('.newfolder input')!.select();
  };
  render(
    html`
      <header class="mhead">
        <span class="grow">${TITLES[asked.kind]}</span>
        <button class="ibtn" title="Close" @click=${() => choose(state, null)}>${micon('close', 12)}</button>
      </header>
      <div class="way">
        <button class="ibtn" title="Up one folder (Alt+Up)" ?disabled=${!folder?.parent} @click=${() => go(state, folder!.parent!)}>${micon('up', 14)}</button>
        <span class="grow path" title=${folder?.path ?? ''}>${folder?.path ?? asked.folder}</span>
        ${newFolder ? newFolderField(state) : html`<button class="btn" @click=${startFolder}>${icon('folder', 16)}New Folder</button>`}
      </div>
      <div class="two">
        <nav class="scroll">${folder?.places.map(
          place =>
            html`<button class="item" aria-selected=${place.path === folder.path} title=${place.path} @click=${() => go(state, place.path)}>${place.name}</button>`,
        )}</nav>
        <div class="scroll">${table(state)}</div>
      </div>
      <div class="choices">
        <label class="field name"><span>${asked.kind === 'folder' ? 'Folder' : 'File name'}</span>
          <span class="well"><input .value=${name} spellcheck="false" autocomplete="off" @input=${typed}></span></label>
        ${asked.filters.length ? typeField(state) : nothing}
        ${state.told.map(words => html`<p class="message warn" role="alert">${words}</p>`)}
      </div>
      <footer class="mfoot">
        ${note(state)}
        <button class="btn primary" ?disabled=${asked.kind !== 'folder' && !name.trim() && state.selected < 0} @click=${() => accept(state)}>${state.taken ? 'Replace' : BUTTONS[asked.kind]}</button>
        <button class="btn" @click=${() => choose(state, null)}>Cancel</button>
      </footer>`,
    state.box,
  );
}

function table(state: State) {
  if (!state.rows.length)
    return html`<p class="faint empty">${state.folder ? 'Nothing of this type is here' : ''}</p>${elsewhere(state)}`;
  return html`
    <table class="table">
      <thead><tr><th>Name</th><th>Changed</th><th class="num">Size</th></tr></thead>
      <tbody>${state.rows.map(
        (row, index) => html`
          <tr aria-selected=${index === state.selected} @click=${() => select(state, index)} @dblclick=${() => accept(state)}>
            <td><span>${row.folder ? icon('folder', 16) : picture(row.name)}${row.name}</span></td>
            <td class="dim">${row.mtime ? day.format(row.mtime) : ''}</td>
            <td class="num dim">${row.size === undefined ? '' : sizeText(row.size)}</td>
          </tr>`,
      )}</tbody>
    </table>${elsewhere(state)}`;
}

/** Who looks for a STEP file among the designs would take it for lost. */
function elsewhere(state: State) {
  if (state.asked.kind !== 'open' || !extensionsOf(state).includes('kelderon')) return nothing;
  const other = state.folder?.files.find(({ name }) => /\.(step|stp|stl|obj|3mf|dxf|dwg|svg)$/i.test(name));
  return other
    ? html`<p class="faint empty">Files of other programs, such as ${other.name}, come in with INSERT in a design, or when they are dropped on the window.</p>`
    : nothing;
}

const picture = (name: string) => (/\.kelderon$/i.test(name) ? icon('design', 16) : micon('file', 16));

const sizeText = (bytes: number) =>
  bytes < 1e6 ? `${Math.ceil(bytes / 1e3)} KB` : `${(bytes / 1e6).toFixed(1)} MB`;

function typeField(state: State) {
  const label = ({ name, extensions }: FileFilter) => `${name} (${extensions.map(e => `*.${e}`).join(', ')})`;
  return html`
    <label class="field"><span>File type</span>
      <span class="type">${micon('down', 10)}<select class="choice" @change=${(event: Event) => setFilter(state, (event.target as HTMLSelectElement).selectedIndex)}>
        ${state.asked.filters.map((filter, i) => html`<option ?selected=${i === state.filter}>${label(filter)}</option>`)}
      </select></span></label>`;
}

function note({ taken, reason }: State) {
  if (taken)
    return html`<p class="message warn grow" role="alert">“${taken}” is already there. Replace it?</p>`;
  return reason ? html`<p class="message grow" role="alert">${reason}</p>` : nothing;
}

function newFolderField(state: State) {
  const onKey = (event: KeyboardEvent) => {
    const name = (event.target as HTMLInputElement).value;
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault(); // Escape leaves the field, not the dialog
    void makeFolder(state, event.key === 'Enter' ? name : '');
  };
  return html`<span class="well newfolder"><input value="New folder" aria-label="Name of the new folder" @keydown=${onKey}></span>`;
}
