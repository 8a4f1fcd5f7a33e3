// Selections kept in the design under a name. Faces and edges are kept by their place, since the
// kernel's numbers for them hold for one session only.
import { near3 } from '../../base/vec';
import type { MenuItem } from '../../ui/menu';
import { ask, toast } from '../../ui/messages';
import { renderDialog } from '../commands/dialog/dialog';
import { displayedBody } from '../display/displayed-body';
import { refreshOverlay } from '../display/overlay';
import { changeTree } from '../document/title';
import type { SelectionSet } from '../document/types';
import { A } from '../state';
import { faceItemAtPoint } from './items';
import type { SelectionItem } from './types';

function toStored(item: SelectionItem): SelectionItem {
  const copy = structuredClone(item);
  if (copy.kind === 'edge') copy.id = null;
  if (copy.kind === 'face' || copy.kind === 'point') copy.faceId = null;
  return copy;
}

/** With the numbers of the shapes on show; as it is stored when they do not show it. */
function fromStored(item: SelectionItem): SelectionItem {
  if (item.kind === 'face') return faceItemAtPoint(item.point) ?? { ...item };
  if (item.kind !== 'edge') return structuredClone(item);
  const edge = displayedBody(item.body)?.edges.find(one => one.mid && near3(one.mid, item.mid, 1e-3));
  return { ...item, id: edge?.id ?? null };
}

export async function createSelectionSet() {
  if (!A.selection.length) return toast('Select faces, edges or bodies first', 'err');
  const items = A.selection.map(toStored);
  const name = await ask('Selection set name', `Selection Set${A.selSets.length + 1}`);
  if (!name) return;
  A.expand.add('selsets');
  changeTree(() => A.selSets.push({ name, items }));
  toast(`Saved ${items.length} item${items.length === 1 ? '' : 's'} as "${name}"`);
}

/** Selects what of the set the design still has. */
export function applySelectionSet({ items }: SelectionSet) {
  const there = (key: string | null) => !key || A.result.bodies.some(body => body.key === key);
  const kept = items.filter(item => !('body' in item) || there(item.body));
  if (!kept.length) return toast('Those items are no longer in the design', 'err');
  A.selection = kept.map(fromStored);
  refreshOverlay();
  if (A.cmd) renderDialog();
  const gone = items.length - kept.length;
  if (gone) toast(`${gone} item(s) in this set no longer exist`);
}

async function renameSet(set: SelectionSet): Promise<void> {
  const name = await ask('Selection set name', set.name);
  if (name) changeTree(() => (set.name = name));
}

export const setMenu = (set: SelectionSet): MenuItem[] => [
  { label: 'Select', run: () => applySelectionSet(set) },
  {
    label: 'Update with current selection',
    run() {
      if (!A.selection.length) toast('Select something first', 'err');
      else changeTree(() => (set.items = A.selection.map(toStored)));
    },
  },
  { label: 'Rename', run: () => renameSet(set) },
  { label: 'Delete', run: () => changeTree(() => (A.selSets = A.selSets.filter(one => one !== set))) },
];
