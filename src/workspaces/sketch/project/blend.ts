// Blend Curve: a smooth curve from the end of one curve to the end of another.
import type { Vec2 } from '../../../base/vec';
import { add, dist, mul, sub, unit } from '../../../base/vec2';
import { nid, polyOf, type SketchEntity } from '../../../engine/sketchcore';
import { toast } from '../../../ui/messages';
import type { SeenSketch } from '../sketch-editor';
import { curveAt, localAt } from '../snap/hits';
import { addTool } from '../tools/table';
import { addCurves, SAME } from './flatten';

interface CurveEnd {
  p: Vec2;
  /** Unit tangent, out of the curve. */
  t: Vec2;
}

const REACH = 12; // pixels

addTool('blendcurve', {
  click(s, { x, y }) {
    const end = endAt(s, x, y);
    if (!end) return toast('Click near the end of a line, arc or spline');
    const first: CurveEnd | undefined = s.toolState?.a;
    s.toolState = first ? null : { a: end };
    if (!first) return toast('Now click near the end of the second curve');
    const gap = dist(end.p, first.p);
    if (gap < SAME) return toast('Pick two different ends');
    const out = ({ p, t }: CurveEnd) => add(p, mul(t, gap / 3));
    const pts = [first.p, out(first), out(end), end.p];
    addCurves(s, [{ id: nid(), t: 'spline2', pts, closed: false, blend: true }]);
  },
});

/** A flat curve with two ends. */
const hasEnds = (e: SketchEntity): boolean => {
  if (e.t === 'point' || e.t === 'text' || e.t === 'curve3') return false;
  const pts = polyOf(e);
  return pts.length > 1 && dist(pts[0], pts[pts.length - 1]) > SAME;
};

function endAt(s: SeenSketch, x: number, y: number): CurveEnd | null {
  const others = new Set(s.ents.filter(e => !hasEnds(e)).map(e => e.id));
  const e = s.E(curveAt(s, x, y, REACH, others)?.id ?? '');
  const click = localAt(s, x, y);
  if (!e || !click) return null;
  const pts = polyOf(e, 16);
  const away = (p: Vec2) => dist(p, click);
  if (away(pts[0]) >= away(pts[pts.length - 1])) pts.reverse();
  const [p, next, third] = pts;
  // A curve bends between two samples: the third one tells how much.
  const t = third ? sub(add(mul(p, 3), third), mul(next, 4)) : sub(p, next);
  return { p, t: unit(t) };
}
