// Places of the camera that the design keeps under a name.
import { freeName } from '../../base/names';
import type { Vec3 } from '../../base/vec';
import type { MenuItem } from '../../ui/menu';
import { ask, toast } from '../../ui/messages';
import { addCommands } from '../commands/table';
import { changeTree } from '../document/title';
import type { NamedView } from '../document/types';
import { item, never } from '../shell/menu-items';
import { setProjection } from '../shell/bars/view-settings';
import { A } from '../state';

/**
 * The vectors are turned into plain arrays, so the kept view does not move along with the camera.
 */
function captureView(name: string): NamedView {
  const { camera, target, projection } = A.viewer;
  const [pos, to, up] = [camera.position, target, camera.up].map(v => v.toArray() as Vec3);
  return { name, pos, target: to, up, projection };
}

/**
 * `dir` runs from the target to the camera and its length is the distance: from 3, 4, 0 to a
 * target at 0, 0, 0 that is 5. A view without a projection leaves the current one alone.
 */
export function gotoNamedView({ pos, target, up, projection }: NamedView): void {
  const dir = pos.map((v, i) => v - target[i]);
  A.viewer.animateTo(dir, up, target, Math.hypot(...dir));
  if (projection) setProjection(projection);
}

/**
 * The camera is read only after the name is given. The folder is marked open before the change, so
 * the new row can be seen at the next drawing.
 */
async function newNamedView(): Promise<void> {
  const name = await ask('View name', freeName('View', A.namedViews));
  if (!name) return;
  A.expand.add('views');
  changeTree(() => A.namedViews.push(captureView(name)));
}

async function rename(view: NamedView): Promise<void> {
  const name = await ask('View name', view.name);
  if (name) changeTree(() => (view.name = name));
}

/**
 * Writes into the same object rather than replacing it, since Delete in `viewMenu` finds a view by
 * identity, not by name.
 */
function update(view: NamedView): void {
  changeTree(() => Object.assign(view, captureView(view.name)));
  toast('View updated');
}

export const viewsMenu = (): MenuItem[] => [
  item('New Named View', newNamedView),
  never('Show/Hide'),
  item('Find in Window', () => A.viewer.fit()),
];

export const viewMenu = (view: NamedView): MenuItem[] => [
  item('Go to view', () => gotoNamedView(view)),
  item('Update view', () => update(view)),
  item('Rename', () => rename(view)),
  item('Delete', () => changeTree(() => (A.namedViews = A.namedViews.filter(one => one !== view)))),
];

// Runs when the module is loaded and offers the same function as the menu entry above.
addCommands({ newview: { name: 'New Named View', icon: 'views', run: newNamedView } });
