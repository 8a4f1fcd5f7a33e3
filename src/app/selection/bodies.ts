// What can be done at once with the bodies that are selected, or whose faces are.
import { toast, toastWhile } from '../../ui/messages';
import { addCommands } from '../commands/table';
import { rebuild } from '../document/rebuild';
import { insertFeature } from '../document/timeline';
import { doneAside, snapshot } from '../document/undo';
import { updateSelInfo } from '../shell/info';
import { A } from '../state';
import type { SelectionItem } from './types';

export const bodiesOf = (items: SelectionItem[]): string[] => [
  ...new Set(items.flatMap(item => ('body' in item && item.body ? [item.body] : []))),
];

export const selectedBodies = (): string[] => bodiesOf(A.selection);

function unselect(): void {
  A.selection = [];
  rebuild();
  updateSelInfo();
}

/** Each is told the bodies, as a part of that step. */
export const beforeRemoving: ((keys: string[]) => void)[] = [];

/** Takes the bodies out from here on in the timeline; what made them stays. */
export function deleteSelection() {
  // What is clicked while a dialog is open is an answer to it, not a body to delete.
  const { cmd } = A;
  if (cmd) return toastWhile(() => A.cmd === cmd, `Finish or cancel ${cmd.def.name} first, then delete`);
  const items = A.selection.filter(({ kind }) => kind === 'body' || kind === 'face');
  const keys = bodiesOf(items);
  if (!keys.length) return toast('Select a body to delete (click it in the Browser)');
  const comps = new Map(
    items.flatMap(item => (item.kind === 'body' ? [[item.body, item.comp] as const] : [])),
  );
  snapshot();
  for (const tell of beforeRemoving) tell(keys);
  for (const body of keys)
    insertFeature({
      ...{ id: A.nid('rm'), type: 'remove', name: 'Remove' },
      ...{ body, comp: comps.get(body), unjoins: true },
    });
  unselect();
}

/** Hides what is shown and shows what is hidden. */
export function toggleVisSelected() {
  const keys = selectedBodies();
  if (!keys.length) return toast('Select a body or face first');
  for (const key of keys) if (!A.hidden.bodies.delete(key)) A.hidden.bodies.add(key);
  doneAside();
  unselect();
}

addCommands({
  delete: { name: 'Delete', icon: 'delete', run: deleteSelection },
  remove: { name: 'Remove', run: deleteSelection },
  showhide: { name: 'Show/Hide', icon: 'eye', run: toggleVisSelected },
});
