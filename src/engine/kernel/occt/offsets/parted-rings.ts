// A round neck on a loft has one side, and a rim that the sides of the loft cut up. Parted at their corners, each of its
// pieces has four sides like theirs.
import { cross, dist, dot, len, near3, sub } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { arcThrough, line } from '../curves';
import { cornerPlaces } from '../edges';
import { splitBy } from '../operate';
import { KernelFailure } from '../runtime/errors';
import {
  faceCentre,
  isFlatFace,
  parameterRange,
  parametersAt,
  planeOfFace,
  pointAt,
  surfaceType,
} from '../surfaces';
import { facesOf, solidsOf } from '../topology';

interface Opened {
  solid: KernelShape;
  open: readonly KernelShape[];
}

/** The same where there is nothing to part. */
export function withPartedRings(solid: KernelShape, open: readonly KernelShape[]): Opened {
  const lines = facesOf(solid)
    .filter(face => !open.includes(face) && ['CYLINDRE', 'CONE', 'TORUS'].includes(surfaceType(face)))
    .flatMap(linesAcross);
  if (!lines.length) return { solid, open };
  const [parted, ...others] = solidsOf(splitBy(solid, lines));
  const opened = open.map(face => facesOf(parted).find(other => isSameFlat(face, other)));
  if (others.length || !opened.every(face => !!face)) throw new KernelFailure('a ring cannot be parted');
  return { solid: parted, open: opened };
}

const isSameFlat = (a: KernelShape, b: KernelShape): boolean =>
  isFlatFace(a) &&
  isFlatFace(b) &&
  dot(planeOfFace(a).n, planeOfFace(b).n) > 1 - 1e-9 &&
  near3(faceCentre(a), faceCentre(b), 1e-5);

/** From the corners of one rim to the other, where that has none. Other faces than rings between two rims have no such lines. */
function linesAcross(face: KernelShape): KernelShape[] {
  const [low, high] = parameterRange(face).v;
  const corners = cornerPlaces(face);
  const places = corners.map(p => parametersAt(face, p));
  const isOn = (rim: number, [u, v]: [number, number]) => dist(...([pointAt(face, u, v), pointAt(face, u, rim)] as const)) < 1e-6; // biome-ignore format: one test
  if (!places.every(place => isOn(low, place) || isOn(high, place))) return [];
  return corners.flatMap((p, i) => {
    const [u] = places[i];
    const end = pointAt(face, u, isOn(low, places[i]) ? high : low);
    if (corners.some(other => near3(other, end, 1e-6))) return [];
    const middle = pointAt(face, u, (low + high) / 2);
    const bend = len(cross(sub(middle, p), sub(end, p)));
    return bend < 1e-9 * dist(p, end) ** 2 ? line(p, end) : arcThrough(p, middle, end);
  });
}
