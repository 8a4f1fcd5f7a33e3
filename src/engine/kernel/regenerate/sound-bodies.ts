// What a feature leaves behind is looked at once, before anything is built on it: the kernel makes
// solids that are empty, inside out or nowhere without an error.
import { facesOf, looksOutward, rightWayOut, roughBounds } from '../occt';
import type { BodyRecord, KernelShape } from '../types';

const known = new WeakSet<KernelShape>();

/** Fails for a body that cannot be, and then leaves the bodies as they were before the feature. */
export function checkBodies(bodies: BodyRecord[], putBack: () => void): void {
  for (const body of bodies) {
    if (known.has(body.shape)) continue;
    const fault = faultOf(body.shape);
    if (fault) {
      putBack();
      throw new Error(fault);
    }
    if (!looksOutward(body.shape)) body.shape = rightWayOut(body.shape);
    known.add(body.shape);
  }
}

function faultOf(shape: KernelShape): string | undefined {
  if (shape.faceted) return;
  if (!facesOf(shape).length) return 'Nothing would be left of the body — check the sizes';
  if (!roughBounds(shape).flat().every(Number.isFinite))
    return 'The body would have no place or size — one of the values is not a number';
}
