// Corners and edges of parts that lie in the sketch plane: what is drawn from them begins exactly there, not on the
// grid beside them.
import type { Vector3 } from 'three';
import { SAME_IN_SOLIDS } from '../../../base/same-point';
import type { Vec2 } from '../../../base/vec';
import { add, dist, mul, sub } from '../../../base/vec2';
import { flatCurves } from '../../../engine/kernel/features/flat-curves';
import { edgesOf, hashOf } from '../../../engine/kernel/occt';
import { toLocal3 } from '../../../engine/kernel/planes';
import type { KernelShape, PlaneFrame } from '../../../engine/kernel/types';
import { entPt, nearestOn, pointKeys, type SketchEntity } from '../../../engine/sketchcore';
import type { DisplayedBody } from '../../../viewer/types';
import type { SeenSketch } from '../sketch-editor';
import type { SnapResult } from '../types';
import { toPage } from './hits';

const known = new WeakMap<KernelShape, { plane: string; curves: SketchEntity[] }>();

/** The lines on the screen tell which edges to ask the kernel for: a large design has thousands elsewhere. */
function curvesInPlane({ shape, edges }: DisplayedBody, plane: PlaneFrame): SketchEntity[] {
  const key = JSON.stringify([plane.o, plane.x, plane.n]);
  const held = known.get(shape);
  if (held?.plane === key) return held.curves;
  const isNear = (p: Vector3) => Math.abs(toLocal3(plane, p.toArray())[2]) < SAME_IN_SOLIDS;
  const level = new Set(edges.filter(({ pts }) => pts.every(isNear)).map(({ id }) => id));
  const found = level.size && !shape.faceted ? edgesOf(shape).filter(edge => level.has(hashOf(edge))) : [];
  const curves = flatCurves(found, plane, { body: '' });
  known.set(shape, { plane: key, curves });
  return curves;
}

/** Driven parts are seen elsewhere. */
const inSight = ({ v, plane }: SeenSketch): SketchEntity[] =>
  v.bodies.flatMap(body => (plane && body.mesh.visible && !body.away ? curvesInPlane(body, plane) : []));

/** The nearest corner within so many pixels. */
export function modelCorner(s: SeenSketch, x: number, y: number, reach: number): SnapResult | null {
  const page = toPage(s);
  const corners = inSight(s).flatMap(e => (e.t === 'spline' ? [] : pointKeys(e).map(k => entPt(e, k)!)));
  const near = corners.map((p): [Vec2, number] => {
    const at = page(p);
    return [p, Math.hypot(at[0] - x, at[1] - y)];
  });
  const [best] = near.filter(([, d]) => d < reach).sort((a, b) => a[1] - b[1]);
  return best ? { p: best[0], kind: 'point' } : null;
}

/** On the nearest edge, but still in line with what the free point is in line with, or on the grid along the edge. */
export function modelEdge(s: SeenSketch, raw: Vec2, free: SnapResult, reach: number): SnapResult {
  const most = reach * s.v.pixelSize();
  const near = inSight(s).flatMap((e): { p: Vec2; off: number; e: SketchEntity }[] => {
    const p = nearestOn(e, raw);
    return p ? [{ p, off: dist(p, raw), e }] : [];
  });
  const [best] = near.filter(({ off }) => off < most).sort((a, b) => a.off - b.off);
  if (!best) return free;
  const held = (free.infer ?? []).map(({ axis }) => (axis === 'h' ? 1 : 0));
  const crossing = [...held, 0, 1]
    .map(k => meets(best.e, k, free.p[k]))
    .find(p => p && dist(p, raw) < 2 * most);
  return { p: crossing ?? best.p, kind: 'on' };
}

/** Where a straight edge crosses a level or an upright line. */
function meets({ t, a, b }: SketchEntity, k: number, at: number): Vec2 | undefined {
  const share = t === 'line' ? (at - a[k]) / (b[k] - a[k]) : -1;
  return share >= 0 && share <= 1 ? add(a, mul(sub(b, a), share)) : undefined;
}
