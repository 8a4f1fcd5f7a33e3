// Where the user works with layers: the tree in the browser, and the layer manager.
import { freeName } from '../../base/names';
import { html } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { live } from 'lit-html/directives/live.js';
import { folder, type Row, some } from '../../app/browser/row';
import { A } from '../../app/state';
import { wait } from '../../base/wait';
import { counted } from '../../base/words';
import { blockNames, cleanName, sameName } from '../../engine/draft/document';
import type { DraftLayer } from '../../engine/draft/types';
import { choice } from '../../ui/form';
import type { MenuItem } from '../../ui/menu';
import { ask, closeModal, modal, toast } from '../../ui/messages';
import { colorOptions, colorValue, OTHER, type Option } from './colors';
import type { DraftUI } from './command-line';
import {
  addLayer,
  DRAFT_COLORS,
  deleteLayer,
  editLayer,
  isOn,
  layerCounts,
  layerLike,
  nextColor,
  setCurrent,
  setLayer,
} from './layers';
import { inkOf } from './paper';

const [ROOT, LAYERS, BLOCKS] = ['draft', 'draft:layers', 'draft:blocks'];
export const OPEN_ROWS = [ROOT, LAYERS, BLOCKS];

async function recolor(ui: DraftUI, name: string, chosen: string): Promise<void> {
  const color = await colorValue(chosen);
  if (color != null) editLayer(ui, name, { color });
}

function renameTo(ui: DraftUI, old: string, typed: string | null): void {
  const name = cleanName(typed ?? '');
  if (name && name !== old) editLayer(ui, old, { name });
}

async function askRename(ui: DraftUI, name: string): Promise<void> {
  if (name === '0') toast('Layer 0 cannot be renamed');
  else renameTo(ui, name, await ask('Rename layer', name));
}

// ---------- the tree

function layerMenu(ui: DraftUI, { name, on, lock, color, lt }: DraftLayer): MenuItem[] {
  const edit = (patch: Partial<DraftLayer>) => () => editLayer(ui, name, patch);
  const colors = [...DRAFT_COLORS].map(([index, label]) => ({
    label,
    check: index === color,
    run: edit({ color: index }),
  }));
  const lineTypes = Object.keys(ui.D.ltypes).slice(0, 40);
  return [
    { label: 'Make current', check: ui.D.cur === name, run: () => setCurrent(ui, name) },
    { label: on ? 'Hide' : 'Show', icon: on ? 'eyeoff' : 'eye', run: edit({ on: !on }) },
    { label: lock ? 'Unlock' : 'Lock (cannot be changed)', run: edit({ lock: !lock }) },
    '-',
    ['Colour', [...colors, '-', { label: 'Other…', run: () => recolor(ui, name, OTHER) }]],
    ['Line type', lineTypes.map(label => ({ label, check: sameName(label, lt), run: edit({ lt: label }) }))],
    '-',
    { label: 'Select everything on it', run: () => ui.select(ui.D.ents.filter(isOn(name))) },
    { label: 'Rename…', na: name === '0', run: () => askRename(ui, name) },
    { label: 'Delete', icon: 'delete', na: name === '0', run: () => deleteLayer(ui, name) },
    '-',
    { label: 'All layers…', run: () => draftLayers(ui) },
  ];
}

function layerRows(ui: DraftUI): Row[] {
  const { D } = ui;
  const counts = layerCounts(D);
  const rows = D.layers.slice(0, 400).map((layer): Row => {
    const { name, on, lock } = layer;
    return {
      label: name,
      icon: 'df_layers',
      swatch: inkOf(layer.color),
      note: `${counts.get(name) ?? 0}${lock ? ' · locked' : ''}`,
      tip: name === D.cur ? 'Current layer — new objects go here' : 'Click to make this the current layer',
      selected: name === D.cur,
      dimmed: !on,
      eye: { hidden: !on, flip: () => editLayer(ui, name, { on: !on }) },
      click: () => setLayer(ui, name),
      edit: () => askRename(ui, name),
      menu: () => layerMenu(ui, layer),
    };
  });
  const add = async () => {
    const made = addLayer(
      ui,
      (await ask('Name of the new layer', freeName('Layer', D.layers, D.layers.length))) ?? '',
      nextColor(D),
    );
    if (made) setCurrent(ui, made.name);
  };
  return [...rows, { label: 'New layer', icon: 'plus', action: true, click: add }];
}

const blockRow = (ui: DraftUI, name: string): Row => ({
  label: name,
  icon: 'df_block',
  tip: 'Click to insert this block',
  async click() {
    ui.defaults.block = name;
    void ui.run('INSERT');
    await wait(0);
    if (ui.wait?.kind === 'string') ui.submit('');
  },
});

export function draftRows(ui: DraftUI): Row[] {
  const { D } = ui;
  const blocks = blockNames(D);
  const rows = () => [
    folder(LAYERS, `Layers (${D.layers.length})`, () => layerRows(ui), { edit: () => draftLayers(ui) }),
    ...some(
      blocks,
      folder(BLOCKS, `Blocks (${blocks.length})`, () => blocks.slice(0, 200).map(name => blockRow(ui, name))),
    ),
  ];
  const note = `${counted(D.ents.length, 'object')} · ${D.units}`;
  return [{ key: ROOT, label: A.draftName || 'Drawing', note, icon: 'drawing', root: true, rows }];
}

// ---------- the manager

function managerRow(ui: DraftUI, layer: DraftLayer, count: number) {
  const { name, on, lock, color, lt } = layer;
  const then = (act: (control: HTMLInputElement) => unknown) => async (event: Event) => {
    await act(event.target as HTMLInputElement);
    draftLayers(ui);
  };
  const tick = (field: 'on' | 'lock', value: boolean) => html`
    <label class="check"><input type="checkbox" .checked=${live(value)}
      @change=${then(({ checked }) => editLayer(ui, name, { [field]: checked }))}></label>`;
  const lineTypes = Object.keys(ui.D.ltypes).map((key): Option => [key, key]);
  return html`
    <tr>
      <td><label class="check"><input type="radio" name="current" title="Current layer" .checked=${live(name === ui.D.cur)}
        @change=${then(() => setCurrent(ui, name))}></label></td>
      <td><label class="well"><input .value=${live(name)} ?disabled=${name === '0'} spellcheck="false"
        @change=${then(({ value }) => renameTo(ui, name, value))}></label></td>
      <td>${tick('on', on)}</td>
      <td>${tick('lock', lock)}</td>
      <td @change=${then(({ value }) => recolor(ui, name, value))}>
        <div class="draft-colour">
          <i class="ink" style=${`background:${inkOf(layer.color)}`}></i>${keyed(layer, choice('', colorOptions(color), String(color)))}
        </div>
      </td>
      <td @change=${then(({ value }) => editLayer(ui, name, { lt: value }))}>
        ${keyed(layer, choice('', lineTypes, lineTypes.find(([key]) => sameName(key, lt))?.[0] ?? 'Continuous'))}
      </td>
      <td class="num">${count}</td>
      <td><button class="btn" ?disabled=${name === '0'} @click=${then(() => deleteLayer(ui, name))}>Delete</button></td>
    </tr>`;
}

export function draftLayers(ui: DraftUI): void {
  const { D } = ui;
  const counts = layerCounts(D);
  const add = () => {
    let number = D.layers.length;
    while (layerLike(D, `Layer${number}`)) number++;
    addLayer(ui, `Layer${number}`, nextColor(D));
    draftLayers(ui);
  };
  const heads = ['Current', 'Name', 'Shown', 'Locked', 'Colour', 'Line type', 'Objects', ''];
  modal(
    'LAYERS',
    html`
      <div class="mbody scroll draft-table"><table class="table">
        <thead><tr>${heads.map(head => html`<th>${head}</th>`)}</tr></thead>
        <tbody>${D.layers.map(layer => managerRow(ui, layer, counts.get(layer.name) ?? 0))}</tbody>
      </table></div>
      <footer class="mfoot">
        <button class="btn" @click=${add}>New layer</button><span class="grow"></span>
        <button class="btn primary" @click=${closeModal}>Close</button>
      </footer>`,
  );
}
