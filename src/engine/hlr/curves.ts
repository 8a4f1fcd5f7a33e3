// Edges and silhouettes as polylines in the view, with their heights towards the viewer.
import { clamp } from '../../base/numbers';
import { add, cross, dot, norm, scale, sub, type Vec2, type Vec3 } from '../../base/vec';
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

export function curvesOf(body: ProjectionBody, frame: ViewFrame, pixel: number): Curve[] {
  const curve = (points: Vec3[], corners: number[], drawn = true, round = false): Curve => {
    const pts = points.map(p => toView(frame, p));
    const heights = points.map(p => dot(sub(p, frame.center), frame.dir));
    return { pts, heights, corners: new Set(corners.map(i => pts.at(i)!)), drawn, round };
  };
  const edges = (body.edges ?? []).map(({ pts, arc, smooth }) =>
    arc ? curve(...sampleArc(arc, pts[0], frame, pixel), !smooth, true) : curve(pts, [0, -1], !smooth),
  );
  const outlines = silhouettes(body, frame.dir).map(({ pts, exact }) => {
    const long = dist(toView(frame, pts[0]), toView(frame, pts[1])) > STRAIGHT * pixel;
    return curve(pts, !edges.length || (exact && long) ? [0, 1] : []);
  });
  return [...edges, ...outlines];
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
