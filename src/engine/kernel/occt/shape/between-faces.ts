// How two faces lie to each other at their edge.
import { cross, dot, scale, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { pointOnEdge, tangentAt } from './edges';
import { normalAt } from './surfaces';
import { bordersOf, facesByEdge } from './topology';

/** The cosine of a third of a degree. */
export const SMOOTH = 0.99998;

/** Whether two faces run into each other without a corner, as a fillet does into what is beside it. */
export const isSmooth = (edge: KernelShape, sides: readonly KernelShape[]): boolean =>
  [0.25, 0.5, 0.75].every(t => turnAt(edge, t, sides) > SMOOTH);

/** The cosine of the angle between the faces at a place on their edge. */
export function turnAt(edge: KernelShape, t: number, [a, b]: readonly KernelShape[]): number {
  const p = pointOnEdge(edge, t);
  return dot(normalAt(a, p), normalAt(b, p));
}

/** Whether the faces at an edge rise above each other. */
export function isInner(shape: KernelShape, edge: KernelShape): boolean {
  const [face, other] = facesByEdge(shape).get(edge) ?? [];
  return !!other && dot(intoFace(face, edge), normalAt(other, pointOnEdge(edge, 0.5))) > 0;
}

/** From the middle of an edge, along the face that it borders. */
export function intoFace(face: KernelShape, edge: KernelShape): Vec3 {
  const way = bordersOf(face).find(border => border.edge === edge)?.way ?? 0;
  return scale(cross(normalAt(face, pointOnEdge(edge, 0.5)), tangentAt(edge, 0.5)), way);
}
