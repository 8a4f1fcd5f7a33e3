// A spline of a drawing as a curve of a sketch.
import { SAME_IN_DRAWINGS } from '../../base/same-point';
import type { Vec2 } from '../../base/vec';
import { dist } from '../../base/vec2';
import { spansOf } from '../sketchcore/curves';
import type { SplineEntity } from '../sketchcore/types';
import { splineBasis, splinePoly } from './curves';
import type { Spline } from './types';

const meet = (a: Vec2, b: Vec2) => dist(a, b) < SAME_IN_DRAWINGS;

/** Exact where sketches have such a curve. They have no weights and no higher degrees: then it runs through points. */
export function sketchSpline(e: Spline): Pick<SplineEntity, 't' | 'pts' | 'knots' | 'closed'> {
  const { ctrl, w = [] } = e;
  const isWeighted = w.length === ctrl.length && w.some(one => Math.abs(one - w[0]) > 1e-9);
  if (ctrl.length > 1 && !isWeighted) {
    const { knots } = splineBasis(e);
    const spans = spansOf({ id: '', t: 'spline2', pts: ctrl, knots });
    if (spans)
      return { t: 'spline2', pts: ctrl, knots, closed: meet(spans[0][0], spans[spans.length - 1][3]) };
  }
  const pts = splinePoly(e);
  const closed = pts.length > 2 && meet(pts[0], pts[pts.length - 1]);
  return { t: 'spline', pts: closed ? pts.slice(0, -1) : pts, closed };
}
