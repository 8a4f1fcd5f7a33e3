// What is done to one feature of the timeline, whichever menu it was chosen from.
import type { FeatureRecord } from '../../engine/kernel/types';
import { ask, toast } from '../../ui/messages';
import { A } from '../state';
import { rebuild } from './rebuild';
import { removeFeature } from './timeline';
import { snapshot } from './undo';

export function deleteFeature(id: string): void {
  const f = A.features.find(one => one.id === id);
  if (!f) return;
  snapshot();
  if (A.tlSel === id) A.tlSel = null;
  if (f.type === 'component') deleteComponent(f);
  else {
    removeFeature(id);
    rebuild();
  }
}

/** What it held goes to the design: else whatever is made after it would join the component before it. */
function deleteComponent({ id, name = 'Component', parent = null, activate }: FeatureRecord): void {
  const held = A.result.bodies.flatMap(({ comp, key }) => (comp === id ? key : []));
  if (activate === false) removeFeature(id);
  else {
    const design = { id: A.nid('ac'), type: 'activate', name: 'Activate', comp: null };
    A.features = A.features.map(f => (f.id === id ? design : f));
  }
  for (const f of A.features) {
    if (f.type === 'activate' && f.comp === id) f.comp = null;
    if (f.type === 'component' && f.parent === id) f.parent = parent;
    // What is joined to it stays joined to its bodies.
    if (f.comp1 === id) f.comp1 = null;
  }
  rebuild();
  toast(`${name} is deleted.${whereNow(held)}`);
}

function whereNow(keys: string[]): string {
  const { bodies, comps } = A.result;
  const held = bodies.filter(({ key }) => keys.includes(key));
  if (!held.length) return '';
  const homes = new Set(
    held.map(({ comp }) => comps.list.find(({ id }) => id === comp)?.name ?? 'the design itself'),
  );
  const what = held.length === 1 ? 'Its body belongs' : `Its ${held.length} bodies belong`;
  return ` ${what} to ${[...homes].join(' and ')} now`;
}

export async function renameFeature(f: FeatureRecord | undefined): Promise<void> {
  const name = f && (await ask('Name', f.name || f.type));
  // Undo may have put other records in place while the question stood.
  const now = name && A.features.find(one => one.id === f.id);
  if (!now) return;
  snapshot();
  now.name = name;
  rebuild();
}
