// The flat faces that a length runs between. It goes on measuring from one to the other, whatever becomes of the edges
// and corners at which it was put on.
import { cross, dot, len, norm, type Vec2, type Vec3 } from '../../../base/vec';
import { add, dist, dot as dot2, mul } from '../../../base/vec2';
import type { ViewFrame } from '../../hlr';
import { axisOf } from '../measure';
import type { Annotation, DrawingDimension, EdgeRef, LengthDimension, OrdinateDimension } from '../types';
import { type Anchor, bodiesOf } from './anchors';
import { flatFace, namesAt, type Plane } from './corners';
import { SAME } from './landmarks';

type Length = DrawingDimension & (LengthDimension | OrdinateDimension);

export const isLength = (a: Annotation): a is Length =>
  a.kind === 'linear' || a.kind === 'aligned' || a.kind === 'ordinate';

const endsOf = (dim: Length): [Vec2, Vec2] => (dim.kind === 'ordinate' ? [dim.o, dim.p] : [dim.p1, dim.p2]);

const isAlong = (a: Vec3, b: Vec3) => len(cross(a, b)) < 1e-6;

/** In the model, the way in which it measures. */
function wayOf(dim: Length, { right, up }: ViewFrame): Vec3 {
  if (dim.kind !== 'aligned') return axisOf(dim) ? up : right;
  const [[x0, y0], [x1, y1]] = endsOf(dim);
  return norm([0, 1, 2].map(k => (x1 - x0) * right[k] + (y1 - y0) * up[k]) as Vec3);
}

/**
 * The names of the faces square to a length at its end. Of the middle of an edge along it there are two, and one of
 * them is empty where the edge ends at something round.
 */
function facesUnder(ref: EdgeRef, anchors: Anchor[], way: Vec3): string[] {
  const edges = edgesOf(ref, anchors);
  const edge = edges[ref.edge];
  const under = (p: Vec3, names: string[]) =>
    names.find(name => {
      const plane = flatFace(edges, name);
      return plane && isAlong(plane.n, way) && Math.abs(dot(p, plane.n) - plane.at) < SAME;
    });
  const isMiddle = edge && ref.at === 'middle' && isAlong(ref.out, way);
  const faces = isMiddle
    ? [edge.pts[0], edge.pts.at(-1)!].map(p => under(p, namesAt(edges, p)) ?? '')
    : [
        under(ref.p, [...(edge?.name?.w ?? []), ...namesAt(edges, ref.p), ...(ref.meets?.flat() ?? [])]) ??
          '',
      ];
  return faces.some(Boolean) ? faces : [];
}

const edgesOf = ({ body }: EdgeRef, anchors: Anchor[]) =>
  anchors.find(({ ref }) => ref.body === body)?.edges ?? [];

/** What is noted of an end: one list for the way of the length, or one for each way of the view for a slanted one. */
export function holdFaces(dim: Length, anchors: Anchor[], frame: ViewFrame): void {
  const way = wayOf(dim, frame);
  const refs = edgesHeld(dim).filter(ref => ref && !ref.off) as EdgeRef[];
  const along = refs.map(ref => ref.faces ?? [facesUnder(ref, anchors, way)]);
  const isSlanted = dim.kind === 'aligned' && along.every(([faces]) => !faces.length);
  refs.forEach((ref, i) => {
    ref.faces ??= isSlanted ? [frame.right, frame.up].map(axis => facesUnder(ref, anchors, axis)) : along[i];
  });
}

const edgesHeld = ({ refs = [] }: Length) => refs.map(ref => (ref === 'corner' ? null : ref));

/** For an end on a line, but on no point of it: the line, where all of that lies on one face square to the length. */
export function onLine(
  dim: Length,
  line: EdgeRef | null,
  anchors: Anchor[],
  frame: ViewFrame,
): EdgeRef | null {
  const way = wayOf(dim, frame);
  const [x, y] = line?.off ?? [0, 0];
  const isLevel = Math.abs(x * dot(frame.right, way) + y * dot(frame.up, way)) < SAME;
  const faces = line && isLevel ? facesUnder(line, anchors, way) : [];
  return faces.length === 1 ? { ...line!, faces: [faces] } : null;
}

/** Undefined when a face is gone, or no longer flat. `found` tells whether the edge is there. */
function planeNow(ref: EdgeRef, faces: string[], anchors: Anchor[], found: boolean): Plane | undefined {
  const planes = faces.filter(Boolean).map(name =>
    bodiesOf(anchors, ref.body)
      .map(({ edges }) => flatFace(edges, name))
      .find(plane => plane),
  );
  const [first, last = first] = planes;
  if (!first || !last || !isAlong(first.n, last.n)) return undefined;
  const { n, at } = first;
  if (faces.length === 1) return first;
  const end = last.at * Math.sign(dot(last.n, n));
  if (planes.length > 1) return { n, at: (at + end) / 2 };
  const { pts } = edgesOf(ref, anchors)[ref.edge] ?? { pts: [] };
  const heights = pts.map(p => dot(p, n)).sort((a, b) => Math.abs(b - at) - Math.abs(a - at));
  return found && pts.length ? { n, at: (at + heights[0]) / 2 } : undefined;
}

/**
 * Puts the ends of a length onto their faces, and answers which of them are there. An end that is `missing` on the
 * edges is there if its faces are; one that was found is not if only something round is left of its face.
 */
export function ontoFaces(dim: Length, anchors: Anchor[], frame: ViewFrame, missing: boolean[]): boolean[] {
  const isSlanted = edgesHeld(dim).some(ref => ref?.faces?.length === 2);
  const ways = isSlanted ? [frame.right, frame.up] : [undefined];
  const all = ways.map((way, i) => alongWay(dim, anchors, frame, missing, i, way));
  return missing.map((is, i) => (is ? all.every(there => there[i]) : all.every(there => there[i] !== false)));
}

/** Undefined where only the edges can tell. */
function alongWay(
  dim: Length,
  anchors: Anchor[],
  frame: ViewFrame,
  missing: boolean[],
  list: number,
  axis?: Vec3,
): (boolean | undefined)[] {
  const ends = endsOf(dim);
  const refs = edgesHeld(dim);
  const planes = refs.map((ref, i) => ref && planeNow(ref, ref.faces?.[list] ?? [], anchors, !missing[i]));
  // What was measured square to a face is so still when that was turned.
  const isSquare = dim.kind === 'aligned' && !axis;
  const way = axis ?? (isSquare ? planes.find(plane => plane)?.n : wayOf(dim, frame));
  const isSeen = !!way && Math.abs(dot(way, frame.dir)) < 1e-6;
  const levels = planes.map(plane =>
    isSeen && plane && isAlong(plane.n, way)
      ? plane.at * Math.sign(dot(plane.n, way)) - dot(frame.center, way)
      : undefined,
  );
  const free = levels.indexOf(undefined);
  return levels.map((level, i) => {
    const ref = refs[i];
    if (level === undefined) {
      const isGone = ref?.faces?.[list]?.length && !planes[i] && !missing[i];
      return isGone ? facesUnder(ref, anchors, way ?? wayOf(dim, frame)).length > 0 : undefined;
    }
    const u: Vec2 = [dot(way!, frame.right), dot(way!, frame.up)];
    const from = isSquare ? ends[Math.max(0, free)] : ends[i];
    const to = add(from, mul(u, level - dot2(from, u)));
    // Rounding alone must not change a drawing that is only looked at.
    if (dist(to, ends[i]) > 1e-9) Object.assign(ends[i], to);
    return true;
  });
}
