// What can be done to layers, each as one undo step, and the colours that have names.
import { counted } from '../../base/words';
import { cleanName, layerNamed, newLayer, sameName } from '../../engine/draft/document';
import type { Draft, DraftColor, DraftLayer, Shape } from '../../engine/draft/types';
import type { DraftUI } from './command-line';

// biome-ignore format: a table
export const DRAFT_COLORS = new Map<DraftColor, string>([
  [1, 'Red'], [2, 'Yellow'], [3, 'Green'], [4, 'Cyan'], [5, 'Blue'], [6, 'Magenta'], [7, 'White'],
  [8, 'Dark gray'], [9, 'Light gray'], [30, 'Orange'], [94, 'Dark green'], [150, 'Sky blue'], [200, 'Violet'],
]);

/** New layers take the first six colours in turn. */
export const nextColor = (D: Draft): number => ((D.layers.length - 1) % 6) + 1;
export const layerLike = (D: Draft, name: string) => D.layers.find(layer => sameName(layer.name, name));
export const isOn = (name: string) => (e: Shape) => (e.layer || '0') === name;

export function layerCounts(D: Draft): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { layer } of D.ents) counts.set(layer || '0', (counts.get(layer || '0') ?? 0) + 1);
  return counts;
}

export function setCurrent(ui: DraftUI, name: string): void {
  if (!layerNamed(ui.D, name)) return;
  ui.set({ cur: name });
  ui.after();
}

/** Moves what is selected there; with nothing selected the layer becomes the current one. */
export function setLayer(ui: DraftUI, name: string): void {
  const ents = ui.cmd || !layerNamed(ui.D, name) ? [] : ui.selected().filter(ui.editable);
  if (ents.length) {
    ui.rep(ents, e => ({ ...e, layer: name }));
    ui.echo(`${counted(ents.length, 'object')} moved to layer ${name}`);
    ui.after();
  } else setCurrent(ui, name);
}

/** The new layer, or the one that has the name already; null for an empty name. */
export function addLayer(ui: DraftUI, typed: string, color: DraftColor = 7): DraftLayer | null {
  // Names from a file may hold signs that new ones cannot.
  const known = layerLike(ui.D, typed.trim());
  if (known) return known;
  const name = cleanName(typed);
  if (name && !layerLike(ui.D, name)) {
    ui.set({ layers: [...ui.D.layers, newLayer(name, color)] });
    ui.after();
  }
  return layerLike(ui.D, name) ?? null;
}

function rename(ui: DraftUI, old: string, name: string): void {
  const { D } = ui;
  const moved = (e: Shape) => (e.layer === old ? { ...e, layer: name } : e);
  const blocks = Object.entries(D.blocks).map(([key, block]) => [
    key,
    { ...block, ents: block.ents.map(moved) },
  ]);
  ui.rep(D.ents.filter(isOn(old)), moved);
  ui.set({ blocks: Object.fromEntries(blocks), cur: D.cur === old ? name : D.cur });
}

export function editLayer(ui: DraftUI, old: string, patch: Partial<DraftLayer>): void {
  const { name = old } = patch;
  if (!layerNamed(ui.D, old)) return;
  if (name !== old && (old === '0' || layerLike(ui.D, name))) {
    ui.hooks.toast(old === '0' ? 'Layer 0 cannot be renamed' : 'There is already a layer with that name');
    return;
  }
  if (name !== old) {
    ui.cancel(); // a waiting command holds entities that are about to be replaced
    rename(ui, old, name);
  }
  ui.set({ layers: ui.D.layers.map(layer => (layer.name === old ? { ...layer, ...patch } : layer)) });
  ui.after();
}

export function deleteLayer(ui: DraftUI, name: string): void {
  const { D } = ui;
  if (name === '0') ui.hooks.toast('Layer 0 cannot be deleted');
  else if ([D, ...Object.values(D.blocks)].some(({ ents }) => ents.some(isOn(name))))
    ui.hooks.toast('That layer still has objects on it — move or erase them first');
  else if (layerNamed(D, name)) {
    ui.set({ layers: D.layers.filter(layer => layer.name !== name), cur: D.cur === name ? '0' : D.cur });
    ui.after();
  }
}
