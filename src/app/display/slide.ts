// A body moved on the screen alone, for as long as its handle is dragged.
import { Box3, Matrix4, Vector3 } from 'three';
import type { Vec3 } from '../../base/vec';
import type { DisplayedBody } from '../../viewer/types';
import { A } from '../state';
import { refreshOverlay } from './overlay';

/** The middle of the box around the body where it is seen now. */
export const middleOf = (body: DisplayedBody): Vec3 =>
  new Box3().setFromObject(body.mesh).getCenter(new Vector3()).toArray();

/** Remembers where the body is seen, and answers with what shows it that far from there. */
export function slider(body: DisplayedBody): (way: Vec3) => void {
  const start = body.mesh.matrix.clone();
  return way => {
    const moved = new Matrix4().makeTranslation(...way).multiply(start);
    for (const object of [body.mesh, body.lines]) {
      object.matrixAutoUpdate = false;
      object.matrix.copy(moved);
      object.matrixWorldNeedsUpdate = true;
    }
    refreshOverlay();
    A.viewer.requestRender();
  };
}
