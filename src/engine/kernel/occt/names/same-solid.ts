// A copy that lies where its solid does, as the mirror image of a part that is alike on both sides. The kernel may never find
// an end when it is to join the two.
import { dist, near3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { areaOfFace } from '../measure';
import {
  edgesOf,
  faceCentre,
  facesByEdge,
  facesOf,
  isFlatFace,
  isFreeFace,
  isSameWall,
  liesOnSurfaceOf,
  placesOn,
  surfacePoint,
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
    const around = isFreeFace(face) && wallsAround(copy, face);
    if (around && !around.length) return false;
    const near = around && around.length > 2 ? BULGE * Math.sqrt(areaOfFace(face)) : NEAR;
    const isAlike = around ? isAlikeSkin : isAlikeWall;
    const twin = [...left].find(other => isAlike(other, face, near));
    if (!twin) return false;
    left.delete(twin);
    pairs.push([twin, face]);
  }
  for (const [twin, face] of pairs) giveOrigins(face, [...originsOf(twin), ...originsOf(face)]);
  return true;
}

const isAlikeWall = (a: KernelShape, b: KernelShape, near: number): boolean =>
  isAsLarge(a, b, near) && liesOnSurfaceOf(a, b, near);

const isAlikeSkin = (a: KernelShape, b: KernelShape, near: number): boolean =>
  isFreeFace(a) && isAsLarge(a, b, near) && placesOn(b).every(p => dist(surfacePoint(a, p), p) < 2 * near);

const isAsLarge = (a: KernelShape, b: KernelShape, near: number): boolean =>
  near3(faceCentre(a), faceCentre(b), near) &&
  Math.abs(areaOfFace(a) - areaOfFace(b)) < near * Math.sqrt(areaOfFace(b));

/**
 * The walls that a patch runs on into, if it does so all around. In a corner where rounded edges meet these are three or more;
 * the belly of a bar lies between two, and may bulge as it likes.
 */
function wallsAround(solid: KernelShape, patch: KernelShape): KernelShape[] {
  const sides = facesByEdge(solid);
  const walls: KernelShape[] = [];
  for (const edge of edgesOf(patch)) {
    const [a, b] = sides.get(edge) ?? [];
    // An edge without a length has nothing on its other side.
    if (!b) continue;
    const wall = a === patch ? b : a;
    if (isFreeFace(wall) || turnAt(edge, 0.5, [a, b]) <= RUNS_ON) return [];
    if (!walls.some(other => isSameWall(other, wall))) walls.push(wall);
  }
  return walls;
}
