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
  isFreeForm,
  isQuilt,
  isValid,
  orElse,
  shell,
  surfaceKey,
  surfaceType,
  volume,
} from '../../occt';
import type { KernelShape } from '../../types';
import { sharpened } from './sharpen';

/** Leaves a wall and opens the given faces. A positive wall grows inwards. */
export const hollow = (shape: KernelShape, open: readonly KernelShape[], wall: number): KernelShape =>
  orElse(
    () => shell(shape, open, wall),
    failure => {
      // It was tried in several ways, which took seconds.
      if (isQuilt(shape)) throw failure;
      const hollowed = attempt(() => behindSharpEdges(shape, open, wall));
      if (hollowed) return hollowed;
      // Some lofts take no wall at all: then a thinner one is no help.
      if (isFreeForm(shape) && !attempt(() => shell(shape, open, wall / 50)))
        throw new Error('This shape cannot be hollowed out — cut a smaller one of the same kind out of it');
      throw failure;
    },
  );

/** With half of the wall inside the skin, and half outside. */
export function hollowBothWays(shape: KernelShape, open: readonly KernelShape[], half: number): KernelShape {
  const halves = attempt(() => [half, -half].map(wall => hollow(shape, open, wall)));
  const whole = halves && attempt(() => fuse(halves));
  const wanted = halves?.reduce((sum, part) => sum + volume(part), 0) ?? 0;
  if (whole && Math.abs(volume(whole) - wanted) < 1e-5 * wanted) return whole;
  return carvedWall(shape, open, { inwards: half, outwards: half });
}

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
