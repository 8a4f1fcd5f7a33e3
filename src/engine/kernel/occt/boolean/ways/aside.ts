// The same solid a hair aside, less than anybody can make or measure. A solid and its mirror image touch and cross in the
// same places, as do screw threads of either hand. There the kernel loses its way; a hair aside, it does not.
import { cross, dot, len, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { area, volOf } from '../../measure';
import { giveOrigins, isNamed, originsOf } from '../../names';
import type { BooleanOperation } from '../run/operate';
import { axisOfFace, facesOf, isFlatFace, planeOfFace, surfaceType } from '../../shape';
import { translated } from '../../build';

/** Along no direction that parts are built in. */
const ASKEW = norm([0.61, 0.53, 0.59]);
const SAME = 1e-5;

/** Walls that lie in those of the other solid go on doing so. Where that leaves no way to go, it stays. */
export function movedAside(shape: KernelShape, other: KernelShape, distance: number): KernelShape {
  const way = freeWay(facesOf(shape), facesOf(other));
  if (!way) return shape;
  return standingIn(shape, translated(shape, scale(way, distance)));
}

/** A copy a hair aside, whose faces are named as if it stood where the shape stands. */
export function standingIn(shape: KernelShape, copy: KernelShape): KernelShape {
  const faces = facesOf(copy);
  for (const [i, face] of facesOf(shape).entries()) if (isNamed(face)) giveOrigins(faces[i], originsOf(face));
  return copy;
}

/** False where two solids may only have touched before one was moved: that would part them, or leave a film. */
export function haveRoomInCommon(
  result: KernelShape,
  operation: BooleanOperation,
  [one]: readonly KernelShape[],
  [other]: readonly KernelShape[],
  distance: number,
): boolean {
  const [a, b, made] = [one, other, result].map(volOf);
  const shared = {
    BRepAlgoAPI_Fuse: a + b - made,
    BRepAlgoAPI_Cut: a - made,
    BRepAlgoAPI_Common: made,
  }[operation];
  return shared > distance * Math.min(area(one), area(other));
}

function freeWay(faces: readonly KernelShape[], others: readonly KernelShape[]): Vec3 | undefined {
  const round = others.filter(axisOfFace);
  if (faces.some(face => axisOfFace(face) && round.some(other => isFittedInto(face, other))))
    return undefined;
  const flat = others.filter(isFlatFace).map(planeOfFace);
  const shared = faces
    .filter(isFlatFace)
    .map(planeOfFace)
    .filter(({ o, n }) => flat.some(other => isAlong(n, other.n) && Math.abs(dot(sub(o, other.o), n)) < SAME))
    .map(({ n }) => n);
  if (!shared.length) return ASKEW;
  const [first] = shared;
  const second = shared.find(n => !isAlong(n, first));
  if (!second) return norm(sub(ASKEW, scale(first, dot(ASKEW, first))));
  const way = norm(cross(first, second));
  return shared.every(n => Math.abs(dot(n, way)) < SAME) ? way : undefined;
}

const isAlong = (a: Vec3, b: Vec3): boolean => len(cross(a, b)) < SAME;

/** A pin in its hole cannot be moved aside. */
function isFittedInto(face: KernelShape, other: KernelShape): boolean {
  const [a, b] = [axisOfFace(face)!, axisOfFace(other)!];
  if (surfaceType(face) !== surfaceType(other) || !isAlong(a.d, b.d)) return false;
  const isOnAxis = len(cross(sub(b.o, a.o), a.d)) < SAME;
  return isOnAxis && (surfaceType(face) !== 'CYLINDRE' || Math.abs(a.r - b.r) < SAME);
}
