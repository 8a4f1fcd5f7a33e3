// Edges and silhouettes as polylines in the view, with their heights towards the viewer.
import { clamp } from '../../base/numbers';
import { add, cross, dot, len, norm, scale, sub, type Vec2, type Vec3 } from '../../base/vec';
import { dist, normAng, TAU } from '../../base/vec2';
import { facesViewer, sidesOf, toView } from './frame';
import { silhouettes } from './silhouettes';
import type { Arc, ProjectionBody, ViewFrame } from './types';

export interface Curve {
  pts: Vec2[];
  heights: number[];
  /** Those of its points that can be measured from. */
  corners: Set<Vec2>;
  drawn: boolean;
  /** Circles behind each other have the same chords. */
  round: boolean;
}

/** In pixels. Shorter pieces of a silhouette are facets of a curve, and their ends mean nothing. */
const STRAIGHT = 20;

/** Seen along the surface, the border of two that run on into each other is an outline. */
const isOutline = (tangent: Vec3[], dir: Vec3) => tangent.every(n => Math.abs(dot(n, dir)) < 1e-3);

/** With `short`, tangent edges are drawn by so much shorter at each end: not at all where nothing is left of them. */
export function curvesOf(body: ProjectionBody, frame: ViewFrame, pixel: number, short = 0): Curve[] {
  const curve = (points: Vec3[], corners: number[], drawn = true, round = false): Curve => {
    const pts = points.map(p => toView(frame, p));
    const heights = points.map(p => dot(sub(p, frame.center), frame.dir));
    return { pts, heights, corners: new Set(corners.map(i => pts.at(i)!)), drawn, round };
  };
  const edges = (body.edges ?? []).flatMap(({ pts, arc, smooth, tangent }) => {
    const [points, corners] = arc ? sampleArc(arc, pts[0], frame, pixel) : [pts, [0, -1]];
    const isShort = !!short && !!tangent && !isOutline(tangent, frame.dir);
    const whole = curve(points, corners, !smooth && !isShort, !!arc);
    const left =
      isShort && !smooth ? (arc?.closed && short < Infinity ? points : shortened(points, short)) : [];
    return left.length > 1 ? [whole, curve(left, [], true, !!arc)] : [whole];
  });
  const outlines = silhouettes(body, frame.dir).map(({ pts, exact }) => {
    const long = dist(toView(frame, pts[0]), toView(frame, pts[1])) > STRAIGHT * pixel;
    return curve(pts, !edges.length || (exact && long) ? [0, 1] : []);
  });
  return [...edges, ...outlines];
}

/** Of a line that is not much longer than what goes off, the middle third is left. */
function shortened(points: Vec3[], by: number): Vec3[] {
  if (by === Infinity) return [];
  const steps = points.slice(1).map((p, i) => len(sub(p, points[i])));
  const length = steps.reduce((sum, step) => sum + step, 0);
  const [from, to] = [Math.min(by, length / 3), length - Math.min(by, length / 3)];
  const left: Vec3[] = [];
  let at = 0;
  steps.forEach((step, i) => {
    const on = (place: number) => add(points[i], scale(sub(points[i + 1], points[i]), (place - at) / step));
    if (at <= from && from < at + step) left.push(on(from));
    if (at + step > from && at + step < to) left.push(points[i + 1]);
    if (at < to && to <= at + step) left.push(on(to));
    at += step;
  });
  return left;
}

/** The steps are counted from a direction of the view, so that circles behind each other get the same chords. */
function sampleArc(arc: Arc, start: Vec3, frame: ViewFrame, pixel: number): [Vec3[], corners: number[]] {
  const { o, n, r, sweep } = arc;
  const facing = facesViewer(arc, frame.dir);
  const u = norm(sub(start, o));
  const v = cross(n, u);
  const zero = facing ? frame.right : sub(sidesOf(arc, frame.dir)[0], o);
  const from = normAng(Math.atan2(dot(zero, v), dot(zero, u)));
  // A chord lies a tenth of a pixel inside its arc.
  const half = 2 * clamp(Math.ceil(TAU / 4 / Math.sqrt((0.8 * pixel) / r)), 12, 90);
  const step = Math.PI / half;
  const at = (angle: number) => add(o, add(scale(u, r * Math.cos(angle)), scale(v, r * Math.sin(angle))));
  const points = [at(0)];
  const corners = arc.closed && !facing ? [] : [0, -1];
  for (let i = -2 * half; from + i * step < sweep + 1e-6; i++) {
    const angle = from + i * step;
    if (angle < -1e-6) continue;
    if (angle > 1e-6) points.push(at(angle));
    if (!facing && i % half === 0) corners.push(points.length - 1);
    if (angle > sweep - 1e-6) return [points, corners];
  }
  return [[...points, at(sweep)], corners];
}
