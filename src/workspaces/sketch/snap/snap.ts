// Where a click of a create tool lands: on what is there, else on the grid and in line with other points.
import type { Vec2 } from '../../../base/vec';
import { entPt, nearestOn } from '../../../engine/sketchcore';
import { gridStep } from '../grid';
import type { Making, SeenSketch, SketchEditor } from '../sketch-editor';
import type { SnapResult } from '../types';
import { curveAt, localAt, pointAt, toPage } from './hits';

/** Pixels within which each kind catches the pointer. */
const REACH = { point: 10, mid: 8, curve: 7, align: 7 };

type Snapping = Making & Pick<SketchEditor, 'snapGrid' | 'inferPts'>;

/**
 * Tries the candidates from most to least specific and returns the first that catches, so an
 * endpoint within 10 pixels wins even over a curve right under the pointer. Null means only that
 * the pointer's ray misses the sketch plane.
 */
export function snap(s: Snapping, x: number, y: number): SnapResult | null {
  const raw = localAt(s, x, y);
  if (!raw) return null;
  const point = pointAt(s, x, y, REACH.point);
  if (point) return { p: point.p, kind: 'point', ref: point.ref };
  const middle = midpointAt(s, x, y);
  if (middle) return middle;
  const curve = curveAt(s, x, y, REACH.curve);
  const on = curve && nearestOn(s.E(curve.id)!, raw);
  if (on) return { p: on, kind: 'on', on: curve.id };
  return freePoint(s, raw);
}

/**
 * Takes the first line in sketch order whose midpoint is within reach, not the nearest one.
 */
function midpointAt(s: SeenSketch, x: number, y: number): SnapResult | null {
  const page = toPage(s);
  for (const e of s.ents) {
    if (e.t !== 'line') continue;
    const p = entPt(e, 'm')!;
    const at = page(p);
    if (Math.hypot(at[0] - x, at[1] - y) < REACH.mid) return { p, kind: 'mid', mid: e.id };
  }
  return null;
}

function freePoint(s: Snapping, raw: Vec2): SnapResult {
  const half = gridStep(s) / 2;
  // With a grid step of 2 the half step is 1, so 3.4 goes to 3 and -0.6 to -1.
  const onGrid = (v: number) => Math.round(v / half) * half + 0; // no negative zero
  const p: Vec2 = s.snapGrid ? [onGrid(raw[0]), onGrid(raw[1])] : [...raw];
  const near = REACH.align * s.v.pixelSize();
  const last = s.clicks.at(-1)?.p;
  const found: { h?: Vec2; v?: Vec2 } = {};
  // Order is priority: for each axis the first point that fits is kept, so the last click beats
  // the chain's start and both beat remembered points. Distances are taken from the raw place, not
  // the rounded one.
  for (const from of [last, s.making.chain?.from, ...s.inferPts]) {
    if (!from) continue;
    const dx = Math.abs(raw[0] - from[0]);
    const dy = Math.abs(raw[1] - from[1]);
    if (!found.h && dy <= near && dx > near) found.h = from;
    if (!found.v && dx <= near && dy > near) found.v = from;
  }
  // Alignment overrides the grid on its own axis only; the other coordinate stays where the grid
  // or pointer put it.
  if (found.h) p[1] = found.h[1];
  if (found.v) p[0] = found.v[0];
  const infer = (['h', 'v'] as const).flatMap(axis => (found[axis] ? [{ from: found[axis], axis }] : []));
  // Compared by identity, so a remembered point with equal coordinates does not count as the last
  // click.
  const own = last && infer.find(({ from }) => from === last);
  return { p, kind: own ? own.axis : infer.length ? 'infer' : 'grid', infer };
}

/** Remembers a point that the pointer passed over, so that new points align with it. */
export function rememberInfer(s: Pick<SketchEditor, 'inferPts'>, p: Vec2): void {
  const same = (q: Vec2) => Math.abs(q[0] - p[0]) <= 1e-9 && Math.abs(q[1] - p[1]) <= 1e-9;
  // The newest comes first and three are kept; a point already held keeps its place.
  if (!s.inferPts.some(same)) s.inferPts = [p, ...s.inferPts].slice(0, 3);
}
