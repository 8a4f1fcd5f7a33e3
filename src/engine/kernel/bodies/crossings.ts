// Points that lines, planes and round edges define.
import { add, cross, dot, mid, norm, scale, sub, type Vec3 } from '../../../base/vec';
import { pointsOnEdge } from '../occt';
import type { KernelShape, PlaneFrame } from '../types';

/** Centre and normal of the circle through three points of an edge; a straight edge gives its start. */
export function circleCenterOf(edge: KernelShape): { c: Vec3; n: Vec3 } {
  const [a, b, c] = pointsOnEdge(edge, [0, 0.33, 0.66]);
  const [u, v] = [sub(b, a), sub(c, a)];
  const w = cross(u, v);
  const den = 2 * dot(w, w);
  if (den < 1e-12) return { c: a, n: [0, 0, 1] };
  const toCentre = add(scale(cross(w, u), dot(v, v)), scale(cross(v, w), dot(u, u)));
  return { c: add(a, scale(toCentre, 1 / den)), n: norm(w) };
}

/** The middle of the shortest way between two lines, each through two points. */
export function closestOfLines(a0: Vec3, a1: Vec3, b0: Vec3, b1: Vec3): Vec3 {
  const [u, v, w] = [sub(a1, a0), sub(b1, b0), sub(a0, b0)];
  const [a, b, c, d, e] = [dot(u, u), dot(u, v), dot(v, v), dot(u, w), dot(v, w)];
  const den = a * c - b * b;
  const parallel = den < 1e-12;
  const s = parallel ? 0 : (b * e - c * d) / den;
  const t = parallel ? e / (c || 1) : (a * e - b * d) / den;
  return mid(add(a0, scale(u, s)), add(b0, scale(v, t)));
}

type Plane = Pick<PlaneFrame, 'o' | 'n'>;

export function threePlanes(...planes: [Plane, Plane, Plane]): Vec3 {
  const [n1, n2, n3] = planes.map(p => p.n);
  const [d1, d2, d3] = planes.map(p => dot(p.n, p.o));
  const det = dot(n1, cross(n2, n3));
  if (Math.abs(det) < 1e-9) throw new Error('The planes do not meet in a point');
  const sum = add(add(scale(cross(n2, n3), d1), scale(cross(n3, n1), d2)), scale(cross(n1, n2), d3));
  return scale(sum, 1 / det);
}
