// A click in the 3D view: into the open command's field, or a new plain selection.
import { toast } from '../../ui/messages';
import { isActing, shownPicks } from '../commands/dialog/numbers';
import type { Command, DialogField } from '../commands/types';
import { currentFilter } from '../selection/filter';
import { sameItem } from '../selection/same-item';
import { select } from '../selection/select';
import type { SelectionItem } from '../selection/types';
import { A } from '../state';
import { fieldPick } from './fields';
import { itemAt } from './pick';

/** `add` keeps what is selected: Shift or Control was held. */
export function clickAt(x: number, y: number, add: boolean) {
  const { cmd } = A;
  if (A.mode === 'pickPlane') return A.sketcher.pickPlaneAt(x, y);
  if (A.pickOrbit) return setOrbitCentre(x, y);
  const field = cmd?.activeField;
  if (!field) {
    const item = itemAt(x, y, currentFilter());
    if (!item || !cmd?.def.takes?.(item, cmd)) select(chosen(A.selection, item, add));
    return;
  }
  const held = cmd.values[field.key];
  const picked = fieldPick({ x, y, filter: currentFilter(), field, cmd });
  if (picked && typeof picked === 'object') return cmd.addSelection(field, picked);
  const isTaken = cmd.values[field.key] !== held;
  if (!isTaken && !forNextField(cmd, field, x, y) && picked) toast(picked);
}

/** Who has picked a profile and clicks its path means the next field, which is still empty. */
function forNextField(cmd: Command, field: DialogField, x: number, y: number): boolean {
  const isEmpty = ({ key }: DialogField) => !cmd.values[key]?.length;
  const fields = shownPicks(cmd);
  const next = isEmpty(field) ? undefined : fields.slice(fields.indexOf(field) + 1).find(isEmpty);
  if (!next) return false;
  cmd.activeField = next;
  const picked = fieldPick({ x, y, filter: currentFilter(), field: next, cmd });
  if (picked && typeof picked === 'object') cmd.addSelection(next, picked);
  else if (isEmpty(next)) cmd.activeField = field;
  return !isEmpty(next);
}

function chosen(before: SelectionItem[], item: SelectionItem | null, add: boolean): SelectionItem[] {
  if (!item) return add ? before : [];
  const others = before.filter(one => !sameItem(one, item));
  const again = others.length < before.length;
  if (add) return again ? others : [...before, item];
  return again && before.length === 1 ? [] : [item];
}

/** The view turns around the clicked point from now on; the picture moves there without turning. */
function setOrbitCentre(x: number, y: number): void {
  const { viewer } = A;
  A.pickOrbit = false;
  const pivot = viewer.pick(x, y, { faces: true, edges: true })?.point ?? viewer.pointOnTargetPlane(x, y);
  const { camera, target } = viewer;
  camera.position.sub(target).add(pivot);
  target.copy(pivot);
  camera.lookAt(target);
  viewer.requestRender();
  toast('Orbit center set');
}

/** A plane chosen in the model browser goes to the open command. True when the click is used up. */
export function browserFeedsCommand(item: SelectionItem): boolean {
  const { cmd } = A;
  if (!cmd) return false;
  const takesPlanes = [cmd.activeField, ...cmd.fields].find(
    field => (field?.filter === 'planes' || field?.filter === 'splittool') && isActing(field, cmd),
  );
  if (takesPlanes) {
    cmd.activeField = takesPlanes;
    cmd.addSelection(takesPlanes, item);
  } else if (A.cmdId === 'offplane' && item.kind === 'plane' && item.id !== cmd.editId) {
    cmd.values.base = item.id;
    cmd.loadFields();
    cmd.redraw();
    cmd.update();
  } else toast('This command does not take a plane');
  return true;
}
