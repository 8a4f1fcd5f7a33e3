// Bodies as a line drawing seen along one direction: every edge and silhouette is sampled against a picture
// of the depths.
import { boxOf } from '../../base/box2';
import { mid as mid3, type Vec2, type Vec3 } from '../../base/vec';
import { dist, mid } from '../../base/vec2';
import { curvesOf } from './curves';
import { DepthImage } from './depth';
import { withoutDoubles } from './doubles';
import { boxAround, circleOfEdge, frameOf, toView } from './frame';
import { simplify, withoutOverlaps } from './overlaps';
import { runsOf } from './runs';
import type { ProjectionBody, ViewBasis, ViewCircle, ViewFrame, ViewGeometry } from './types';

export interface ProjectOptions {
  /** The side of the depth picture in pixels. */
  res?: number;
  /** The model point at the origin of the view; the centre of the bodies' box when absent. */
  origin?: Vec3;
  /** How much shorter tangent edges are drawn at each end: Infinity for none of them. */
  short?: number;
}

const emptyView = (): ViewGeometry => ({
  visible: [],
  hidden: [],
  circles: [],
  ends: [],
  mids: [],
  bbox: [0, 0, 0, 0],
});

const placeKey = (values: number[]) => values.map(value => Math.round(value * 1e3)).join();
const distinct = (pts: Vec2[]) => [...new Map(pts.map(p => [placeKey(p), p])).values()];

export function projectView(
  bodies: ProjectionBody[],
  view: ViewBasis,
  { res = 2048, origin, short }: ProjectOptions = {},
): ViewGeometry {
  const box = boxAround(bodies);
  if (!box) return emptyView();
  const frame = frameOf(view, origin ?? mid3(...box));
  const corners = Array.from({ length: 8 }, (_, i) => [0, 1, 2].map(k => box[(i >> k) & 1][k]) as Vec3);
  const bbox = boxOf(corners.map(corner => toView(frame, corner)));
  const image = new DepthImage(bbox, res);
  for (const body of bodies) image.add(body, frame);

  const curves = bodies.flatMap(body => curvesOf(body, frame, image.pixel, short));
  const runs = runsOf(curves, image);
  const shown = runs.filter(run => run.visible);
  const fine = Math.min(0.001, image.pixel / 50);
  const lines = runs
    .filter(({ curve }) => curve.drawn)
    .map(({ pts, visible, curve }) => ({ pts: simplify(pts, fine), visible, round: curve.round }));
  const spans = shown.flatMap(({ pts, curve }) => spanOf(pts, curve.corners, fine));
  return {
    ...withoutOverlaps(withoutDoubles(lines, 1.5 * image.pixel), image.pixel / 10),
    circles: circlesOf(bodies, frame),
    ends: distinct(shown.flatMap(({ pts, curve }) => pts.filter(p => curve.corners.has(p)))),
    mids: distinct(spans),
    bbox,
    frame,
  };
}

/** The middle of a stretch that is straight in the view, as a circle seen edge-on is too. */
function spanOf(pts: Vec2[], corners: Set<Vec2>, tol: number): Vec2[] {
  const [a, ...others] = pts.filter(p => corners.has(p));
  const b = others.find(p => dist(a, p) > tol);
  if (!b) return [];
  const length = dist(a, b);
  return pts.every(p => dist(a, p) + dist(p, b) - length < tol / 1000) ? [mid(a, b)] : [];
}

function circlesOf(bodies: ProjectionBody[], frame: ViewFrame): ViewCircle[] {
  const circles = new Map<string, ViewCircle>();
  for (const edge of bodies.flatMap(body => body.edges ?? [])) {
    const arc = circleOfEdge(edge, frame.dir);
    if (!arc) continue;
    const c = toView(frame, arc.o);
    const key = placeKey([...c, arc.r]);
    if (!circles.get(key)?.closed) circles.set(key, { c, r: arc.r, closed: arc.closed });
  }
  return [...circles.values()];
}
