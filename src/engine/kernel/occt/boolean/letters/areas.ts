// Flat areas with holes, each as its outlines.
import { boxesMeet, boxOf } from '../../../../../base/box2';
import { inPoly } from '../../../../../base/polygon';
import type { Vec2 } from '../../../../../base/vec';
import { crs, sub } from '../../../../../base/vec2';

/**
 * The outer ring has to come first: `areasMeet` compares only the boxes of the first rings.
 */
export type Area = readonly Vec2[][];

/**
 * Counts the rings around the point: one means it lies in the area, two that it lies in a hole,
 * three on an island in that hole.
 */
export const isWithin = (p: Vec2, area: Area): boolean => area.filter(ring => inPoly(p, ring)).length % 2 > 0;

/** Whether a line runs through an area. */
export const runsThrough = ([p, q]: readonly [Vec2, Vec2], area: Area): boolean =>
  isWithin(p, area) || area.some(ring => crosses(p, q, ring));

/** Whether two areas have anything in common. */
export function areasMeet(a: Area, b: Area): boolean {
  if (!boxesMeet(boxOf(a[0]), boxOf(b[0]))) return false;
  // One corner of each ring is enough: a ring that crosses no outline of the other area lies
  // wholly inside or outside it. Crossings are looked for next.
  if (a.some(([p]) => isWithin(p, b)) || b.some(([p]) => isWithin(p, a))) return true;
  return a.some(ring => ring.some((p, i) => b.some(other => crosses(p, ring[(i + 1) % ring.length], other))));
}

function crosses(p: Vec2, q: Vec2, ring: readonly Vec2[]): boolean {
  const side = (a: Vec2, b: Vec2, c: Vec2) => crs(sub(b, a), sub(c, a)) > 0;
  return ring.some((a, i) => {
    const b = ring[(i + 1) % ring.length];
    return side(a, b, p) !== side(a, b, q) && side(p, q, a) !== side(p, q, b);
  });
}
