// A solid that was declared a sheet has no bends that are known, so nothing unfolds its walls.
import { cross, dot, len, sub, type Vec3 } from '../../base/vec';
import {
  area,
  axisOfFace,
  bulgeOf,
  facesOf,
  isFlatFace,
  planeOfFace,
  surfaceType,
  volOf,
} from '../kernel/occt';
import type { BodyRecord, KernelShape } from '../kernel/types';
import { extentAlong } from './extent';
import type { BendRecord } from './types';

export const STILL_FOLDED =
  'This sheet has no flat pattern: it was converted from a solid, and how its walls are bent is not known — draw it flat and raise the walls with Flange or Bend';

type Sheet = Pick<BodyRecord, 'key' | 'sm' | 'shape'>;

/** Whether walls stand on a converted sheet, bent up or not. Bosses and collars may stand on a flat one. */
export function isStillFolded({ sm, shape }: Pick<Sheet, 'sm' | 'shape'>): boolean {
  if (!sm?.converted || shape.faceted) return false;
  const faces = facesOf(shape);
  const flats = faces.filter(isFlatFace);
  const rounds = faces.filter(face => surfaceType(face) === 'CYLINDRE');
  const largest = (of: KernelShape[]) => of.reduce((a, b) => (area(b) > area(a) + 1e-6 ? b : a));
  if (!flats.length) return rounds.length > 0;
  const base = largest(flats);
  const { n } = planeOfFace(base);
  const t = Math.min(...gapsBehind(base, flats), sm.t);
  return (
    flats.some(face => {
      const height = extentAlong(face, n);
      return height > 2 * t && gapsBehind(face, flats).some(gap => height > 2 * gap);
    }) ||
    rounds.some(
      face => (area(face) > area(base) || !isParallel(axisOfFace(face)!.d, n)) && isTurned(face, rounds),
    )
  );
}

/** Whether a sheet is anything but its blank. Lofted sheets have no bends on record: no flat face is most of them. */
export function isBent(body: Sheet, bends: BendRecord[]): boolean {
  let answer = known.get(body.shape);
  if (answer === undefined) known.set(body.shape, (answer = findBent(body, bends)));
  return answer;
}

const known = new WeakMap<KernelShape, boolean>();

function findBent({ sm, shape, key }: Sheet, bends: BendRecord[]): boolean {
  if (!sm || shape.faceted) return false;
  const own = bends.filter(bend => bend.body === key);
  if (own.length) return own.some(bend => !bend.flat && bend.theta > 0);
  if (sm.converted) return isStillFolded({ sm, shape });
  const flats = facesOf(shape).filter(isFlatFace);
  return Math.max(0, ...flats.map(area)) * sm.t < 0.6 * volOf(shape);
}

const isParallel = (a: Vec3, b: Vec3): boolean => len(cross(a, b)) < 1e-3;

/** How far behind a flat face others lie that look the opposite way, with material between. */
const gapsBehind = (face: KernelShape, others: readonly KernelShape[]): number[] => {
  const { o, n } = planeOfFace(face);
  return others
    .map(planeOfFace)
    .filter(other => dot(other.n, n) < 1e-6 - 1)
    .map(other => dot(sub(o, other.o), n))
    .filter(gap => gap > 1e-3);
};

/** Whether a round face is the outside of a bend or a tube. */
function isTurned(face: KernelShape, others: readonly KernelShape[]): boolean {
  if (bulgeOf(face) === Infinity) return false;
  const { o, d, r } = axisOfFace(face)!;
  return others.some(other => {
    const inner = axisOfFace(other)!;
    const isInside = isParallel(inner.d, d) && len(cross(sub(inner.o, o), d)) < 1e-3 && inner.r < r - 1e-3;
    return isInside && bulgeOf(other) === Infinity && extentAlong(face, d) > 2 * (r - inner.r);
  });
}
