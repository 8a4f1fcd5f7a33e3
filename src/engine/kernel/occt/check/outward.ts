// Whether solids are the right way out, told at once: the kernel sends a ray through all of each.
import { dot, mid, sub } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { isKnownSound, roughBounds } from '../measure';
import { facesOf, isFlatFace, isKind, planeOfFace, solidsOf } from '../shape';

const known = new WeakMap<KernelShape, boolean>();

/** Of a solid that was weighed, or has a flat face on its box. False where that does not tell. */
export function looksOutward(solid: KernelShape): boolean {
  if (solid.faceted || !isKind(solid, 'solid')) return false;
  if (solid.__knXf) return looksOutward(solid.__knXf.src);
  let outward = known.get(solid) || isKnownSound(solid);
  if (!outward && !known.has(solid)) outward = hasFaceOnBox(solid);
  known.set(solid, outward);
  return outward;
}

export const allLookOutward = (shapes: readonly KernelShape[]): boolean =>
  shapes.every(shape => !shape.faceted && (isKind(shape, 'solid') ? looksOutward : solidsLookOutward)(shape));

/** Copies of one solid, such as the drills of a pattern, follow one another. */
const solidsLookOutward = (shape: KernelShape): boolean =>
  solidsOf(shape).every(
    (solid, i, all) => (i > 0 && solid.wrapped.IsPartner(all[i - 1].wrapped)) || looksOutward(solid),
  );

function hasFaceOnBox(solid: KernelShape): boolean {
  const box = roughBounds(solid);
  return facesOf(solid).some(face => {
    if (!isFlatFace(face)) return false;
    const { o, n } = planeOfFace(face);
    const over = n.reduce((sum, v, i) => sum + Math.max(...box.map(corner => v * (corner[i] - o[i]))), 0);
    return over < 1e-5 && dot(sub(mid(...box), o), n) < -1e-4;
  });
}
