// Extrusions that end on a face.
import { add, dist, dot, scale, sub, type Vec3 } from '../../../../base/vec';
import { warn } from '../../evaluation';
import {
  bounds,
  cutApart,
  distanceTo,
  extrude,
  facesOf,
  isFlatFace,
  middleOf,
  normalAt,
  planeOfFace,
  wholeSurface,
} from '../../occt';
import { onPlane, unite } from '../../profiles';
import type { FoundFace } from '../../picks';
import type { KernelShape, PlaneFrame } from '../../types';

export const ON_START = 'The "To" object is on the profile plane';

/**
 * A drawing extruded from its plane until it meets a face. Where the face is smaller than the
 * drawing, its surface goes on beyond its edges. `way` tells the direction where the picked point
 * does not.
 */
export function extrudeToFace(
  drawing: KernelShape,
  start: PlaneFrame,
  { face, point }: Pick<FoundFace, 'face' | 'point'>,
  way: number,
): KernelShape {
  const base = onPlane(drawing, start);
  const distance = dot(sub(point, start.o), start.n);
  const onStart = Math.abs(distance) < 1e-6;
  if (isFlatFace(face) && Math.abs(dot(planeOfFace(face).n, start.n)) > 1 - 1e-9) {
    if (onStart) throw new Error(ON_START);
    return extrude(base, scale(start.n, distance));
  }

  const up = scale(start.n, (onStart ? way : distance) < 0 ? -1 : 1);
  const corners = [...bounds(face), ...bounds(base)];
  // Ten times as far as anything lies: a slanted plane is met beyond its face.
  const reach = 10 * Math.max(...corners.map(p => dist(p, corners[0])));
  const past = Math.max(...corners.map(p => dot(sub(p, start.o), up))) + 1;
  const limits: [length: number, limit: () => KernelShape][] = [
    [past, () => face],
    [reach, () => wholeSurface(face, 2 * reach)],
  ];
  for (const [length, limit] of limits) {
    const far = add(start.o, scale(up, length));
    const { pieces } = cutApart(extrude(base, scale(up, length)), limit());
    const kept = pieces.filter(p => endsAt(p, start.o, scale(up, -1)) && !endsAt(p, far, up));
    if (kept.length) return unite(onOneSide(kept, face, point, up));
  }
  throw new Error('The extrusion does not end on the "To" face — pick a face that lies across it');
}

/**
 * Where the drawing's plane runs through the face, a part of the drawing begins behind it and would go on to its far
 * side, right through a bottle with letters. That part is left out.
 */
function onOneSide(pieces: KernelShape[], face: KernelShape, picked: Vec3, up: Vec3): KernelShape[] {
  if (pieces.length < 2) return pieces;
  const isBefore = (p: Vec3) => dot(normalAt(face, p), up) < 0;
  const side = isBefore(picked);
  const kept = pieces.filter(piece =>
    facesOf(piece).some(end => {
      const p = middleOf(end);
      return dot(normalAt(end, p), up) > 1e-3 && distanceTo(face, p) < 1e-4 && isBefore(p) === side;
    }),
  );
  if (!kept.length || kept.length === pieces.length) return pieces;
  warn('A part of the profile lies behind the "To" face and is left out — start farther away from the face');
  return kept;
}

/** True when a solid has a flat end through `o` that faces along `n`. */
const endsAt = (solid: KernelShape, o: Vec3, n: Vec3): boolean =>
  facesOf(solid).some(face => {
    if (!isFlatFace(face)) return false;
    const plane = planeOfFace(face);
    return dot(plane.n, n) > 1 - 1e-9 && Math.abs(dot(sub(plane.o, o), n)) < 1e-6;
  });
