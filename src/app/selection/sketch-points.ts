// Points of sketches that a command can take: placed ones, and on sketches in view also the ends,
// corners and centres of curves.
import { dot, scale, type Vec3 } from '../../base/vec';
import { toWorld } from '../../engine/kernel/planes';
import type { PlaneFrame } from '../../engine/kernel/types';
import { entPt, pointKeys } from '../../engine/sketchcore/points';
import { sketchPoints as overlayPoints } from '../display/overlay';
import { A } from '../state';
import { faceItemAtPoint } from './items';
import type { SelectionItem } from './types';

type PointItem = Extract<SelectionItem, { kind: 'point' }>;
type SketchPoint = Required<Pick<PointItem, 'point' | 'on'>> & { plane: PlaneFrame };

export function sketchPoints(): SketchPoint[] {
  const found = new Map<string, SketchPoint>();
  for (const [sketch, { feature, plane }] of Object.entries(A.result.sketches)) {
    const inView = !A.hideAllSketches && !A.hidden.sketches.has(sketch);
    for (const entity of feature.entities) {
      if (entity.t === 'text' || !(inView || entity.t === 'point')) continue;
      for (const k of pointKeys(entity)) {
        const point = toWorld(plane, entPt(entity, k)!);
        const place = point.map(v => v.toFixed(4)).join();
        if (!found.has(place) || entity.t === 'point')
          found.set(place, { point, plane, on: { sketch, e: entity.id, k } });
      }
    }
  }
  return [...found.values()];
}

overlayPoints.fill(sketchPoints);

const REACH = 8; // pixels

export function sketchPointAt(x: number, y: number): PointItem | null {
  let best: SketchPoint | undefined;
  let reach = REACH;
  for (const one of sketchPoints()) {
    const [px, py] = A.viewer.toScreen(one.point);
    const off = Math.hypot(px - x, py - y);
    if (off < reach) [best, reach] = [one, off];
  }
  return best ? { kind: 'point', body: null, point: best.point, normal: outward(best), on: best.on } : null;
}

/** A sketch may lie on a face with its back to the body. */
function outward({ point, plane }: SketchPoint): Vec3 {
  const n = faceItemAtPoint(point)?.normal;
  return n && dot(n, plane.n) < 0 ? scale(plane.n, -1) : plane.n;
}
