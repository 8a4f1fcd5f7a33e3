// A point on a curve that has no equation of its own: its distance from the curve's polyline.
import type { Vec2 } from '../../../base/vec';
import { add, dist, dot, mul, partOnSegment, perp, sub, unit } from '../../../base/vec2';
import { polyOf } from '../curves';
import { paramSlots } from '../points';
import type { SketchEntity } from '../types';
import { type Formula, formula } from './formulas';

const STEP = 1e-6;

/** Arguments: the point, then the numbers of the curve. */
export function onCurve(e: SketchEntity): Formula {
  const curve = structuredClone(e);
  const slots = paramSlots(curve);
  return formula([2, slots.length], (x, at, _v, g, derive) => {
    const p: Vec2 = [x[at[0]], x[at[1]]];
    slots.forEach(({ o, k }, i) => {
      o[k] = x[at[i + 2]];
    });
    const poly = polyOf(curve);
    g.fill(0, 0, slots.length + 2);
    if (poly.length < 2) return 1e9;
    const { d, segment, t } = nearest(poly, p);
    if (!derive) return d;

    const foot = pointAt(poly, segment, t);
    const away = d > 1e-9 ? unit(sub(p, foot)) : unit(perp(sub(poly[segment + 1], poly[segment])));
    g[0] = away[0];
    g[1] = away[1];
    slots.forEach(({ o, k }, i) => {
      if (!reaches(curve, i >> 1, segment)) return;
      const was = o[k];
      o[k] = was + STEP;
      g[i + 2] = -dot(away, sub(pointAt(polyOf(curve), segment, t), foot)) / STEP;
      o[k] = was;
    });
    return d;
  });
}

const pointAt = (poly: Vec2[], segment: number, t: number): Vec2 =>
  add(poly[segment], mul(sub(poly[segment + 1], poly[segment]), t));

function nearest(poly: Vec2[], p: Vec2): { d: number; segment: number; t: number } {
  let best = { d: Infinity, segment: 0, t: 0 };
  for (let i = 0; i + 1 < poly.length; i++) {
    const t = partOnSegment(p, poly[i], poly[i + 1]);
    const d = dist(p, pointAt(poly, i, t));
    if (d < best.d) best = { d, segment: i, t };
  }
  return best;
}

/** Whether a point of a spline can move this piece of it: a span follows only the points around it. */
function reaches(curve: SketchEntity, point: number, segment: number): boolean {
  if ((curve.t !== 'spline' && curve.t !== 'spline2') || curve.knots) return true;
  const span = Math.floor(segment / (curve.t === 'spline' ? 16 : 12));
  const n = curve.pts.length;
  return (point - span + 2 + n) % n <= 5;
}
