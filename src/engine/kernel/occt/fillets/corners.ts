// Corners at which the kernel has to be spared something when it rounds or cuts off their edges.
import { addTo } from '../../../../base/maps';
import { add, cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { detached } from '../build';
import { distanceTo } from '../measure';
import { drawBeyondSeams } from './beyond-seams';
import {
  arcOf,
  bordersOf,
  cornerPlaces,
  curveType,
  edgesOf,
  facesByEdge,
  facesOf,
  finder,
  intoFace,
  isFlatFace,
  isInner,
  isSmooth,
  partsOf,
  pointOnEdge,
  pointsOnEdge,
  segmentOf,
  turnAt,
} from '../shape';

/** At the corner of a box. */
const USUAL = 3;
const known = new WeakMap<KernelShape, ReadonlyMap<KernelShape, readonly KernelShape[]>>();

/** The edges that meet at each corner. */
function edgesByCorner(shape: KernelShape): ReadonlyMap<KernelShape, readonly KernelShape[]> {
  const meeting = known.get(shape);
  if (meeting) return meeting;
  const found = new Map<KernelShape, KernelShape[]>();
  for (const edge of edgesOf(shape)) for (const corner of partsOf(edge, 'vertex')) addTo(found, corner, edge);
  known.set(shape, found);
  return found;
}

/** Whether more edges meet at an end of this one than at the corner of a box. */
export function endsInCrowd(shape: KernelShape): (edge: KernelShape) => boolean {
  const meeting = edgesByCorner(shape);
  return edge => partsOf(edge, 'vertex').some(corner => (meeting.get(corner)?.length ?? 0) > USUAL);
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
  drawBeyondSeams(
    solid,
    [...edgesByCorner(solid).values()].filter(here => here.length > USUAL),
  );
  const parts = new Map(
    [edgesOf, facesOf].flatMap(list => {
      const own = list(solid);
      return list(shape).map((part, i) => [part, own[i]] as const);
    }),
  );
  return { solid, partOf: part => parts.get(part) ?? part };
}

/**
 * Where edges have no room at a corner, the kernel says so or crashes, depending on which of them was rounded first. Safe are
 * an arc before a free curve, and where an outer and an inner edge meet, a curved one before a straight one.
 */
export function inSafeOrder(shape: KernelShape, edges: readonly KernelShape[]): readonly KernelShape[] {
  const kindOf = new Map(edges.map(edge => [edge, curveType(edge)]));
  if (new Set(kindOf.values()).size < 2) return edges;
  const curvedAt = new Map<KernelShape, KernelShape[]>();
  for (const [edge, kind] of kindOf)
    if (kind !== 'LINE') for (const corner of partsOf(edge, 'vertex')) addTo(curvedAt, corner, edge);
  const rankOf = (edge: KernelShape): number => {
    const beside = partsOf(edge, 'vertex').flatMap(corner => curvedAt.get(corner) ?? []);
    if (kindOf.get(edge) === 'CIRCLE') return beside.some(other => kindOf.get(other) !== 'CIRCLE') ? 0 : 1;
    const isLate =
      kindOf.get(edge) === 'LINE' && beside.some(other => isInner(shape, other) !== isInner(shape, edge));
    return isLate ? 2 : 1;
  };
  const ranks = new Map(edges.map(edge => [edge, rankOf(edge)]));
  return edges.toSorted((a, b) => ranks.get(a)! - ranks.get(b)!);
}

/**
 * The outer ones of some edges that are to be cut off, where they cannot be cut together with the inner ones: beside an edge
 * that stays sharp, the kernel closes the gap between both with a free form that may be many times as wide as they are, and
 * is another one on each turned copy of the solid. Fails where other corners need them all at once.
 */
export function outerToCutLater(solid: KernelShape, edges: readonly KernelShape[]): ReadonlySet<KernelShape> {
  const known = finder(solid, 'edge');
  const isInnerEdge = new Map(edges.flatMap(({ wrapped }) => known(wrapped) ?? []).map(edge => [edge, isInner(solid, edge)])); // biome-ignore format: one line
  const kinds = new Set(isInnerEdge.values());
  if (kinds.size < 2) return new Set();
  const meeting = edgesByCorner(solid);
  const mixed = [...meeting.values()].filter(
    here => new Set(here.flatMap(edge => isInnerEdge.get(edge) ?? [])).size > 1,
  );
  const open = mixed.filter(here => here.some(edge => !isInnerEdge.has(edge) && isSharp(solid, edge)));
  if (!open.length) return new Set();
  if (open.length < mixed.length) throw new Error(APART);
  return new Set([...isInnerEdge.keys()].filter(edge => !isInnerEdge.get(edge)));
}

/** Those of some edges that come, inner and outer ones, to a corner on a round face where another edge stays sharp. */
export function mixedOnRound(solid: KernelShape, edges: readonly KernelShape[]): KernelShape[] {
  if (edges.length < 2) return [];
  const taken = new Set(edges);
  const isOnRound = (edge: KernelShape) =>
    facesByEdge(solid)
      .get(edge)!
      .some(face => !isFlatFace(face));
  // Mostly all edges of a corner are taken, or one.
  const corners = [...edgesByCorner(solid).values()].flatMap(here => {
    const own = here.filter(edge => taken.has(edge));
    const isOpen = own.length > 1 && own.length < here.length && here.some(isOnRound);
    if (!isOpen || new Set(own.map(edge => isInner(solid, edge))).size < 2) return [];
    return here.some(edge => !taken.has(edge) && isSharp(solid, edge)) ? own : [];
  });
  return [...new Set(corners)];
}

function isSharp(solid: KernelShape, edge: KernelShape): boolean {
  const sides = facesByEdge(solid).get(edge) ?? [];
  return sides.length > 1 && !isSmooth(edge, sides);
}

/** What fails at any size. */
export const APART =
  'These edges do not fit together at a corner — pick all edges that meet there, or take them one after the other';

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
 * A round edge whose fillet or chamfer leaves nothing of a flat rim, up to the edge on the other side or what is taken off
 * there. Where such a rim opens into a wider face, the kernel leaves a strip whose sides cross, and the solid cannot be
 * meshed. `arcs` are edges of the solid, `reachOn` tells how far they are to reach on a face.
 */
export function filledRim(
  solid: KernelShape,
  arcs: readonly KernelShape[],
  reachOn: (face: KernelShape, edge: KernelShape) => number,
): KernelShape | undefined {
  const sides = facesByEdge(solid);
  const chosen = new Set(arcs);
  for (const face of new Set(arcs.flatMap(arc => sides.get(arc) ?? []))) {
    if (!isFlatFace(face)) continue;
    const rings = bordersOf(face)
      .flatMap(({ edge }) => {
        const arc = arcOf(edge);
        return arc ? { edge, arc } : [];
      })
      .sort((a, b) => a.arc.o[0] - b.arc.o[0]);
    const reachOf = ({ edge }: Ring) => (chosen.has(edge) ? reachOn(face, edge) : 0);
    const isFilled = (one: Ring, other: Ring) => {
      const gap = Math.abs(one.arc.r - other.arc.r);
      if (gap < SAME || dist(one.arc.o, other.arc.o) > SAME) return false;
      const left = gap - reachOf(one) - reachOf(other);
      if (left > HAIR * gap || !isTowards(face, one, other) || !isTowards(face, other, one)) return false;
      if (chosen.has(other.edge)) return areBeside(one, other);
      // Over an edge that stays a wider one may run.
      return left > -HAIR * gap && endsBeside(other, one, gap);
    };
    for (const [i, one] of rings.entries())
      for (let j = i + 1; j < rings.length && rings[j].arc.o[0] - one.arc.o[0] < SAME; j++) {
        const other = rings[j];
        if (chosen.has(one.edge) && isFilled(one, other)) return one.edge;
        if (chosen.has(other.edge) && isFilled(other, one)) return other.edge;
      }
  }
  return undefined;
}
/** More than what is taken off a size that fills a face to its very end. */
const HAIR = 1e-5;

interface Ring {
  edge: KernelShape;
  arc: NonNullable<ReturnType<typeof arcOf>>;
}

/** The place on one arc that is beside a place on another one about the same centre. */
const beside = ({ arc: { o, r } }: Ring, p: Vec3): Vec3 => add(o, scale(norm(sub(p, o)), r));

/** Whether a face lies on that side of an arc on which another one about its centre is. Of a slot it does not. */
const isTowards = (face: KernelShape, { edge, arc }: Ring, other: Ring): boolean =>
  dot(intoFace(face, edge), sub(pointOnEdge(edge, 0.5), arc.o)) * (other.arc.r - arc.r) > 0;

/** Whether two arcs about one centre run side by side somewhere. */
const areBeside = (...both: [Ring, Ring]): boolean =>
  [both, both.toReversed()].some(([one, other]) =>
    pointsOnEdge(one.edge, [0.05, 0.275, 0.5, 0.725, 0.95]).some(
      p => distanceTo(other.edge, beside(other, p)) < SAME,
    ),
  );

/** Whether an arc ends where another one about its centre still goes on by more than `gap`. */
function endsBeside(one: Ring, other: Ring, gap: number): boolean {
  const isWhole = ({ arc }: Ring) => arc.sweep > 2 * Math.PI - SAME;
  const ends = isWhole(other) ? [] : cornerPlaces(other.edge);
  return (
    !isWhole(one) &&
    cornerPlaces(one.edge)
      .map(p => beside(other, p))
      .some(p => distanceTo(other.edge, p) < SAME && ends.every(end => dist(end, p) > gap))
  );
}

/** How far a fillet reaches from an edge into the faces beside it. */
export function filletReach(edge: KernelShape, sides: readonly KernelShape[], radius: number): number {
  return radius * Math.tan(Math.acos(Math.max(-1, Math.min(1, turnAt(edge, 0.5, sides)))) / 2);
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
    const reach = filletReach(edge, faces, radius);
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
