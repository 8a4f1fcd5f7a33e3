// New round faces whose outlines meet themselves, as they do where two walls only just touch.
import type { KernelShape } from '../../../types';
import { isPinched } from '../../check';
import { roughSize } from '../../measure';
import { type R, unbroken } from '../../runtime';
import { bordersOf, facesOf } from '../../shape';

/** In millimetres, on faces up to `USUAL` across. A face that fails at one fineness may succeed at the next. */
const TRIES = [0.05, 0.02, 0.2];
/** Larger ones would take millions of triangles to be as fine, and minutes. */
const USUAL = 125;

export function checkOutlines(result: KernelShape, inputs: readonly KernelShape[]): void {
  if (!pinchedFaces(result, inputs).every(canBeMeshed))
    throw new Error(
      'Two walls only just touch in a point of a round face — move or turn one of them a little',
    );
}

/** The new faces whose outlines meet themselves. */
export function pinchedFaces(result: KernelShape, inputs: readonly KernelShape[]): KernelShape[] {
  const known = new Set(inputs.flatMap(facesOf));
  return facesOf(result).filter(face => !known.has(face) && isPinched(face, outlinesOf(face)));
}

/** Without the lines within a face, where another one ended: it is shown as if they were not there. */
const outlinesOf = (face: KernelShape) => bordersOf(face).filter(({ way }) => way);

function canBeMeshed(face: KernelShape): boolean {
  const { mesh } = face as unknown as InstanceType<typeof R.Face>;
  const coarser = Math.max(1, roughSize(face) / USUAL);
  return TRIES.some(fine => {
    const tolerance = fine * coarser;
    return unbroken(() => mesh.call(face, { tolerance, angularTolerance: 0.3 })).triangles.length;
  });
}
