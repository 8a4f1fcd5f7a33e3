// The polylines that stand for curves on the screen.
import { LineGeometry } from 'three/addons/lines/LineGeometry.js';
import type { Vec2 } from '../../../base/vec';
import { polyOf, type SketchEntity, textPolys } from '../../../engine/sketchcore';

export type Points = ArrayLike<number>[];

/** The polylines that show a curve; a point has none. */
export function curveLines(e: SketchEntity): Vec2[][] {
  if (e.t === 'point') return [];
  const lines = e.t === 'text' ? textPolys(e).map(closed) : [polyOf(e)];
  return lines.filter(pts => pts.length > 1);
}

/** The polyline without points that lie closer than `least` to the one before. */
export function coarser(pts: Vec2[], least: number): Vec2[] {
  if (pts.length < 4) return pts;
  const last = pts.length - 1;
  let from = pts[0];
  return pts.filter((p, i) => {
    const rise = ((p as number[])[2] ?? 0) - ((from as number[])[2] ?? 0);
    const kept = !i || i === last || Math.hypot(p[0] - from[0], p[1] - from[1], rise) >= least;
    if (kept) from = p;
    return kept;
  });
}

export const closed = (pts: Vec2[]): Vec2[] => (pts.length > 1 ? [...pts, pts[0]] : []);

export const lineGeometry = (pts: Points): LineGeometry =>
  new LineGeometry().setPositions(pts.flatMap(p => [p[0], p[1], p[2] ?? 0]));
