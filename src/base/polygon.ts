// Polygons and polylines as lists of points. A polygon's last point joins its first.
import type { Vec2 } from './vec';
import { dist } from './vec2';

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

/** The length of a polyline. */
export function polyLength(pts: readonly Vec2[]): number {
  let sum = 0;
  for (let i = 1; i < pts.length; i++) sum += dist(pts[i - 1], pts[i]);
  return sum;
}
