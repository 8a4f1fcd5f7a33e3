// What a click on a thing in the tree does: it goes to the open command, or it is selected.
import type { PlaneFrame } from '../../engine/kernel/types';
import { displayPlanes } from '../display/datums';
import { refreshOverlay } from '../display/overlay';
import type { NamedView } from '../document/types';
import { browserFeedsCommand } from '../pointer/click';
import { sameItem } from '../selection/same-item';
import type { SelectionItem } from '../selection/types';
import { updateSelInfo } from '../shell/info';
import { runCommand } from '../shell/run';
import { setProjection } from '../shell/view-settings';
import { A } from '../state';

export function select(items: SelectionItem[]): void {
  A.selection = items;
  refreshOverlay();
  displayPlanes();
  updateSelInfo();
}

export function chooseOriginPlane(id: string): void {
  if (browserFeedsCommand({ kind: 'plane', id })) return;
  if (A.mode === 'pickPlane') A.sketcher.choosePlane(id);
  else runCommand('sketch');
}

export function choosePlane(id: string, { o, x, n }: PlaneFrame): void {
  if (browserFeedsCommand({ kind: 'plane', id })) return;
  if (A.mode === 'pickPlane') A.sketcher.choosePlane({ o, x, n, ref: id });
  else select([{ kind: 'plane', id }]);
}

export function chooseBody(body: string, { shiftKey, ctrlKey }: MouseEvent) {
  const item: SelectionItem = { kind: 'body', body };
  const field = A.cmd?.activeField;
  if (field?.filter === 'bodies') return A.cmd!.addSelection(field, item);
  if (!shiftKey && !ctrlKey) return select([item]);
  if (!A.selection.some(one => sameItem(one, item))) select([...A.selection, item]);
}

export function gotoNamedView({ pos, target, up, projection }: NamedView): void {
  const dir = pos.map((v, i) => v - target[i]);
  A.viewer.animateTo(dir, up, target, Math.hypot(...dir));
  if (projection) setProjection(projection);
}
