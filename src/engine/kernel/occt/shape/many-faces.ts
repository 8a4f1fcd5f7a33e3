// Work on thousands of faces, as those of a mesh, holds the window up for seconds or minutes. A preview follows each
// keystroke: there it is refused.
import { triangleCount } from '../../../meshops';
import type { KernelShape } from '../../types';
import { TooMuchForPreview } from '../runtime';
import { facesOf } from './topology';

/** The kernel takes two seconds to cut through so many. */
const MANY = 10_000;

/** Each triangle of a mesh becomes a face. */
const hasManyFaces = (shape: KernelShape): boolean =>
  (shape.faceted ? triangleCount(shape.faceted.mesh) : facesOf(shape).length) > MANY;

/** Set by whoever begins something: `isLong` tells afterwards whether it has met thousands of faces. */
export const atWork = { isPreview: false, isLong: false };

/** Said by whatever is about to go through all faces of the shapes, and takes longer than a look at each. */
export function goThrough(...shapes: readonly KernelShape[]): void {
  if (!shapes.some(hasManyFaces)) return;
  atWork.isLong = true;
  if (atWork.isPreview) throw new TooMuchForPreview();
}
