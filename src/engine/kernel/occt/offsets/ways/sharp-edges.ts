import type { KernelShape } from '../../../types';
import { common } from '../../boolean';
import { distance, volume } from '../../measure';
import {
  bulgeOf,
  edgesOf,
  facesByEdge,
  facesOf,
  isFlatFace,
  isSameWall,
  isValid,
  surfaceType,
} from '../../shape';
import type { Asked } from './asked';

/**
 * The kernel cannot make a round smaller than nothing. Behind a wall as thick as that the corner is
 * sharp, as if the edge had never been rounded.
 */
export function behindSharpEdges({ solid, open, wall, behind, sharpened }: Asked): KernelShape | undefined {
  if (!sharpened) return undefined;
  const rounds = facesOf(solid).filter(face => !open.includes(face) && isRoundedEdge(face, wall));
  const faces = facesByEdge(solid);
  const around = rounds.flatMap(round => edgesOf(round).flatMap(edge => faces.get(edge)!));
  // Beside other curved faces the corner does not come out true.
  if (!rounds.length || around.some(face => !isFlatFace(face) && !rounds.includes(face))) return undefined;
  const sharp = sharpened(solid, rounds);
  if (!isValid(sharp)) return undefined;
  const openToo = facesOf(sharp).filter(face =>
    open.some(one => isSameWall(one, face) && distance(one, face) < 1e-6),
  );
  if (openToo.length !== open.length) return undefined;
  const box = behind(sharp, openToo);
  const hollowed = common(solid, [box]);
  const expected = volume(box) - volume(sharp) + volume(solid);
  return Math.abs(volume(hollowed) - expected) < 1e-6 * expected ? hollowed : undefined;
}

const isRoundedEdge = (face: KernelShape, largest: number): boolean =>
  surfaceType(face) !== 'TORUS' && bulgeOf(face) < largest + 1e-6;
