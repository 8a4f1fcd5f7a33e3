// Cones, balls and rings by their measures.
import { add, dist, dot, len, mid, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { axisOfFace, parameterRange, pointAt, surfacePoints, tangentPlane } from './surfaces';

/** The planes that touch a round face at both ends of its first line. In the tip of a cone none does: halfway there. */
export function endsOf(face: KernelShape) {
  const { u, v } = parameterRange(face);
  const { o, d } = axisOfFace(face)!;
  const isTip = (at: number) => len(awayFrom(sub(pointAt(face, u[0], at), o), d)) < 1e-6;
  return v.map(at => tangentPlane(face, u[0], isTip(at) ? (v[0] + v[1]) / 2 : at));
}

/** Where the line from one point to another meets an axis. */
export function tipOf(a: Vec3, b: Vec3, o: Vec3, d: Vec3): Vec3 {
  const [ra, rb] = [a, b].map(p => len(awayFrom(sub(p, o), d)));
  const t = ra / (ra - rb);
  return add(a, scale(sub(b, a), t));
}

/** The part of a way that leads away from an axis. */
export const awayFrom = (p: Vec3, d: Vec3): Vec3 => sub(p, scale(d, dot(p, d)));

/** The middle and the axis of a ring, and how wide the ring and its tube are. */
export const ringOf = (face: KernelShape) =>
  surfacePoints(face, at => {
    const across = (u: number) => [at(u, 0), at(u, Math.PI)];
    const [here, there] = [0, Math.PI].map(u => mid(...(across(u) as [Vec3, Vec3])));
    const { d } = axisOfFace(face)!;
    return { o: mid(here, there), d, ring: dist(here, there) / 2, tube: dist(at(0, 0), at(0, Math.PI)) / 2 };
  });
