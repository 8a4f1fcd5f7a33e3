// Where two faces lie nearer together than both their walls are thick, such as the floors of holes drilled from both ends, the
// walls are one. The kernel may leave the far side of each in the other: what lies between these weighs twice.
import { add, dot, scale, sub } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { distanceTo, gapToBounds, nearest, roughBounds } from '../../measure';
import { edgesOf, facesOf, isFlatFace, isFlatOrCylinder, normalAt, planeOfFace } from '../../shape';

const CLEAR = 1e-3; // millimetres

/** Whether the far side of a wall is left within another wall. A positive wall grows inwards. */
export function hasSideInWall(kept: readonly KernelShape[], wall: number, hollow: KernelShape): boolean {
  const thick = Math.abs(wall);
  const pairs = facesWithin(kept.filter(isFlatOrCylinder), 2 * thick, wall);
  if (!pairs.length) return false;
  const rims = new Set(kept.flatMap(edgesOf));
  const farSides = facesOf(hollow).filter(face => !edgesOf(face).some(edge => rims.has(edge)));
  return pairs.some(([one, other]) => {
    const { distance: gap, a, b } = nearest(one, other);
    if (gap < CLEAR || gap > 2 * thick - CLEAR || Math.abs(gap - thick) < CLEAR) return false;
    const way = scale(sub(b, a), 1 / gap);
    // Both have to look away from, or at each other: beyond a narrow face there lies just the next but one.
    const side = Math.sign(wall);
    if (dot(normalAt(one, a), way) * side > -0.5 || dot(normalAt(other, b), way) * side < 0.5) return false;
    const end = add(a, scale(way, thick));
    return farSides.some(face => gapToBounds(roughBounds(face), end) < CLEAR && distanceTo(face, end) < 1e-4);
  });
}

/** Pairs that may face each other. Where flat ones lean, an edge of one wall runs into the other, which is easily seen. */
function facesWithin(
  faces: readonly KernelShape[],
  reach: number,
  wall: number,
): [KernelShape, KernelShape][] {
  const boxes = faces.map(roughBounds);
  const isNear = (i: number, k: number) =>
    [0, 1, 2].every(
      axis => boxes[i][0][axis] < boxes[k][1][axis] + reach && boxes[k][0][axis] < boxes[i][1][axis] + reach,
    );
  const areBackToBack = (one: KernelShape, other: KernelShape) => {
    const [a, b] = [one, other].map(planeOfFace);
    const gap = -Math.sign(wall) * dot(sub(b.o, a.o), a.n);
    return dot(a.n, b.n) < 1e-9 - 1 && gap > 0 && gap < reach;
  };
  return faces.flatMap((one, i) =>
    faces.slice(i + 1).flatMap((other, k): [KernelShape, KernelShape][] => {
      if (!isNear(i, i + 1 + k)) return [];
      const isFlat = isFlatFace(one) && isFlatFace(other);
      if (isFlat ? !areBackToBack(one, other) : edgesOf(one).some(edge => edgesOf(other).includes(edge)))
        return [];
      return [[one, other]];
    }),
  );
}
