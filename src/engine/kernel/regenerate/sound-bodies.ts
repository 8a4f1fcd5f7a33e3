// What a feature leaves behind is looked at once, before anything is built on it: the kernel makes
// solids that are empty, inside out or nowhere without an error.
import { dot, mid, sub } from '../../../base/vec';
import { facesOf, isFlatFace, isKind, isKnownSound, planeOfFace, rightWayOut, roughBounds } from '../occt';
import type { BodyRecord, KernelShape } from '../types';

const known = new WeakSet<KernelShape>();

/** Fails for a body that cannot be, and then leaves the bodies as they were before the feature. */
export function checkBodies(
  bodies: BodyRecord[],
  before: readonly { body: BodyRecord; was: BodyRecord }[],
): void {
  for (const body of bodies) {
    if (known.has(body.shape)) continue;
    const fault = faultOf(body.shape);
    if (fault) {
      bodies.splice(0, bodies.length, ...before.map(({ body, was }) => Object.assign(body, was)));
      throw new Error(fault);
    }
    if (!isPlainlySound(body.shape)) body.shape = rightWayOut(body.shape);
    known.add(body.shape);
  }
}

function faultOf(shape: KernelShape): string | undefined {
  if (shape.faceted) return;
  if (!facesOf(shape).length) return 'Nothing would be left of the body — check the sizes';
  if (!roughBounds(shape).flat().every(Number.isFinite))
    return 'The body would have no place or size — one of the values is not a number';
}

/** Tells most solids that are the right way out, quickly: one that was weighed, or has a flat face on its box. */
function isPlainlySound(shape: KernelShape): boolean {
  if (shape.faceted || !isKind(shape, 'solid')) return false;
  if (isKnownSound(shape)) return true;
  const box = roughBounds(shape);
  // A solid that was drawn out ends with its ends.
  return facesOf(shape)
    .slice(-2)
    .some(face => {
      if (!isFlatFace(face)) return false;
      const { o, n } = planeOfFace(face);
      const over = n.reduce((sum, v, i) => sum + Math.max(...box.map(corner => v * (corner[i] - o[i]))), 0);
      return over < 1e-5 && dot(sub(mid(...box), o), n) < -1e-4;
    });
}
