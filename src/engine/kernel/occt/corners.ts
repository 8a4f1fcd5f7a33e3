// Corners at which the kernel has to be spared something when it rounds or cuts off their edges.
import { addTo } from '../../../base/maps';
import { cross, dot } from '../../../base/vec';
import type { KernelShape } from '../types';
import { detached } from './detached';
import { curveType, pointOnEdge, tangentAt } from './edges';
import { normalAt } from './surfaces';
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
  if (!other) return false;
  const p = pointOnEdge(edge, 0.5);
  const way = bordersOf(face).find(border => border.edge === edge)?.way ?? 0;
  return way * dot(cross(normalAt(face, p), tangentAt(edge, 0.5)), normalAt(other, p)) > 0;
}
