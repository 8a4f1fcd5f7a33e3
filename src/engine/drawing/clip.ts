// Polylines cut to what a broken view or a detail shows, and where two lines meet.
import type { Vec2 } from '../../base/vec';
import { add, crs, dot, mul, sub } from '../../base/vec2';

export const between = (a: Vec2, b: Vec2, t: number): Vec2 => (t === 1 ? b : add(a, mul(sub(b, a), t)));

/** `spans` answers the parts of a segment that stay, from 0 to 1 and in order. */
export function keepSpans(line: Vec2[], spans: (a: Vec2, b: Vec2) => Vec2[]): Vec2[][] {
  const pieces: Vec2[][] = [];
  let open = false;
  for (let i = 1; i < line.length; i++) {
    const [a, b] = [line[i - 1], line[i]];
    const kept = spans(a, b)
      .map(([from, to]) => [Math.max(0, from), Math.min(1, to)])
      .filter(([from, to]) => to > from);
    for (const [from, to] of kept) {
      if (!open || from > 0) pieces.push([between(a, b, from)]);
      pieces.at(-1)!.push(between(a, b, to));
    }
    open = kept.at(-1)?.[1] === 1;
  }
  return pieces;
}

/** What lies outside the band between `low` and `high` on an axis. */
export const clipSlab = (line: Vec2[], axis: 0 | 1, low: number, high: number): Vec2[][] =>
  keepSpans(line, (a, b): Vec2[] => {
    const way = b[axis] - a[axis];
    if (Math.abs(way) < 1e-9) return a[axis] > low + 1e-9 && a[axis] < high - 1e-9 ? [] : [[0, 1]];
    const [enter, leave] = [low, high].map(limit => (limit - a[axis]) / way).sort((p, q) => p - q);
    return [
      [0, enter],
      [leave, 1],
    ];
  });

export const clipPolylineToCircle = (line: Vec2[], c: Vec2, r: number): Vec2[][] =>
  keepSpans(line, (a, b): Vec2[] => {
    const [d, from] = [sub(b, a), sub(a, c)];
    const nearest = -dot(from, d) / dot(d, d);
    const half = Math.sqrt(nearest ** 2 - (dot(from, from) - r * r) / dot(d, d));
    return [[nearest - half, nearest + half]];
  });

/** How far along a-b and along p-q the two lines meet; null when they are parallel. */
export function crossing(a: Vec2, b: Vec2, p: Vec2, q: Vec2): Vec2 | null {
  const [d, e] = [sub(b, a), sub(q, p)];
  const det = crs(d, e);
  if (det * det <= 1e-12 * dot(d, d) * dot(e, e)) return null;
  return [crs(sub(p, a), e) / det, crs(sub(p, a), d) / det];
}

export function lineInter(a: Vec2, b: Vec2, p: Vec2, q: Vec2): Vec2 | null {
  const at = crossing(a, b, p, q);
  return at && between(a, b, at[0]);
}
