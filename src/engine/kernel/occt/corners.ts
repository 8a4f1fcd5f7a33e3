// Corners at which the kernel has to be spared something when it rounds or cuts off their edges.
import { addTo } from '../../../base/maps';
import { cross, dist, dot, scale, sub, type Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { detached } from './detached';
import { arcOf, cornerPlaces, curveType, pointOnEdge, tangentAt } from './edges';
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
