// Points of sketches that a command can take: placed ones, and on sketches in view also the ends,
// corners and centres of curves.
import { dot, m4Dir, m4I, m4Pt, scale, sub, type Vec3 } from '../../base/vec';
import { toWorld } from '../../engine/kernel/planes';
import type { BuiltSketch, PlaneFrame } from '../../engine/kernel/types';
import { entPt, pointKeys } from '../../engine/sketchcore/points';
import { bodyUnder } from '../display/displayed-body';
import { sketchPoints as overlayPoints } from '../display/overlay';
import { A } from '../state';
import { faceItemAtPoint, pickAt } from './items';
import type { SelectionItem } from './types';

type PointItem = Extract<SelectionItem, { kind: 'point' }>;
/** `seen` and `up` are where a driven part shows the point, and which way its sketch looks there. */
type SketchPoint = { p: Vec3; seen: Vec3; up: Vec3; plane: PlaneFrame; on: PointItem['on']; inView: boolean };

/** Those of sketches that the open command comes after, each place once. */
function sketchPoints(): SketchPoint[] {
  const edited = A.features.findIndex(f => f.id === A.cmd?.editId);
  const before = edited < 0 ? A.features : A.features.slice(0, edited);
  const found = new Map<string, SketchPoint>();
  for (const one of before.flatMap(f => pointsOn(A.result.sketches[f.id]))) {
    const place = one.p.map(v => v.toFixed(4)).join();
    if (!found.has(place)) found.set(place, one);
  }
  return [...found.values()];
}

function pointsOn(sketch: BuiltSketch | undefined): SketchPoint[] {
  if (!sketch) return [];
  const { feature, plane } = sketch;
  const inView = !A.hideAllSketches && !A.hidden.sketches.has(feature.id);
  const away = bodyUnder(feature.id)?.away ?? m4I();
  const up = m4Dir(away, plane.n);
  return feature.entities
    .filter(e => e.t === 'point' || (inView && e.t !== 'text'))
    .flatMap(e =>
      pointKeys(e).map(k => {
        const p = toWorld(plane, entPt(e, k)!);
        return { p, seen: m4Pt(away, p), up, plane, on: { sketch: feature.id, e: e.id, k }, inView };
      }),
    );
}

overlayPoints.fill(() => sketchPoints().map(({ seen }) => ({ p: seen })));

const REACH = 8; // pixels

export function sketchPointAt(x: number, y: number): PointItem | null {
  let best: SketchPoint | undefined;
  let reach = REACH;
  for (const one of sketchPoints()) {
    const [px, py] = A.viewer.toScreen(one.seen);
    const off = Math.hypot(px - x, py - y);
    if (off < reach && (one.inView || !standsOff(one, x, y))) [best, reach] = [one, off];
  }
  return best ? { kind: 'point', body: null, point: best.p, normal: outward(best), on: best.on } : null;
}

/** Whether another face is clicked than the one that the point lies on. */
function standsOff({ seen, up }: SketchPoint, x: number, y: number): boolean {
  const hit = pickAt(x, y, { faces: true });
  return !!hit && Math.abs(dot(sub(hit.point.toArray() as Vec3, seen), up)) > 1;
}

/** A sketch may lie on a face with its back to the body. */
function outward({ p, plane }: SketchPoint): Vec3 {
  const n = faceItemAtPoint(p)?.normal;
  return n && dot(n, plane.n) < 0 ? scale(plane.n, -1) : plane.n;
}
