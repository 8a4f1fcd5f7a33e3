// Where the pointer's ray meets the axis or the ring of a handle.
import { add, angleAbout, dot, norm, scale, sub, type Vec3 } from '../../base/vec';

export interface Ray {
  p: Vec3;
  d: Vec3;
}

/** How far along the axis from `o` in direction `n` the point nearest to the ray lies; null for a ray along it. */
export function axisParam({ p, d }: Ray, o: Vec3, n: Vec3): number | null {
  const w = sub(p, o);
  const b = dot(d, n);
  const area = dot(d, d) * dot(n, n) - b * b;
  return Math.abs(area) < 1e-9 ? null : (dot(d, d) * dot(n, w) - b * dot(d, w)) / area;
}

/** The direction from which angles around `n` are counted. */
export function ringStart(n: Vec3): Vec3 {
  const u: Vec3 = Math.abs(n[0]) > 0.9 ? [0, 1, 0] : [1, 0, 0];
  return norm(sub(u, scale(n, dot(u, n))));
}

/** Degrees around the ring, counter-clockwise seen from the tip of `n`; null when the ray misses its plane. */
export function ringAngle({ p, d }: Ray, o: Vec3, n: Vec3): number | null {
  const towards = dot(d, n);
  const s = towards ? dot(sub(o, p), n) / towards : -1;
  if (s < 0) return null;
  const hit = sub(add(p, scale(d, s)), o);
  return angleAbout(n, ringStart(n), hit);
}

/** The shorter way round. */
export const turn = (degrees: number): number => degrees - 360 * Math.round(degrees / 360);
