// Points, segments and grids of the sheet and the board.
import type { Box2 } from '../../base/box2';
import { clamp, toRadians } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { add, crs, dist, dot, mul, sub } from '../../base/vec2';

export { inPoly as pointInPoly } from '../../base/polygon';

export const SCHEMATIC_GRID = 2.54;

/** Halves go up. */
export const snap = (value: number, step: number): number => Math.round(value / step) * step + 0;
export const snapPoint = (p: Vec2, step: number): Vec2 => [snap(p[0], step), snap(p[1], step)];

/** To the micrometre. */
export const round3 = (value: number): number => Math.round(value * 1000) / 1000 + 0;
export const roundPoint = (p: Vec2): Vec2 => [round3(p[0]), round3(p[1])];

export const placeOf = (item: { x: number; y: number }): Vec2 => [item.x, item.y];

export const near = (a: Vec2, b: Vec2, tolerance = 0.01): boolean =>
  Math.abs(a[0] - b[0]) < tolerance && Math.abs(a[1] - b[1]) < tolerance;

// biome-ignore format: cosine and sine
const QUARTERS: Vec2[] = [[1, 0], [0, 1], [-1, 0], [0, -1]];

/** Mirrored about the Y axis first, then turned. Quarter turns are exact, so pins in a row share their x or y. */
export function rotPt(p: Vec2, degrees: number, mirror = false): Vec2 {
  const x = mirror ? -p[0] : p[0];
  const [c, s] =
    degrees % 90 === 0
      ? QUARTERS[(degrees / 90) & 3]
      : [Math.cos(toRadians(degrees)), Math.sin(toRadians(degrees))];
  return [x * c - p[1] * s + 0, x * s + p[1] * c + 0];
}

export function pointOnSeg(p: Vec2, a: Vec2, b: Vec2, tolerance = 0.01): boolean {
  const length = dist(a, b);
  if (length < 1e-9) return near(p, a, tolerance);
  const t = dot(sub(p, a), sub(b, a)) / length ** 2;
  if (t < -tolerance / length || t > 1 + tolerance / length) return false;
  return dist(p, add(a, mul(sub(b, a), t))) < tolerance;
}

/** Where two segments cross; null for parallel ones, even when they overlap. */
export function segInter(a: Vec2, b: Vec2, c: Vec2, d: Vec2): Vec2 | null {
  const [r, s] = [sub(b, a), sub(d, c)];
  const den = crs(r, s);
  if (Math.abs(den) < 1e-12) return null;
  const t = crs(sub(c, a), s) / den;
  const u = crs(sub(c, a), r) / den;
  return t >= 0 && t <= 1 && u >= 0 && u <= 1 ? add(a, mul(r, t)) : null;
}

/** In plain numbers: the checks and the router call it by the million. */
export function pointSegDist(p: Vec2, a: Vec2, b: Vec2): number {
  const dx = b[0] - a[0];
  const dy = b[1] - a[1];
  const px = p[0] - a[0];
  const py = p[1] - a[1];
  const t = clamp((px * dx + py * dy) / (dx * dx + dy * dy || 1), 0, 1);
  return Math.sqrt((px - t * dx) ** 2 + (py - t * dy) ** 2);
}

export const segSegDist = (a: Vec2, b: Vec2, c: Vec2, d: Vec2): number =>
  segInter(a, b, c, d)
    ? 0
    : Math.min(pointSegDist(a, c, d), pointSegDist(b, c, d), pointSegDist(c, a, b), pointSegDist(d, a, b));

/** Calls `meet` once for every two boxes that come within `reach`, the lower index first. A sweep along x. */
export function forMeetingBoxes(boxes: Box2[], reach: number, meet: (i: number, j: number) => void): void {
  const order = boxes.map((_, i) => i).sort((i, j) => boxes[i][0] - boxes[j][0]);
  for (let at = 0; at < order.length; at++) {
    const i = order[at];
    const a = boxes[i];
    for (let next = at + 1; next < order.length; next++) {
      const j = order[next];
      const b = boxes[j];
      if (b[0] > a[2] + reach) break;
      if (b[1] <= a[3] + reach && a[1] <= b[3] + reach) meet(Math.min(i, j), Math.max(i, j));
    }
  }
}
