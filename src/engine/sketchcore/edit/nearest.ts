import type { Vec2 } from '../../../base/vec';
import { add, dist, mul, onSegment, sub, unit } from '../../../base/vec2';
import { arcPts, polylinesOf } from '../curves';
import type { SketchEntity } from '../types';
import { dot, normAng } from '../../../base/vec2';
import { arcSweep, isRound } from '../curves';

/** The point of a curve that is nearest to another; null for what has no length. */
export function nearestOn(e: SketchEntity, p: Vec2): Vec2 | null {
  if (e.t === 'line') return onSegment(p, e.a, e.b);
  if (e.t === 'circle' || (e.t === 'arc' && paramOn(e, p) <= 1)) return add(e.c, mul(unit(sub(p, e.c)), e.r));
  if (e.t === 'arc') {
    const ends = arcPts(e);
    return dist(ends.s, p) < dist(ends.e, p) ? ends.s : ends.e;
  }
  let best: Vec2 | null = null;
  let least = Infinity;
  for (const pts of polylinesOf(e))
    for (let i = 0; i + 1 < pts.length; i++) {
      const foot = onSegment(p, pts[i], pts[i + 1]);
      const d = dist(foot, p);
      if (d >= least) continue;
      least = d;
      best = foot;
    }
  return best;
}

/** How far along a curve a point lies: a fraction, or the angle on a circle. */
export function paramOn(e: SketchEntity, p: Vec2): number {
  if (e.t === 'line') {
    const d = sub(e.b, e.a);
    return dot(sub(p, e.a), d) / (dot(d, d) || 1);
  }
  if (!isRound(e)) return 0;
  const angle = Math.atan2(p[1] - e.c[1], p[0] - e.c[0]);
  return e.t === 'circle' ? normAng(angle) : normAng(angle - e.a0) / arcSweep(e);
}
