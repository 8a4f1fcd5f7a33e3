// What a click on a thing in the tree does: it goes to the open command, or it is selected.
import type { SketchPlaneRef } from '../../engine/kernel/types';
import type { SelFilter } from '../commands/types';
import { refreshOverlay } from '../display/overlay';
import { rebuild } from '../document/rebuild';
import { insertFeature } from '../document/timeline';
import { snapshot } from '../document/undo';
import { browserFeedsCommand } from '../pointer/click';
import { sameItem } from '../selection/same-item';
import { select } from '../selection/select';
import type { SelectionItem } from '../selection/types';
import { runCommand } from '../shell/run';
import { A } from '../state';

/** An origin plane by its name, a construction plane where it lies now. */
function planeRef(id: string): SketchPlaneRef {
  const plane = A.result.planes[id];
  return plane ? { o: plane.o, x: plane.x, n: plane.n, ref: id } : id;
}

export function choosePlane(id: string): void {
  if (browserFeedsCommand({ kind: 'plane', id })) return;
  if (A.mode === 'pickPlane') A.sketcher.choosePlane(planeRef(id));
  else if (A.result.planes[id]) select([{ kind: 'plane', id }]);
  else runCommand('sketch');
}

export function sketchOn(id: string): void {
  if (A.mode === 'pickPlane') A.sketcher.cancelPlanePick();
  runCommand('sketch');
  if (A.mode === 'pickPlane') A.sketcher.choosePlane(planeRef(id));
}

/** True when the open command waits for such a thing and has got it. */
function feeds(filter: SelFilter, item: SelectionItem): boolean {
  const field = A.cmd?.activeField;
  if (field?.filter !== filter) return false;
  A.cmd!.addSelection(field, item);
  return true;
}

export function chooseDatum(filter: 'axes' | 'cpoints', item: SelectionItem): void {
  if (!feeds(filter, item)) select([item]);
}

export function chooseBody(body: string, { shiftKey, ctrlKey }: MouseEvent): void {
  const item: SelectionItem = { kind: 'body', body };
  if (feeds('bodies', item)) return;
  const others = shiftKey || ctrlKey ? A.selection.filter(one => !sameItem(one, item)) : [];
  select([...others, item]);
}

/** All those of a component or group at once. */
export function chooseBodies(bodies: string[], comp?: string): void {
  const items = bodies.map((body): SelectionItem => ({ kind: 'body', body, comp }));
  const { cmd } = A;
  const field = cmd?.activeField;
  if (!cmd || field?.filter !== 'bodies') return void select(items);
  const picked: SelectionItem[] = field.single ? [] : (cmd.values[field.key] ?? []);
  cmd.fill(field, [...picked, ...items.filter(item => !picked.some(one => sameItem(one, item)))]);
  cmd.redraw();
  refreshOverlay();
  cmd.update();
}

/** What is made from here on in the timeline belongs to the component; null is the design itself. */
export function activateComponent(comp: string | null): void {
  const name = A.result.comps.list.find(one => one.id === comp)?.name ?? A.docName;
  snapshot();
  insertFeature({ id: A.nid('ac'), type: 'activate', name: `Activate ${name}`, comp });
  rebuild();
}
