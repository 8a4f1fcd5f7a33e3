// Where curves cross: exactly for lines, circles and arcs, between sampled points for all others.
import { boxesMeet, boxOf } from '../../../base/box2';
import { isInReach } from '../../../base/space';
import type { Vec2 } from '../../../base/vec';
import { add, areParallel, crs, dist, dot, len, mul, perp, sub, unit } from '../../../base/vec2';
import { isRound, polylinesOf } from '../curves';
import type { SketchEntity } from '../types';
import { nearestOn } from './nearest';
import { paramOn } from './nearest';

/** A crossing of two segments, with its place along each from 0 to 1. */
export interface SegmentHit {
  p: Vec2;
  t: number;
  u: number;
}

/** Ends and points nearer than this are one. */
export const SAME = 1e-5;

export const near = (p: Vec2, q: Vec2): boolean => dist(p, q) < SAME;

function crossing(a: Vec2, b: Vec2, c: Vec2, d: Vec2): SegmentHit | null {
  const r = sub(b, a);
  const s = sub(d, c);
  if (areParallel(r, s)) return null;
  const den = crs(r, s);
  const t = crs(sub(c, a), s) / den;
  const p = add(a, mul(r, t));
  return isInReach(p) ? { p, t, u: crs(sub(c, a), r) / den } : null;
}

export function segInt(a: Vec2, b: Vec2, c: Vec2, d: Vec2): SegmentHit | null {
  const hit = crossing(a, b, c, d);
  const inside = (t: number) => t >= -1e-9 && t <= 1 + 1e-9;
  return hit && inside(hit.t) && inside(hit.u) ? hit : null;
}

/** Where two infinite lines cross, each given by two points. */
export const lineLineInf = (a: Vec2, b: Vec2, c: Vec2, d: Vec2): Vec2 | null =>
  crossing(a, b, c, d)?.p ?? null;

/** All points where the infinite line or the whole circle of each meet; null for other kinds. */
export function wholeCrossings(e: SketchEntity, o: SketchEntity): Vec2[] | null {
  if (e.t === 'line' && o.t === 'line') {
    const p = lineLineInf(e.a, e.b, o.a, o.b);
    return p ? [p] : [];
  }
  if (e.t === 'line' && isRound(o)) {
    const d = unit(sub(e.b, e.a));
    const foot = add(e.a, mul(d, dot(sub(o.c, e.a), d)));
    return aside(foot, d, o.r, dist(foot, o.c));
  }
  if (o.t === 'line' && isRound(e)) return wholeCrossings(o, e);
  if (!isRound(e) || !isRound(o)) return null;
  const between = sub(o.c, e.c);
  const apart = len(between);
  if (apart < 1e-9) return [];
  const along = (e.r ** 2 - o.r ** 2 + apart ** 2) / (2 * apart);
  const u = unit(between);
  return aside(add(e.c, mul(u, along)), perp(u), e.r, Math.abs(along));
}

/** The points of a circle of radius `r` on a line that passes its centre at `distance`, beside the foot. */
function aside(foot: Vec2, direction: Vec2, r: number, distance: number): Vec2[] {
  if (distance > r + SAME) return [];
  // Curves that are meant to touch miss each other, or overlap, by what the solver leaves.
  if (distance > r - 1e-8) return [foot];
  const h = Math.sqrt(r * r - distance * distance);
  return [add(foot, mul(direction, -h)), add(foot, mul(direction, h))];
}

/** The exact crossing of two curves that is nearest to an approximate one. */
export function refine(e: SketchEntity, o: SketchEntity, p: Vec2): Vec2 {
  const [first, second] = wholeCrossings(e, o) ?? [];
  if (!second) return first ?? p;
  return dist(second, p) < dist(first, p) ? second : first;
}

/** Where a curve crosses or touches the others; in the order of the list, then along the curve. */
export function intersectionsOn(e: SketchEntity, ents: SketchEntity[]): Vec2[] {
  const found: Vec2[] = [];
  for (const o of ents) {
    if (o === e || o.t === 'point') continue;
    for (const p of crossingsOf(e, o)) if (!found.some(other => near(other, p))) found.push(p);
  }
  return found;
}

function crossingsOf(e: SketchEntity, o: SketchEntity): Vec2[] {
  const whole = wholeCrossings(e, o);
  if (!whole) return sampledCrossings(e, o);
  const isOn = (curve: SketchEntity, p: Vec2) => near(nearestOn(curve, p)!, p);
  return whole.filter(p => isOn(e, p) && isOn(o, p)).sort((p, q) => paramOn(e, p) - paramOn(e, q));
}

function sampledCrossings(e: SketchEntity, o: SketchEntity): Vec2[] {
  const found: Vec2[] = [];
  const others = polylinesOf(o, 2).map(pts => ({ pts, box: boxOf(pts, SAME) }));
  for (const pts of polylinesOf(e, 2))
    for (let i = 0; i + 1 < pts.length; i++) {
      const box = boxOf([pts[i], pts[i + 1]]);
      for (const other of others) {
        if (!boxesMeet(box, other.box)) continue;
        for (let j = 0; j + 1 < other.pts.length; j++) {
          const hit = segInt(pts[i], pts[i + 1], other.pts[j], other.pts[j + 1]);
          if (hit) found.push(hit.p);
        }
      }
    }
  return found;
}
