// Extrusions whose sides lean.
import { toRadians } from '../../../../base/numbers';
import { dot, scale, type Vec3 } from '../../../../base/vec';
import {
  attempt,
  bounds,
  draft,
  extrude,
  facesOf,
  loft,
  normalAt,
  scaled,
  sew,
  solidInside,
  translated,
  volOf,
  wiresOf,
} from '../../occt';
import { warn } from '../../evaluation';
import { onPlane } from '../../profiles';
import type { KernelShape, PlaneFrame } from '../../types';

const sideFaces = (solid: KernelShape, n: Vec3) =>
  facesOf(solid).filter(face => {
    try {
      return Math.abs(dot(normalAt(face), n)) < 0.999;
    } catch {
      return true; // a face without a normal at its middle is no end
    }
  });

/** Tilts the sides about the start plane; null when the kernel cannot. */
function drafted(solid: KernelShape, plane: PlaneFrame, length: number, degrees: number): KernelShape | null {
  const leaning = attempt(() =>
    draft(solid, sideFaces(solid, plane.n), length > 0 ? -degrees : degrees, plane),
  );
  if (!leaning || !(volOf(leaning) > 1e-9)) return null;
  return volOf(leaning) > volOf(solid) === degrees > 0 ? leaning : null;
}

/** What is left at least of the outline at the end. */
const NARROWEST = 0.02;

/** Grows or shrinks the section evenly, for sides that cannot be tilted. */
function flared(drawing: KernelShape, plane: PlaneFrame, length: number, degrees: number): KernelShape {
  const [min, max] = bounds(drawing);
  const size = Math.max(1e-3, Math.min(max[0] - min[0], max[1] - min[1]));
  const slope = Math.tan(toRadians(degrees));
  const wanted = 1 + (2 * Math.abs(length) * slope) / size;
  const factor = Math.max(NARROWEST, wanted);
  warn(
    wanted < NARROWEST
      ? 'The sides would meet before the end, so they lean less — try a smaller taper angle or distance'
      : 'Not all of these sides can lean by the taper angle — the outline grows or shrinks evenly instead',
  );
  const centre: Vec3 = [(min[0] + max[0]) / 2, (min[1] + max[1]) / 2, 0];
  const end = translated(scaled(drawing, factor, centre), [0, 0, length]);
  const far = wiresOf(end);
  const sides = wiresOf(drawing).map((wire, i) =>
    loft([wire, far[i]], { ruled: true, sheet: true, matched: true }),
  );
  return onPlane(solidInside(sew([drawing, end, ...sides])), plane);
}

/** A drawing extruded by a signed length; a positive taper widens it away from the plane. */
export function tapered(
  drawing: KernelShape,
  plane: PlaneFrame,
  length: number,
  degrees: number,
): KernelShape {
  const straight = extrude(onPlane(drawing, plane), scale(plane.n, length));
  if (!degrees) return straight;
  return drafted(straight, plane, length, degrees) ?? flared(drawing, plane, length, degrees);
}
