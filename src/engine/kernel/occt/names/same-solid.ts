// A copy that lies where its solid does, as the mirror image of a part that is alike on both sides. The kernel may never find
// an end when it is to join the two.
import { near3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { areaOfFace } from '../measure';
import {
  edgesOf,
  faceCentre,
  facesByEdge,
  facesOf,
  isFlatFace,
  isFreeFace,
  liesOnSurfaceOf,
  turnAt,
} from '../shape';
import { giveOrigins, originsOf } from './origins';

/** In millimetres. */
const NEAR = 1e-3;
/** Where rounded edges meet, the kernel makes a patch that bulges more on one hand than on the other: by so much of its width. */
const BULGE = 0.03;
/** Such a patch runs on into what is around it, but for some two degrees. */
const RUNS_ON = 0.999;

/** Whether a copy is its solid once more. The faces of the copy are then called what those of the solid are, too. */
export function isSameSolid(solid: KernelShape, copy: KernelShape): boolean {
  if (solid.faceted || copy.faceted) return false;
  const faces = facesOf(copy);
  const left = new Set(facesOf(solid));
  if (left.size !== faces.length) return false;
  const pairs: [KernelShape, KernelShape][] = [];
  // Of most solids the first flat face tells that they are two. The middle of a free one takes long.
  for (const face of [...faces.filter(isFlatFace), ...faces.filter(face => !isFlatFace(face))]) {
    if (isFreeFace(face) && !isBlend(copy, face)) return false;
    const isAlike = isFreeFace(face) ? isAlikeBlend : isAlikeWall;
    const twin = [...left].find(other => isAlike(other, face));
    if (!twin) return false;
    left.delete(twin);
    pairs.push([twin, face]);
  }
  for (const [twin, face] of pairs) giveOrigins(face, [...originsOf(twin), ...originsOf(face)]);
  return true;
}

const isAlikeWall = (a: KernelShape, b: KernelShape): boolean =>
  isAsLarge(a, b, NEAR) && liesOnSurfaceOf(a, b, NEAR);

/** What is around it is alike, and so are its edges. */
const isAlikeBlend = (a: KernelShape, b: KernelShape): boolean =>
  isFreeFace(a) && isAsLarge(a, b, BULGE * Math.sqrt(areaOfFace(b)));

const isAsLarge = (a: KernelShape, b: KernelShape, near: number): boolean =>
  near3(faceCentre(a), faceCentre(b), near) &&
  Math.abs(areaOfFace(a) - areaOfFace(b)) < near * Math.sqrt(areaOfFace(b));

/** Whether a patch lies between walls and runs on into each of them. */
function isBlend(solid: KernelShape, patch: KernelShape): boolean {
  const sides = facesByEdge(solid);
  return edgesOf(patch).every(edge => {
    const [a, b] = sides.get(edge) ?? [];
    // An edge without a length has nothing on its other side.
    return !b || (!isFreeFace(a === patch ? b : a) && turnAt(edge, 0.5, [a, b]) > RUNS_ON);
  });
}
