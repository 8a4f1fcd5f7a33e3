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

export const closed = (pts: Vec2[]): Vec2[] => (pts.length > 1 ? [...pts, pts[0]] : []);

export const spread = (pts: Points, z: number) => pts.flatMap(p => [p[0], p[1], (p[2] ?? 0) + z]);

export const lineGeometry = (pts: Points, z = 0): LineGeometry =>
  new LineGeometry().setPositions(spread(pts, z));
