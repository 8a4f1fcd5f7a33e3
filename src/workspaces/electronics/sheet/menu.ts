// The context menu of the sheet.
import type { ElecHit } from '../../../engine/elec/hits';
import type { MenuItem } from '../../../ui/menu';
import { deleteItem, mirrorPart, rotatePart } from './items';
import type { ElecUI } from './ui';

/**
 * Lists the entries of the context menu for what was hit: the part entries only for a part, Delete
 * for any hit, Fit and Undo in all cases. The hit is fixed when the list is built, but an entry
 * acts when it is chosen, so turning and mirroring look the part up again.
 */
export function contextItems(ui: ElecUI, hit: ElecHit | null): MenuItem[] {
  const part = ui.schematicPart(hit);
  const [label, key] = ui.mode === 'sch' ? ['Mirror', 'M'] : ['Flip to other side', 'F'];
  const items: MenuItem[] = [];
  if (part)
    items.push(
      { label: 'Properties', icon: 'params', run: () => ui.hooks.partProps(part) },
      { label: 'Rotate', icon: 'el_rotate', key: 'R', run: () => change(rotatePart) },
      { label, icon: 'el_mirror', key, run: () => change(mirrorPart) },
      '-',
    );
  if (hit) items.push({ label: 'Delete', icon: 'delete', key: 'Del', run: () => deleteItem(ui, hit) }, '-');
  return [
    ...items,
    { label: 'Fit', icon: 'fit', key: 'F6', run: () => ui.fit() },
    { label: 'Undo', icon: 'undo', run: () => ui.undo() },
  ];

  /** The part may have gone while the menu was open. */
  function change(how: typeof rotatePart): void {
    // The answer is false when the hit no longer leads to a part.
    if (!how(ui, hit)) ui.hooks.toast('Could not do that to this part', 'err');
  }
}
