// Lets a spline flow into a line, a circle or an arc: its last three fit points come to lie on that
// curve, so that both bend alike where they meet.
import type { Vec2 } from '../../../base/vec';
import { add, dist, dot, mul, normAng, perp, polar, sub, TAU, unit } from '../../../base/vec2';
import {
  type ArcEntity,
  type CircleEntity,
  distPtLine,
  type LineEntity,
  type SplineEntity,
} from '../../../engine/sketchcore';
import { addCons, farEnd } from '../edit';
import type { EditedSketch } from '../sketch-editor';

export type FlowTarget = LineEntity | CircleEntity | ArcEntity;

/** Where the new fit points lie, as parts of the distance to the next one. */
const STEPS = [0.12, 0.26];

export function flowInto(s: EditedSketch, spline: SplineEntity, into: FlowTarget): void {
  s.push();
  const { pts } = spline;
  const last = pts.length - 1;
  const atEnd = away(pts[last], into) < away(pts[0], into);
  const [p0, p1] = atEnd ? [pts[last], pts[last - 1]] : [pts[0], pts[1]];
  const span = dist(p1, p0) || 1;
  const made = STEPS.map(part => onward(into, p0, p1, part * span));
  if (atEnd) made.reverse();
  insertPoints(s, spline, atEnd ? last : 1, made);
  const first = atEnd ? last : 0;
  for (let i = first; i < first + 3; i++)
    addCons(s, 'coincident', [{ e: spline.id, k: `i${i}` }, { e: into.id }]);
  s.analyze();
}

const away = (p: Vec2, e: FlowTarget): number =>
  e.t === 'line' ? Math.abs(distPtLine(p, e)) : Math.abs(dist(p, e.c) - e.r);

/** The point at distance `d` from `p0` on the way that the curve would go on. */
function onward(e: FlowTarget, p0: Vec2, p1: Vec2, d: number): Vec2 {
  if (e.t === 'line') {
    const far = farEnd(e, p0);
    return add(p0, mul(unit(sub(far === e.a ? e.b : e.a, far)), d));
  }
  const out = sub(p0, e.c);
  const angle = Math.atan2(out[1], out[0]);
  const forward =
    e.t === 'arc' ? between(angle, e.a1) < between(angle, e.a0) : dot(sub(p1, p0), perp(out)) >= 0;
  return polar(e.c, e.r, angle + (forward ? d : -d) / e.r);
}

const between = (a: number, b: number): number => Math.min(normAng(a - b), TAU - normAng(a - b));

/** Everything that refers to the points behind the new ones still means the same points. */
function insertPoints(s: EditedSketch, spline: SplineEntity, at: number, made: Vec2[]): void {
  spline.pts.splice(at, 0, ...made);
  for (const c of s.cons)
    for (const r of c.refs) {
      if (r.e !== spline.id) continue;
      if (r.k === undefined) c.vals?.splice(2 * at, 0, ...made.flat());
      else if (Number(String(r.k).slice(1)) >= at) r.k = `i${Number(String(r.k).slice(1)) + made.length}`;
    }
}
