// The curves of a drawing as sketch entities, in millimetres.
import { unitMm } from '../../base/units';
import type { Vec2 } from '../../base/vec';
import { len, mul } from '../../base/vec2';
import type { SketchEntity } from '../sketchcore';
import { angleOf, isFullEllipse } from './curves';
import { layerNamed, nid } from './document';
import { explode } from './pieces';
import { sketchSpline } from './sketch-spline';
import { strokes } from './strokes';
import type { Draft, Shape } from './types';

const DEEPEST = 6;
/**
 * Roughly how many points of an elliptical arc are kept for the spline through them.
 */
const ARC_POINTS = 24;

/**
 * Calls itself for the parts of polylines and inserts. Ids are new throughout, so nothing here
 * links back to the drawing's entities.
 */
export function draftSketchEnts(D: Draft, ents: Shape[] = D.ents, depth = 0): SketchEntity[] {
  const k = unitMm(D.units);
  const mm = (p: Vec2) => mul(p, k);
  return ents.flatMap((e): SketchEntity | SketchEntity[] => {
    // Only a layer that exists and is off hides its entities; one that is not in the drawing
    // counts as on.
    if (layerNamed(D, e.layer || '0')?.on === false) return [];
    const id = nid();
    if (e.t === 'line') return { id, t: 'line', a: mm(e.a), b: mm(e.b) };
    if (e.t === 'circle') return { id, t: 'circle', c: mm(e.c), r: e.r * k };
    if (e.t === 'arc') return { id, t: 'arc', c: mm(e.c), r: e.r * k, a0: e.a0, a1: e.a1 };
    if (e.t === 'point') return { id, t: 'point', p: mm(e.p) };
    // At the depth limit an insert passes through the tests below and yields nothing, which ends
    // blocks that contain themselves.
    if (e.t === 'pline' || (e.t === 'insert' && depth < DEEPEST))
      return draftSketchEnts(D, explode(e, D), depth + 1);
    if (e.t === 'ellipse' && isFullEllipse(e))
      return {
        id,
        t: 'ellipse',
        c: mm(e.c),
        rx: len(e.mx) * k,
        ry: len(e.mx) * e.ratio * k,
        rot: angleOf(e.mx),
      };
    if (e.t === 'spline') {
      const curve = sketchSpline(e);
      return curve.pts.length > 1 ? { id, ...curve, pts: curve.pts.map(mm) } : [];
    }
    // Texts, hatches, dimensions and leaders have no sketch curve and end here; what goes on is an
    // ellipse that is not full.
    if (e.t !== 'ellipse') return [];
    const [all] = strokes(e, D);
    // With 100 points the step is 4, which keeps 0, 4, up to 96. The last point is added whatever
    // the step, so the curve ends where the arc does.
    const step = Math.max(1, Math.round(all.length / ARC_POINTS));
    const pts = all.filter((_, i) => i % step === 0 || i === all.length - 1).map(mm);
    return pts.length > 1 ? { id, t: 'spline', pts } : [];
  });
}
