// How two faces lie to each other at their edge: how far they turn there, and whether inwards.
import { cross, dot, scale, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { pointOnEdge, tangentAt } from './edges';
import { normalAt } from './surfaces';
import { bordersOf, facesByEdge } from './topology';

/** The cosine of the angle between the faces at a place on their edge: 1 where they run on, -1 where one turns back on the other. */
export function turnAt(edge: KernelShape, t: number, [a, b]: readonly KernelShape[]): number {
  const p = pointOnEdge(edge, t);
  return dot(normalAt(a, p), normalAt(b, p));
}

/** The cosine of a third of a degree. */
export const SMOOTH = 0.99998;

/** Whether two faces run into each other without a corner that one sees or rounds, as a fillet does into what is beside it. */
export const isSmooth = (edge: KernelShape, sides: readonly KernelShape[]): boolean =>
  [0.25, 0.5, 0.75].every(t => turnAt(edge, t, sides) > SMOOTH);

/** Whether such a turn is so small that walls behind both faces meet without a corner, too. */
export const isSeamless = (turn: number): boolean => turn > 1 - 1e-6;

/** How steeply the second face rises over the first one: above 0 at an inner corner, 1 at a right angle. */
export const rise = (edge: KernelShape, [face, other]: readonly KernelShape[]): number =>
  dot(intoFace(face, edge), normalAt(other, pointOnEdge(edge, 0.5)));

/** Whether a solid has an inner corner at an edge. */
export function isInner(shape: KernelShape, edge: KernelShape): boolean {
  const sides = facesByEdge(shape).get(edge) ?? [];
  return sides.length > 1 && rise(edge, sides) > 0;
}

/** From the middle of an edge, along the face that it borders. */
export function intoFace(face: KernelShape, edge: KernelShape): Vec3 {
  const way = bordersOf(face).find(border => border.edge === edge)?.way ?? 0;
  return scale(cross(normalAt(face, pointOnEdge(edge, 0.5)), tangentAt(edge, 0.5)), way);
}
