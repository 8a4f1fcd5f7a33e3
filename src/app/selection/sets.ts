// Selections kept in the design under a name. Faces and edges are kept by their place and their
// fingerprint, since the kernel's numbers for them hold for one session and one shape only.
import { freeName } from '../../base/names';
import { counted } from '../../base/words';
import { findKept, fingerprintOf } from '../../engine/kernel';
import { hashOf } from '../../engine/kernel/occt';
import type { MenuItem } from '../../ui/menu';
import { ask, toast } from '../../ui/messages';
import { renderDialog } from '../commands/dialog/dialog';
import { changeTree } from '../document/title';
import type { KeptItem, SelectionSet } from '../document/types';
import { select } from './select';
import { A } from '../state';
import { faceItemAt, faceItemAtPoint } from './items';
import { shapeOf } from './kept';
import type { SelectionItem } from './types';

function toStored(item: SelectionItem): KeptItem {
  const copy: KeptItem = structuredClone(item);
  if (copy.kind === 'edge') copy.id = null;
  if (copy.kind === 'face' || copy.kind === 'point') copy.faceId = null;
  if (copy.kind !== 'face' && copy.kind !== 'edge') return copy;
  const shape = shapeOf(copy.body);
  const found = shape && findKept(shape, copy.kind, copy.kind === 'face' ? copy.point : copy.mid);
  if (found) copy.ref = fingerprintOf(shape, copy.kind, found.part, found.point);
  return copy;
}

/** With the numbers of the shapes on show; null for what the design no longer has. */
function fromStored(item: KeptItem): SelectionItem | null {
  if (!('body' in item) || !item.body) return structuredClone(item);
  const { body } = item;
  if (!A.result.bodies.some(({ key }) => key === body)) return null;
  if (item.kind !== 'face' && item.kind !== 'edge') return structuredClone(item);
  const shape = shapeOf(body);
  const found = shape && findKept(shape, item.kind, item.kind === 'face' ? item.point : item.mid, item.ref);
  if (item.kind === 'edge')
    return found ? { kind: 'edge', body, id: hashOf(found.part), mid: found.point } : null;
  if (found) return faceItemAt(body, hashOf(found.part), found.part, found.point);
  return item.ref && shape
    ? null
    : faceItemAtPoint(
        item.point,
        A.viewer.bodies.filter(({ key }) => key === body),
      );
}

export async function createSelectionSet() {
  if (!A.selection.length) return toast('Select faces, edges or bodies first', 'err');
  const items = A.selection.map(toStored);
  const name = await ask('Selection set name', freeName('Selection Set', A.selSets));
  if (!name) return;
  A.expand.add('selsets');
  changeTree(() => A.selSets.push({ name, items }));
  toast(`Saved ${counted(items.length, 'item')} as "${name}"`);
}

/** Selects what of the set the design still has. */
export function applySelectionSet({ items }: SelectionSet) {
  const kept = items.flatMap(item => fromStored(item) ?? []);
  if (!kept.length) return toast('Those items are no longer in the design', 'err');
  select(kept);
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
