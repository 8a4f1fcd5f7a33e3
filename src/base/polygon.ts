// Polygons and polylines as lists of points. A polygon's last point joins its first.
import type { Vec2 } from './vec';
import { crs, dist, sub } from './vec2';

/** Positive when the points run counter-clockwise. */
export function polyArea(pts: readonly Vec2[]): number {
  if (!pts.length) return 0;
  const [ox, oy] = pts[0]; // measured from a corner, far from the origin nothing is lost
  let sum = 0;
  for (let i = 1; i + 1 < pts.length; i++)
    sum += (pts[i][0] - ox) * (pts[i + 1][1] - oy) - (pts[i + 1][0] - ox) * (pts[i][1] - oy);
  return sum / 2;
}

/** Even-odd test. */
export function inPoly(p: Vec2, poly: readonly Vec2[]): boolean {
  const [x, y] = p;
  let inside = false;
  let a = poly[poly.length - 1];
  for (const b of poly) {
    if (b[1] > y !== a[1] > y && x < ((a[0] - b[0]) * (y - b[1])) / (a[1] - b[1]) + b[0]) inside = !inside;
    a = b;
  }
  return inside;
}

/** Whether two sides cross; those that only touch do not. */
export function crossesItself(pts: readonly Vec2[]): boolean {
  const sides = pts.map((a, i): [Vec2, Vec2] => [a, pts[(i + 1) % pts.length]]);
  const parts = ([a, b]: [Vec2, Vec2], [c, d]: [Vec2, Vec2]): boolean => {
    const [one, other] = [c, d].map(p => crs(sub(b, a), sub(p, a)));
    return one * other < 0 && Math.min(Math.abs(one), Math.abs(other)) > 1e-9 * dist(a, b);
  };
  return sides.some((one, i) => sides.slice(i + 2).some(other => parts(one, other) && parts(other, one)));
}

/** The length of a polyline. */
export function polyLength(pts: readonly Vec2[]): number {
  let sum = 0;
  for (let i = 1; i < pts.length; i++) sum += dist(pts[i - 1], pts[i]);
  return sum;
}

/** The smallest convex outline around points, counter-clockwise: Andrew's monotone chain. */
export function hullOf(points: readonly Vec2[]): Vec2[] {
  const sorted = [...points].sort((a, b) => a[0] - b[0] || a[1] - b[1]);
  const chain = (all: Vec2[]) => {
    const hull: Vec2[] = [];
    const turnsRight = ([x, y]: Vec2) => {
      const [a, b] = hull.slice(-2);
      return (b[0] - a[0]) * (y - a[1]) <= (b[1] - a[1]) * (x - a[0]);
    };
    for (const p of all) {
      while (hull.length > 1 && turnsRight(p)) hull.pop();
      hull.push(p);
    }
    return hull.slice(0, -1);
  };
  return [...chain(sorted), ...chain(sorted.reverse())];
}
