// Extrusions that end on a face.
import { add, dist, dot, scale, sub, type Vec3 } from '../../../../base/vec';
import { bounds, extrude, facesOf, planeOfFace, splitSolids, surfaceType, wholeSurface } from '../../occt';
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
  if (surfaceType(face) === 'PLANE' && Math.abs(dot(planeOfFace(face).n, start.n)) > 1 - 1e-9) {
    if (onStart) throw new Error(ON_START);
    return extrude(base, scale(start.n, distance));
  }

  const up = scale(start.n, (onStart ? way : distance) < 0 ? -1 : 1);
  const corners = [...bounds(face), ...bounds(base)];
  // Ten times as far as anything lies: a slanted plane is met beyond its face.
  const reach = 10 * Math.max(...corners.map(p => dist(p, corners[0])));
  const far = add(start.o, scale(up, reach));
  const prism = extrude(base, scale(up, reach));
  for (const limit of [() => face, () => wholeSurface(face, 2 * reach)]) {
    const pieces = splitSolids(prism, limit());
    const kept = pieces.filter(p => endsAt(p, start.o, scale(up, -1)) && !endsAt(p, far, up));
    if (kept.length) return unite(kept);
  }
  throw new Error('The extrusion does not end on the "To" face — pick a face that lies across it');
}

/** True when a solid has a flat end through `o` that faces along `n`. */
const endsAt = (solid: KernelShape, o: Vec3, n: Vec3): boolean =>
  facesOf(solid).some(face => {
    if (surfaceType(face) !== 'PLANE') return false;
    const plane = planeOfFace(face);
    return dot(plane.n, n) > 1 - 1e-9 && Math.abs(dot(sub(plane.o, o), n)) < 1e-6;
  });
