// Corners at which the kernel has to be spared something when it rounds or cuts off their edges.
import { addTo } from '../../../base/maps';
import { inSteps } from '../../../base/numbers';
import { cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { detached } from './detached';
import { arcOf, cornerPlaces, curveType, pointOnEdge, pointsOnEdge, segmentOf, tangentAt } from './edges';
import { isFlatFace, normalAt } from './surfaces';
import { bordersOf, edgesOf, facesByEdge, facesOf, partsOf } from './topology';

/** At the corner of a box. */
const USUAL = 3;
const known = new WeakMap<KernelShape, ReadonlySet<KernelShape>>();

function crowdedCorners(shape: KernelShape): ReadonlySet<KernelShape> {
  let crowded = known.get(shape);
  if (crowded) return crowded;
  const meeting = new Map<KernelShape, number>();
  for (const edge of edgesOf(shape))
    for (const corner of partsOf(edge, 'vertex')) meeting.set(corner, (meeting.get(corner) ?? 0) + 1);
  crowded = new Set([...meeting.keys()].filter(corner => meeting.get(corner)! > USUAL));
  known.set(shape, crowded);
  return crowded;
}

/** Whether more edges meet at an end of this one than at the corner of a box. */
export function endsInCrowd(shape: KernelShape): (edge: KernelShape) => boolean {
  const crowded = crowdedCorners(shape);
  return edge => crowded.size > 0 && partsOf(edge, 'vertex').some(corner => crowded.has(corner));
}

/**
 * The solid to work on, and what its edges and faces are there. Where many edges meet, the kernel may spoil the very
 * solid that it is given, and then finds no fault with the result beside it: it gets a copy.
 */
export function spared(
  shape: KernelShape,
  edges: readonly KernelShape[],
): { solid: KernelShape; partOf: (part: KernelShape) => KernelShape } {
  if (!edges.some(endsInCrowd(shape))) return { solid: shape, partOf: part => part };
  const solid = detached(shape);
  const parts = new Map(
    [edgesOf, facesOf].flatMap(list => {
      const own = list(solid);
      return list(shape).map((part, i) => [part, own[i]] as const);
    }),
  );
  return { solid, partOf: part => parts.get(part) ?? part };
}

/**
 * Where an outer and an inner edge come to one corner and have no room there, the kernel crashes if a straight one was
 * rounded before a curved one. The other way round it says that they do not fit.
 */
export function inSafeOrder(shape: KernelShape, edges: readonly KernelShape[]): readonly KernelShape[] {
  const straight = edges.filter(edge => curveType(edge) === 'LINE');
  if (!straight.length || straight.length === edges.length) return edges;
  const isStraight = new Set(straight);
  const curvedAt = new Map<KernelShape, KernelShape[]>();
  for (const edge of edges)
    if (!isStraight.has(edge)) for (const corner of partsOf(edge, 'vertex')) addTo(curvedAt, corner, edge);
  const late = new Set(
    straight.filter(edge => {
      const beside = partsOf(edge, 'vertex').flatMap(corner => curvedAt.get(corner) ?? []);
      return beside.some(other => isInner(shape, other) !== isInner(shape, edge));
    }),
  );
  return late.size ? [...edges.filter(edge => !late.has(edge)), ...late] : edges;
}

/** Whether the faces at an edge rise above each other. */
function isInner(shape: KernelShape, edge: KernelShape): boolean {
  const [face, other] = facesByEdge(shape).get(edge) ?? [];
  return !!other && dot(intoFace(face, edge), normalAt(other, pointOnEdge(edge, 0.5))) > 0;
}

/** From the middle of an edge, along the face that it borders. */
function intoFace(face: KernelShape, edge: KernelShape): Vec3 {
  const way = bordersOf(face).find(border => border.edge === edge)?.way ?? 0;
  return scale(cross(normalAt(face, pointOnEdge(edge, 0.5)), tangentAt(edge, 0.5)), way);
}

/**
 * Where a wall goes round a corner at an even thickness, its rim is an arc about that corner. A fillet or chamfer as wide
 * as the wall has no room there, and the kernel crashes over it. `arcs` are edges of the solid, `widthOn` tells how far
 * they are to reach on a face.
 */
export function tightBend(
  solid: KernelShape,
  arcs: readonly KernelShape[],
  widthOn: (face: KernelShape) => number,
): KernelShape | undefined {
  const sides = facesByEdge(solid);
  return arcs.find(edge => {
    const { o, r } = arcOf(edge)!;
    const inwards = sub(o, pointOnEdge(edge, 0.5));
    return sides
      .get(edge)
      ?.some(
        face =>
          widthOn(face) > r - SAME &&
          isFlatFace(face) &&
          dot(intoFace(face, edge), inwards) > 0 &&
          cornerPlaces(face).some(corner => dist(corner, o) < SAME),
      );
  });
}
const SAME = 1e-6;

/**
 * Where a bore breaks through a floor at the foot of a wall, its mouth rises up the wall from the corner in an arc. A
 * fillet along that foot that reaches higher than the arc can be had, and one along the bore, too, but over both at once
 * the kernel crashes.
 */
export function lowMouth(
  solid: KernelShape,
  edges: readonly KernelShape[],
  radius: number,
): KernelShape | undefined {
  const chosen = new Set(edges);
  const meeting = new Map<KernelShape, KernelShape[]>();
  for (const edge of edges) for (const corner of partsOf(edge, 'vertex')) addTo(meeting, corner, edge);
  const mouths = edgesOf(solid).filter(edge => !chosen.has(edge) && curveType(edge) !== 'LINE');
  for (const mouth of mouths)
    for (const corner of partsOf(mouth, 'vertex')) {
      const both = meeting.get(corner) ?? [];
      const foot = both.length === 2 && both.find(edge => segmentOf(edge) && isInner(solid, edge));
      if (!foot || both.every(edge => isInner(solid, edge))) continue;
      const [from, to] = segmentOf(foot)!;
      const along = norm(sub(to, from));
      const heights = pointsOnEdge(mouth, inSteps(40)).map(p => len(cross(sub(p, from), along)));
      if (radius > 0.999 * Math.max(...heights)) return foot;
    }
  return undefined;
}

/**
 * Two straight edges of one flat face on which their fillets would run into each other. The kernel mostly finds that out
 * by itself, after a while, but it may also crash.
 */
export function facingEdge(
  solid: KernelShape,
  edges: readonly KernelShape[],
  radius: number,
): KernelShape | undefined {
  const sides = facesByEdge(solid);
  const found = new Map<KernelShape, Strip[]>();
  for (const edge of edges) {
    const line = segmentOf(edge);
    const faces = sides.get(edge) ?? [];
    if (!line || faces.length !== 2) continue;
    const [a, b] = faces.map(face => normalAt(face, pointOnEdge(edge, 0.5)));
    const reach = radius * Math.tan(Math.acos(Math.max(-1, Math.min(1, dot(a, b)))) / 2);
    for (const face of faces) if (isFlatFace(face)) addTo(found, face, { edge, line, reach });
  }
  for (const [face, strips] of found)
    for (const [i, one] of strips.entries())
      for (const other of strips.slice(i + 1)) if (areFacing(face, one, other)) return one.edge;
  return undefined;
}

/** What a fillet takes of a face. */
interface Strip {
  edge: KernelShape;
  line: [Vec3, Vec3];
  reach: number;
}

function areFacing(face: KernelShape, one: Strip, other: Strip): boolean {
  const [from, to] = one.line;
  const along = norm(sub(to, from));
  const ends = other.line.map(p => sub(p, from));
  const places = ends.map(p => dot(p, along));
  const [first, last] = [Math.min(...places), Math.max(...places)];
  const shared = Math.min(last, dist(from, to)) - Math.max(first, 0);
  const [gap, end] = ends.map(p => len(cross(p, along)));
  return (
    Math.abs(gap - end) < SAME &&
    gap > SAME &&
    shared > one.reach + other.reach &&
    gap < (one.reach + other.reach) * (1 + 1e-6) &&
    dot(intoFace(face, one.edge), ends[0]) > 0 &&
    dot(intoFace(face, other.edge), ends[0]) < 0
  );
}
