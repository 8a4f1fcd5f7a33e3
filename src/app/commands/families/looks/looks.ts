// Appearance and Physical Material: a click in a list changes the chosen bodies at once.
import { holdsText } from '../../../../base/names';
import { html, type TemplateResult } from 'lit-html';
import { icon, micon } from '../../../../ui/icon';
import { toast } from '../../../../ui/messages';
import { APP_CATS, APPEARANCES, hex } from '../../../looks/appearances';
import '../../../looks/looks.css';
import { DENSITIES } from '../../../looks/materials';
import { applyAppearance, setLook } from '../../../looks/set-look';
import { bodiesOf } from '../../../selection/bodies';
import { pickAt } from '../../../selection/items';
import type { SelectionItem } from '../../../selection/types';
import { A } from '../../../state';
import { bodiesFor } from '../../kit/picks';
import { choice, iconRow, idle, pickMany } from '../../kit/rows';
import { addCommands, command } from '../../table';
import type { Command, FieldOf } from '../../types';

interface ListValues {
  targets: SelectionItem[];
  q: string;
  cat: string;
  applyTo: string;
  lib: string;
}
type ListCommand = Command<ListValues>;

const OWN = 'Kelderon Appearances';

interface Library {
  of: 'appearance' | 'material';
  names(): string[];
  list(names: string[], cmd: ListCommand): TemplateResult;
  noneUsed: string;
  /** Between the search and the list. */
  filters?: FieldOf<ListValues>[];
}

function listDialog({ of, names, list, noneUsed, filters = [] }: Library, name: string) {
  const listed =
    (wanted: (name: string, values: ListValues) => boolean, empty: string) => (cmd: ListCommand) => {
      const found = names().filter(one => wanted(one, cmd.values));
      return found.length ? list(found, cmd) : html`<p class="message info">${empty}</p>`;
    };
  const used = (one: string) => Object.values(A.looks).some(look => look[of] === one);
  const matches = (one: string, { q, cat }: ListValues) =>
    holdsText(one, q) && (cat === 'all' || APPEARANCES[one].cat === cat);
  return command<ListValues>({
    name,
    outlines: true,
    okLabel: null,
    cancelLabel: 'Close',
    presel: bodiesFor('targets'),
    defaults: () => ({ targets: [], q: '', cat: 'all', applyTo: 'bodies', lib: OWN }),
    fields: () => [
      pickMany('targets', 'Selection', 'bodies', 'bodies'),
      { key: 'gIn', type: 'group', label: 'In This Design' },
      { key: 'inDesign', type: 'html', html: listed(used, noneUsed) },
      { key: 'gLib', type: 'group', label: 'Library' },
      { key: 'q', type: 'text', label: 'Search' },
      ...filters,
      { key: 'list', type: 'html', html: listed(matches, 'No matches') },
    ],
  });
}

const onTargets = (cmd: ListCommand, change: (keys: string[]) => void) => () => {
  const keys = bodiesOf(cmd.values.targets);
  if (!keys.length) return toast('Select a body first');
  change(keys);
  cmd.redraw();
};

/** While a swatch is dragged, the body that it is let go on takes it. */
function offerDrop(start: DragEvent, name: string, cmd: ListCommand): void {
  const view = A.viewer.renderer.domElement;
  const dragging = new AbortController();
  start.dataTransfer?.setData('text/plain', name);
  const drop = (event: DragEvent) => {
    event.preventDefault();
    const hit = pickAt(event.clientX, event.clientY, { faces: true });
    if (hit) applyAppearance([hit.body], name);
    cmd.redraw();
  };
  view.addEventListener('dragover', event => event.preventDefault(), dragging);
  view.addEventListener('drop', drop, dragging);
  addEventListener('dragend', () => dragging.abort(), dragging);
}

function swatch(name: string, cmd: ListCommand) {
  const { color, rough } = APPEARANCES[name];
  const worn = bodiesOf(cmd.values.targets).some(key => A.looks[key]?.appearance === name);
  return html`
    <button class="swatch" title=${name} draggable="true" aria-pressed=${worn}
      @dragstart=${(event: DragEvent) => offerDrop(event, name, cmd)}
      @click=${onTargets(cmd, keys => applyAppearance(keys, name))}>
      <i style=${`--colour:${hex(color)};--gloss:${0.9 - 0.8 * rough}`}></i>${name}
    </button>`;
}

function categories(cmd: ListCommand) {
  const entry = (cat: string, label = cat) => {
    const choose = () => {
      cmd.values.cat = cat;
      cmd.redraw();
    };
    return html`<button class="item" aria-selected=${cmd.values.cat === cat} @click=${choose}>${micon('chevron', 10)}${label}</button>`;
  };
  return html`<div class="categories">${entry('all', 'All')}${APP_CATS.map(cat => entry(cat))}</div>`;
}

function materialRow(material: string, cmd: ListCommand) {
  const apply = onTargets(cmd, keys => {
    setLook(keys, { material });
    toast(`${material} applied`);
  });
  const set = bodiesOf(cmd.values.targets).some(key => A.looks[key]?.material === material);
  return html`
    <button class="item" title=${material} aria-selected=${set} @click=${apply}>
      ${icon('material', 14)}${material}<span class="key">${DENSITIES[material]} g/cm³</span>
    </button>`;
}

const APPEARANCE_LIBRARY: Library = {
  of: 'appearance',
  names: () => Object.keys(APPEARANCES),
  list: (names, cmd) => html`<div class="swatches">${names.map(name => swatch(name, cmd))}</div>`,
  noneUsed: 'Drag an appearance onto a body, or pick one below.',
  filters: [
    idle(
      iconRow(
        'applyTo',
        'Apply To',
        ['bodies', 'body', 'Bodies/Components'],
        ['faces', 'presspull', 'Faces'],
      ),
    ),
    idle(choice('lib', '', [OWN, OWN], ['My Appearances', 'My Appearances'], ['Favorites', 'Favorites'])),
    { key: 'cat', type: 'html', html: categories },
  ],
};

const MATERIAL_LIBRARY: Library = {
  of: 'material',
  names: () => Object.keys(DENSITIES),
  list: (names, cmd) => html`${names.map(name => materialRow(name, cmd))}`,
  noneUsed: 'Nothing assigned yet — pick a material below.',
};

const filaments = {
  name: 'Filament Library',
  icon: 'material',
  run: async () => (await import('../../../looks/filament-window')).filamentLibrary(),
};

const manage = {
  icon: 'managemat',
  run: async () => (await import('../../../looks/manage-materials')).manageMaterials(),
};

addCommands({
  appearance: listDialog(APPEARANCE_LIBRARY, 'Appearance'),
  material: listDialog(MATERIAL_LIBRARY, 'Physical Material'),
  managemat: { name: 'Manage Materials', ...manage },
  sim_managemat: { name: 'Manage Physical Materials', ...manage },
  bom: { name: 'Bill of Materials', run: async () => (await import('../../../reports/bom')).showBOM() },
  sim_filaments: filaments,
  filaments,
});
