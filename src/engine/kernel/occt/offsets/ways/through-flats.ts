// Flat faces that run smoothly into a round have no edge at which the kernel could open a wall. It is made closed there,
// and opened straight through.
import { add, dot, near3, scale, sub } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { common, cut } from '../../boolean';
import { areaOfFace, volume } from '../../measure';
import { attempt, KernelFailure } from '../../runtime';
import { extrude, sew, solidInside, translated } from '../../build';
import { sheetBetween } from '../../lofts';
import { faceCentre, facesOf, isFlatFace, isValid, planeOfFace, surfaceKey, wiresOfFace } from '../../shape';
import { runsOnSmoothly } from '../proof/flat-borders';
import { type Reach, wallProof } from '../proof/proof';

/** `closed` makes the wall with fewer faces open. It fails where no opening is of that kind. */
export function openedThrough(
  solid: KernelShape,
  open: readonly KernelShape[],
  reach: Reach,
  closed: (open: KernelShape[]) => KernelShape,
): KernelShape {
  const smooth = open.filter(face => isFlatFace(face) && runsOnSmoothly(solid, face));
  if (!smooth.length) throw new KernelFailure('the wall does not close');
  const wall = closed(open.filter(face => !smooth.includes(face)));
  const opened =
    attempt(() => smooth.reduce((made, face) => unstopped(made, face, reach), wall)) ??
    cut(wall, smooth.flatMap(face => waysOut(solid, wall, open, face, reach))); // biome-ignore format: one call
  if (!isValid(opened) || !(volume(opened) < volume(wall)) || !wallProof(solid, open, reach).holds(opened))
    throw new KernelFailure('the wall does not open');
  return opened;
}

/** A wall that was fitted is right to some micrometres. */
const GAP = 1e-4;

/**
 * Where a flat runs smoothly into rounds all along its border, its wall is a stopper with straight sides. Taken out face
 * by face, which is quicker than cutting, and works beside free forms.
 */
function unstopped(wall: KernelShape, face: KernelShape, reach: Reach): KernelShape {
  const { o, n } = planeOfFace(face);
  const [size, middle] = [areaOfFace(face), faceCentre(face)];
  const lidAt = (height: number, way: number) => {
    const lid = facesOf(wall).find(other => {
      if (!isFlatFace(other) || Math.abs(areaOfFace(other) - size) > 1e-3 * size) return false;
      const plane = planeOfFace(other);
      return (
        way * dot(plane.n, n) > 1 - 1e-9 &&
        Math.abs(dot(sub(plane.o, o), n) - height) < 1e-5 &&
        near3(faceCentre(other), add(middle, scale(n, height)), 1e-3)
      );
    });
    if (!lid) throw new KernelFailure('the wall behind the flat is of another form');
    return lid;
  };
  const lids = [lidAt(reach.outwards, 1), lidAt(-reach.inwards, -1)];
  const [from, to] = lids.map(wiresOfFace);
  if (from.holes.length) throw new KernelFailure('the flat has holes');
  const rest = facesOf(wall).filter(other => !lids.includes(other));
  return solidInside(sew([...rest, sheetBetween(from.outer, to.outer)], GAP));
}

function waysOut(
  solid: KernelShape,
  wall: KernelShape,
  open: readonly KernelShape[],
  face: KernelShape,
  reach: Reach,
): KernelShape[] {
  const ways = waysThrough(wall, face, reach);
  if (isWhole(solid, open, face)) return ways;
  return ways.map(way => common(way, [under(face, reach.inwards + reach.outwards)]));
}

/** From the flat ends of the hollow through the wall. */
export function waysThrough(
  wall: KernelShape,
  face: KernelShape,
  { inwards, outwards }: Reach,
): KernelShape[] {
  const { o, n } = planeOfFace(face);
  const ends = facesOf(wall).filter(other => {
    if (!isFlatFace(other)) return false;
    const plane = planeOfFace(other);
    return dot(plane.n, n) < 1e-9 - 1 && Math.abs(dot(sub(o, plane.o), n) - inwards) < 1e-4;
  });
  if (!ends.length) throw new KernelFailure('the hollow has no flat end');
  return ends.map(end => extrude(end, scale(n, inwards + outwards)));
}

/** False for a piece of a plane: behind all its pieces the cavity has one end, which would open them all. */
export const isWhole = (solid: KernelShape, open: readonly KernelShape[], face: KernelShape): boolean =>
  !facesOf(solid).some(other => !open.includes(other) && surfaceKey(other) === surfaceKey(face));

/** The space on both sides of a flat face. */
export function under(face: KernelShape, reach: number): KernelShape {
  const way = scale(planeOfFace(face).n, 2 * reach);
  return extrude(translated(face, scale(way, -1)), scale(way, 2));
}
