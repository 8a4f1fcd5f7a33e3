// Between the screen and the sketch plane, and what of the sketch lies near a pixel.
import { Matrix4, Vector3 } from 'three';
import type { Vec2, Vec3 } from '../../../base/vec';
import { planeY } from '../../../engine/kernel/planes';
import type { PlaneFrame } from '../../../engine/kernel/types';
import {
  type ArcEntity,
  type CircleEntity,
  entPt,
  isRound,
  pointKeys,
  polyOf,
  type SketchEntity,
  type SketchPointRef,
} from '../../../engine/sketchcore';
import { projector, segDist2 } from '../../../viewer';
import type { SeenSketch, SketchEditor } from '../sketch-editor';
import type { CurveHit, PointHit } from '../types';

/** Takes points of a sketch to the world. */
export const planeMatrix = (plane: PlaneFrame): Matrix4 =>
  new Matrix4()
    .makeBasis(new Vector3(...plane.x), new Vector3(...planeY(plane)), new Vector3(...plane.n))
    .setPosition(...plane.o);

type ToPage = (p: ArrayLike<number>) => Vec3;

/** Maps points of the sketch to page pixels and their depth. Good until the view moves. */
export function toPage(s: Pick<SeenSketch, 'plane' | 'v'>): ToPage {
  const { left, top } = s.v.renderer.domElement.getBoundingClientRect();
  const project = projector(s.v, planeMatrix(s.plane!));
  return p => {
    const at = project(p[0], p[1], p[2] ?? 0);
    at[0] += left;
    at[1] += top;
    return at;
  };
}

const scr = (s: SeenSketch, p: Vec2): Vec3 => toPage(s)(p);

/** The point of the sketch plane under a pixel; null when its ray misses the plane. */
export function localAt(s: Pick<SeenSketch, 'plane' | 'v'>, x: number, y: number): Vec2 | null {
  const { plane } = s;
  if (!plane) return null;
  const { origin, direction } = s.v.setRay(x, y);
  const n = new Vector3(...plane.n);
  const off = new Vector3(...plane.o).sub(origin);
  const towards = direction.dot(n);
  const t = off.dot(n) / towards;
  if (Math.abs(towards) < 1e-9 || !(t > 0)) return null;
  off.negate().addScaledVector(direction, t);
  return [off.dot(new Vector3(...plane.x)), off.dot(new Vector3(...planeY(plane)))];
}

interface SketchPoint {
  ref: SketchPointRef;
  p: Vec2;
}

/** The origin, then the named points of every curve. */
export function allPoints(s: Pick<SeenSketch, 'ents'>): SketchPoint[] {
  const points: SketchPoint[] = [{ ref: { e: 'O', k: 'p' }, p: [0, 0] }];
  for (const e of s.ents) for (const k of pointKeys(e)) points.push({ ref: { e: e.id, k }, p: entPt(e, k)! });
  return points;
}

/** Pixels within which a click means a point or a curve. */
export const REACH = 8;

export function pointAt(
  s: SeenSketch,
  x: number,
  y: number,
  reach = REACH,
  fits: (ref: SketchPointRef) => boolean = () => true,
): PointHit | null {
  const page = toPage(s);
  let best: PointHit | null = null;
  for (const point of allPoints(s)) {
    const at = page(point.p);
    const d = Math.hypot(at[0] - x, at[1] - y);
    if (d < (best?.d ?? reach) && fits(point.ref)) best = { ...point, d };
  }
  return best;
}

export function curveAt(
  s: SeenSketch,
  x: number,
  y: number,
  reach = REACH,
  except?: Set<string>,
): CurveHit | null {
  const page = toPage(s);
  let best: CurveHit | null = null;
  for (const e of s.ents) {
    const within = best?.d ?? reach;
    if (except?.has(e.id) || (isRound(e) && isBeside(e, page, x, y, within))) continue;
    const d = pixelsTo(sampled(e), page, x, y);
    if (d < within) best = { id: e.id, d };
  }
  return best;
}

/** Whether even the square around a circle or an arc lies farther from a place of the page than `reach`. */
function isBeside(
  { c, r }: CircleEntity | ArcEntity,
  page: ToPage,
  x: number,
  y: number,
  reach: number,
): boolean {
  let [left, right, above, below] = [true, true, true, true];
  for (let i = 0; i < 4; i++) {
    const at = page([c[0] + (i & 1 ? r : -r), c[1] + (i & 2 ? r : -r)]);
    if (!(at[2] < 1)) return false; // behind the camera it could be seen anywhere
    left &&= at[0] < x - reach;
    right &&= at[0] > x + reach;
    above &&= at[1] < y - reach;
    below &&= at[1] > y + reach;
  }
  return left || right || above || below;
}

/** What a click would select: the point under it, else the curve. */
export function keyAt(s: SeenSketch, x: number, y: number): string | null {
  const point = pointAt(s, x, y);
  return point ? `${point.ref.e}|${point.ref.k}` : (curveAt(s, x, y)?.id ?? null);
}

function pixelsTo(pts: Vec2[], page: ToPage, x: number, y: number): number {
  if (!pts.length) return Infinity;
  let a = page(pts[0]);
  if (pts.length === 1) return Math.hypot(a[0] - x, a[1] - y);
  let best = Infinity;
  for (let i = 1; i < pts.length; i++) {
    const b = page(pts[i]);
    best = Math.min(best, segDist2(x, y, a, b).d);
    a = b;
  }
  return best;
}

const samples = new WeakMap<SketchEntity, { as: string; pts: Vec2[] }>();

/** A curve's polyline, kept while the curve stays as it is. Solver and drags change it in place. */
export function sampled(e: SketchEntity): Vec2[] {
  if (e.t === 'line') return [e.a, e.b];
  if (e.t === 'text') return polyOf(e); // also waits for its font
  const as = JSON.stringify(e);
  let kept = samples.get(e);
  if (kept?.as !== as) samples.set(e, (kept = { as, pts: polyOf(e) }));
  return kept!.pts;
}

/** Whether a place of the page is on the square that switches a chain between lines and arcs. */
export function onHandle(
  s: SeenSketch & Pick<SketchEditor, 'tool' | 'handlePos'>,
  x: number,
  y: number,
): boolean {
  if (s.tool !== 'line' || !s.handlePos) return false;
  const [hx, hy] = scr(s, s.handlePos);
  return Math.abs(x - hx) <= 28 && Math.abs(y - hy) <= 28;
}
