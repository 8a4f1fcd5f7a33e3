// The points of the model's edges that annotations hold on to, and how one is found again.
import { cross, dist as dist3, dot, mid, norm, sub, type Vec2, type Vec3 } from '../../base/vec';
import { dist, normAng } from '../../base/vec2';
import { boxAround, facesViewer, type ModelEdge, sidesOf, toView, type ViewFrame } from '../hlr';
import type { ViewBody } from './engine';
import type { EdgeRef } from './types';

export interface Anchor {
  ref: EdgeRef;
  /** In the view. */
  seen: Vec2;
  /** Of a full circle. */
  closed?: boolean;
}

/** Millimetres. */
export const SAME = 2e-3;

type Place = Pick<EdgeRef, 'at' | 'p' | 'out' | 'r'>;

function placesOn({ pts, arc }: ModelEdge, dir: Vec3): Place[] {
  const [first, last] = [pts[0], pts.at(-1)!];
  if (!arc) {
    const end = (p: Vec3, before: Vec3): Place => ({ at: 'end', p, out: norm(sub(p, before)) });
    const ends = [end(first, pts[1]), end(last, pts.at(-2)!)];
    return pts.length > 2 ? ends : [...ends, { ...ends[1], at: 'middle', p: mid(first, last) }];
  }
  const { o, n, r, sweep } = arc;
  const u = sub(first, o);
  const onArc = (p: Vec3) =>
    normAng(Math.atan2(dot(sub(p, o), cross(n, u)), dot(sub(p, o), u)) + 1e-6) < sweep + 2e-6;
  const rim =
    (at: 'end' | 'side') =>
    (p: Vec3): Place => ({ at, p, out: norm(sub(p, o)) });
  const ends = [first, last].map(rim('end'));
  if (facesViewer(arc, dir)) return [{ at: 'centre', p: o, out: n, r }, ...ends];
  return [
    ...sidesOf(arc, dir).filter(onArc).map(rim('side')),
    { at: 'centre', p: o, out: n },
    ...(arc.closed ? [] : ends),
  ];
}

/** A change of sizes leaves a body's edges of the same kinds, in the same order. */
const kindsOf = (edges: ModelEdge[]) =>
  edges.reduce((sum, { pts, arc }) => (Math.imul(sum, 31) + (arc ? 3 : pts.length > 2 ? 2 : 1)) | 0, 7);

/** The nearest to the viewer first. */
export function anchorsOf(bodies: ViewBody[], frame: ViewFrame): Anchor[] {
  const anchors = bodies.flatMap(body => {
    const { key, edges = [] } = body;
    const [among, box] = [kindsOf(edges), boxAround([body])!];
    return edges.flatMap((one, edge) =>
      placesOn(one, frame.dir).map(
        (place): Anchor => ({
          ref: { body: key, edge, among, box, ...place },
          seen: toView(frame, place.p),
          closed: one.arc?.closed,
        }),
      ),
    );
  });
  const height = ({ ref }: Anchor) => Math.round(dot(ref.p, frame.dir) / SAME);
  return anchors.sort((a, b) => height(b) - height(a));
}

/** With a radius, only the centre of such a circle. */
export const anchorAt = (anchors: Anchor[], p: Vec2, r?: number): Anchor | undefined =>
  anchors.find(({ seen, ref }) => dist(seen, p) < SAME && (r === undefined || Math.abs(ref.r! - r) < SAME));

/** As far from a side or from the middle of the body's box as before, on each axis. */
const keptPlace = (old: EdgeRef, now: EdgeRef) =>
  [0, 1, 2].every(k => {
    const [low, high] = [0, 1].map(side => now.box[side][k] - old.box[side][k]);
    return [0, low, high, (low + high) / 2].some(shift => Math.abs(now.p[k] - old.p[k] - shift) < SAME);
  });

/** Undefined rather than a guess between several. `round` asks for a circle that faces the viewer. */
export function findAgain(
  anchors: Anchor[],
  old: EdgeRef,
  frame: ViewFrame,
  round: boolean,
): Anchor | undefined {
  const eitherWay = old.at === 'centre' || old.at === 'middle';
  const agreement = ({ ref }: Anchor) =>
    eitherWay ? Math.abs(dot(ref.out, old.out)) : dot(ref.out, old.out);
  const alike = anchors.filter(
    one =>
      one.ref.body === old.body && one.ref.at === old.at && (!round || one.ref.r) && agreement(one) > 0.5,
  );
  const only = (found: Anchor[]) =>
    found.every(({ seen, ref }) => dist(seen, found[0].seen) < SAME && (!round || ref.r === found[0].ref.r))
      ? found[0]
      : undefined;
  return (
    alike
      .filter(({ ref }) => ref.among === old.among && ref.edge === old.edge)
      .sort((a, b) => agreement(b) - agreement(a))[0] ??
    anchorAt(anchors, toView(frame, old.p), round ? old.r : undefined) ??
    only(
      alike.filter(
        one =>
          agreement(one) > 0.999 &&
          keptPlace(old, one.ref) &&
          (!round || Math.abs(one.ref.r! - old.r!) < SAME),
      ),
    ) ??
    only(alike.filter(({ ref }) => dist3(ref.p, old.p) < SAME))
  );
}

/** Two points on opposite sides of something round, seen from the side: `axis` is the way they are measured. */
export function acrossRound(anchors: Anchor[], frame: ViewFrame, p1: Vec2, p2: Vec2, axis: 0 | 1): boolean {
  const way = axis ? frame.up : frame.right;
  const middle = (p1[axis] + p2[axis]) / 2;
  const isSide = (p: Vec2) =>
    anchors.some(({ ref, seen, closed }) => {
      if (ref.at !== 'side' || !closed || dist(seen, p) > SAME || Math.abs(dot(ref.out, way)) < 0.9999)
        return false;
      return anchors.some(
        centre =>
          centre.ref.at === 'centre' &&
          centre.ref.body === ref.body &&
          centre.ref.edge === ref.edge &&
          Math.abs(centre.seen[axis] - middle) < SAME,
      );
    });
  return isSide(p1) && isSide(p2);
}
