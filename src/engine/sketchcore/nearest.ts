import type { Vec2 } from '../../base/vec';
import { add, dot, len, mul, normAng, polar, sub } from '../../base/vec2';
import { arcPts, arcSweep, polyOf } from './curves';
import type { SketchEntity } from './types';

function onSegment(p: Vec2, a: Vec2, b: Vec2): Vec2 {
  const d = sub(b, a);
  const dd = dot(d, d);
  return add(a, mul(d, dd ? Math.min(1, Math.max(0, dot(sub(p, a), d) / dd)) : 0));
}

/** The point of a curve nearest to `p`; undefined for what has no curve. */
export function nearestOn(e: SketchEntity, p: Vec2): Vec2 | undefined {
  if (e.t === 'line') return onSegment(p, e.a, e.b);
  if (e.t === 'circle' || e.t === 'arc') {
    const d = sub(p, e.c);
    if (e.t === 'circle' && !len(d)) return [...e.c];
    const angle = Math.atan2(d[1], d[0]);
    if (e.t === 'circle' || normAng(angle - e.a0) <= arcSweep(e)) return polar(e.c, e.r, angle);
    const ends = arcPts(e);
    return len(sub(p, ends.s)) < len(sub(p, ends.e)) ? ends.s : ends.e;
  }
  const pts = polyOf(e);
  let best: Vec2 | undefined;
  for (let i = 1; i < pts.length; i++) {
    const q = onSegment(p, pts[i - 1], pts[i]);
    if (!best || len(sub(p, q)) < len(sub(p, best))) best = q;
  }
  return best;
}
