// Construction planes, axes and points under the pointer. Each drawn object carries the id of what
// it shows.
import type { Vec3 } from '../../base/vec';
import '../document/state';
import { A } from '../state';
import type { SelectionItem } from './types';

type Kind = 'plane' | 'axis' | 'cpoint';

/** Lines are thin: this many pixels beside them count. */
const REACH = 6;
const ON_FACE = 0.5; // mm

export function pickConstruction(x: number, y: number, kinds: readonly Kind[]): SelectionItem | null {
  const { viewer } = A;
  if (!viewer.planeGroup.visible) return null;
  viewer.setRay(x, y);
  const { raycaster } = viewer;
  const { threshold } = raycaster.params.Line;
  raycaster.params.Line.threshold = REACH * viewer.pixelSize();
  const hits = raycaster.intersectObjects(viewer.planeGroup.children, true);
  raycaster.params.Line.threshold = threshold;
  let end: number | undefined;
  for (const { object, distance } of hits) {
    const item = itemOf(object.userData);
    if (!item || !kinds.includes(item.kind as Kind)) continue;
    if (item.kind !== 'plane' || distance <= (end ??= sight(x, y))) return item;
  }
  return null;
}

/** How far a plane may lie from the eye to be seen in front of the bodies, or on their faces. */
function sight(x: number, y: number): number {
  const hit = A.viewer.pick(x, y, { faces: true });
  return hit?.kind === 'face' ? hit.dist + ON_FACE : Infinity;
}

function itemOf({ planeId, axisId, pointId }: Record<string, string>): SelectionItem | null {
  if (planeId) return { kind: 'plane', id: planeId };
  if (axisId) return { kind: 'axis', id: axisId };
  const point: Vec3 | undefined = A.result.points[pointId]?.p;
  return point ? { kind: 'cpoint', id: pointId, point } : null;
}
