// Solids hollowed out, also where the wall is thicker than their edges are round.
import {
  attempt,
  bulgeOf,
  carvedWall,
  common,
  distance,
  edgesOf,
  facesByEdge,
  facesOf,
  fuse,
  hollowQuilt,
  isFlatFace,
  isQuilt,
  isValid,
  orElse,
  type Reach,
  shell,
  surfaceKey,
  surfaceType,
  volume,
  wallProof,
  withPatience,
} from '../../occt';
import type { KernelShape } from '../../types';
import { sharpened } from './sharpen';

/** Leaves a wall behind the faces that are not opened. */
export const hollow = (shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape =>
  orElse(
    () => walled(shape, open, reach),
    failure => {
      throw reasonFor(shape, open, reach) ?? failure;
    },
  );
/** For each thing that might help, some seconds. */
const PATIENCE = 300_000;

function walled(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  if (isQuilt(shape)) return hollowQuilt(shape, open, reach);
  const { inwards, outwards } = reach;
  if (inwards && outwards) return walledBothWays(shape, open, reach);
  return orElse(
    () => shell(shape, open, inwards - outwards),
    failure => {
      const hollowed = attempt(() => behindSharpEdges(shape, open, inwards - outwards));
      if (hollowed) return hollowed;
      throw failure;
    },
  );
}

function walledBothWays(shape: KernelShape, open: readonly KernelShape[], reach: Reach): KernelShape {
  const sides = [{ ...reach, outwards: 0 }, { ...reach, inwards: 0 }]; // biome-ignore format: a pair
  const halves = attempt(() => sides.map(side => walled(shape, open, side)));
  const whole = halves && attempt(() => fuse(halves));
  const wanted = halves?.reduce((sum, part) => sum + volume(part), 0) ?? 0;
  if (whole && Math.abs(volume(whole) - wanted) < 1e-5 * wanted) return whole;
  return carvedWall(shape, open, reach);
}

/** Nothing where a thinner wall helps, which is the general text for a shell that fails. */
function reasonFor(shape: KernelShape, open: readonly KernelShape[], reach: Reach): Error | undefined {
  if (!wallProof(shape, open, reach).hasRoom()) return undefined;
  const { inwards, outwards } = reach;
  const isMade = (faces: readonly KernelShape[], other: Reach) =>
    !!attempt(() => withPatience(PATIENCE, () => walled(shape, faces, other)));
  const strips = facesOf(shape).filter(face => !open.includes(face) && isStripBetween(open, face));
  if (strips.length && isMade([...open, ...strips], reach))
    return new Error('The narrow face between the open faces is in the way — pick it too');
  for (const part of [3, 30])
    if (isMade(open, { inwards: inwards / part, outwards: outwards / part })) return undefined;
  if (outwards && isMade(open, { inwards: inwards + outwards, outwards: 0 }))
    return new Error('Around this shape no wall can grow outwards — choose Inside');
  return new Error('This shape cannot be hollowed out — cut a smaller one of the same kind out of it');
}

const isStripBetween = (open: readonly KernelShape[], face: KernelShape): boolean => {
  const border = new Set(edgesOf(face));
  return !isFlatFace(face) && open.filter(one => edgesOf(one).some(edge => border.has(edge))).length > 1;
};

/**
 * The kernel cannot make a round smaller than nothing. Behind a wall as thick as that the corner is
 * sharp, as if the edge had never been rounded.
 */
function behindSharpEdges(
  shape: KernelShape,
  open: readonly KernelShape[],
  wall: number,
): KernelShape | null {
  const rounds = facesOf(shape).filter(face => !open.includes(face) && isRoundedEdge(face, wall));
  const faces = facesByEdge(shape);
  const around = rounds.flatMap(round => edgesOf(round).flatMap(edge => faces.get(edge)!));
  // Beside other curved faces the corner does not come out true.
  if (!rounds.length || around.some(face => surfaceType(face) !== 'PLANE' && !rounds.includes(face)))
    return null;
  const sharp = sharpened(shape, rounds);
  if (!isValid(sharp)) return null;
  const openToo = facesOf(sharp).filter(face =>
    open.some(one => surfaceKey(one) && surfaceKey(one) === surfaceKey(face) && distance(one, face) < 1e-6),
  );
  if (openToo.length !== open.length) return null;
  const box = shell(sharp, openToo, wall);
  const hollowed = common(shape, [box]);
  const expected = volume(box) - volume(sharp) + volume(shape);
  return Math.abs(volume(hollowed) - expected) < 1e-6 * expected ? hollowed : null;
}

const isRoundedEdge = (face: KernelShape, largest: number): boolean =>
  surfaceType(face) !== 'TORUS' && bulgeOf(face) < largest + 1e-6;
