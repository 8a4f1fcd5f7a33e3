// The outline of a thick pen drawn along a polyline, with round ends.
import type { Vec2 } from '../../../base/vec';
import { add, dot, mul, perp, sub, unit } from '../../../base/vec2';

const CAP_POINTS = 7;
/** The longest mitre, in half widths, is the inverse of this. */
const SHARPEST = 0.3;

/** Whether the polyline has a corner at which its stroke would be thinner than the pen. */
export const turnsSharply = (points: readonly Vec2[]): boolean =>
  points.some((p, i) => {
    if (!i || i === points.length - 1) return false;
    const [into, out] = [unit(sub(p, points[i - 1])), unit(sub(points[i + 1], p))];
    // Of half the turn the cosine.
    return Math.sqrt(Math.max(0, 1 + dot(into, out)) / 2) < SHARPEST;
  });

export function strokePoly(points: readonly Vec2[], half: number): Vec2[] {
  const pts = points.filter((p, i) => !i || Math.hypot(...sub(p, points[i - 1])) > 1e-6);
  if (pts.length < 2) throw new Error('The curve is too short');
  const lefts = pts.slice(1).map((p, i) => perp(unit(sub(p, pts[i]))));
  const sides = pts.map((p, i) => {
    const before = lefts[Math.max(0, i - 1)];
    const after = lefts[Math.min(lefts.length - 1, i)];
    const both = add(before, after);
    // Where the line doubles back there is no mitre.
    const mitre = Math.hypot(...both) > 1e-9 ? unit(both) : after;
    const out = mul(mitre, half / Math.max(SHARPEST, dot(mitre, after)));
    return { left: add(p, out), right: sub(p, out) };
  });
  const [first, last] = [sides[0], sides[sides.length - 1]];
  return [
    ...sides.map(s => s.left),
    ...cap(pts[pts.length - 1], last.left, half),
    ...sides.map(s => s.right).reverse(),
    ...cap(pts[0], first.right, half),
  ];
}

/** Half a turn clockwise about `c`, without its ends. */
function cap(c: Vec2, from: Vec2, half: number): Vec2[] {
  const start = Math.atan2(from[1] - c[1], from[0] - c[0]);
  return Array.from({ length: CAP_POINTS }, (_, k) => {
    const a = start - ((k + 1) * Math.PI) / (CAP_POINTS + 1);
    return [c[0] + half * Math.cos(a), c[1] + half * Math.sin(a)];
  });
}
