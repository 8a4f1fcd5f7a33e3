// A body made one with its mirror image.
import { dot, len, scale, sub, type Vec3 } from '../../../../base/vec';
import { halfSpace } from '../../bodies';
import {
  axisOfFace,
  common,
  facesOf,
  isSameSolid,
  mirrored,
  orElse,
  solidsOf,
  surfaceType,
  tagCopy,
  withAllowance,
} from '../../occt';
import { planeFromNormal } from '../../planes';
import { unite } from '../../profiles';
import type { KernelShape } from '../../types';

export const imageOf = (shape: KernelShape, o: Vec3, n: Vec3): KernelShape =>
  tagCopy(mirrored(shape, o, n), '', 1);

/** `isAlike`: the image lies on the shape itself, and adds nothing. */
export function withImage(shape: KernelShape, o: Vec3, n: Vec3): { shape: KernelShape; isAlike: boolean } {
  const image = imageOf(shape, o, n);
  if (isSameSolid(shape, image)) return { shape: image, isAlike: true };
  const direct = () => unite([shape, image]);
  const united = isThreadedAlong(shape, o, n)
    ? orElse(
        // Other ways would take longer than the halves.
        () => withAllowance(0, direct),
        () => byHalves(shape, o, n),
      )
    : direct();
  return { shape: united, isAlike: false };
}

/** A screw thread and its image lie in one cylinder and cross at every turn. The kernel finds that for one half at a time. */
function byHalves(shape: KernelShape, o: Vec3, n: Vec3): KernelShape {
  const [front, back] = [1, -1].map(way =>
    common(shape, [halfSpace(planeFromNormal(o, scale(n, way)), shape)]),
  );
  return unite([unite([front, imageOf(back, o, n)]), unite([back, imageOf(front, o, n)])]);
}

function isThreadedAlong(shape: KernelShape, o: Vec3, n: Vec3): boolean {
  if (shape.faceted || solidsOf(shape).length !== 1) return false;
  const faces = facesOf(shape);
  const isInPlane = (face: KernelShape) => {
    const axis = surfaceType(face) === 'CYLINDRE' && axisOfFace(face);
    return (
      axis && Math.abs(dot(sub(axis.o, o), n)) < 1e-6 * len(n) && Math.abs(dot(axis.d, n)) < 1e-9 * len(n)
    );
  };
  return faces.some(face => surfaceType(face) === 'BSPLINE_SURFACE') && faces.some(isInPlane);
}
