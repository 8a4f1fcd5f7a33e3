// The rim of a surface, as features that go on from it need it.
import { inSteps } from '../../../../base/numbers';
import { add, cross, norm, scale, type Vec3 } from '../../../../base/vec';
import {
  attempt,
  bulgeOf,
  reversed,
  distanceTo,
  lengthOf,
  normalAt,
  pointOnEdge,
  tangentAt,
} from '../../occt';
import type { KernelShape } from '../../types';

/** Curves through samples keep this close to them, and sheets are sewn across such gaps. Millimetres. */
export const FIT = 1e-3;
export const SEAM = 0.01;

export interface RimPoint {
  p: Vec3;
  /** The unit direction in which the face would go on. */
  outward: Vec3;
}

/** 25 points along an edge of a face, from its start to its end. */
export function rimOf({ edge, face }: { edge: KernelShape; face: KernelShape }): RimPoint[] {
  const across = (t: number): RimPoint => {
    const p = pointOnEdge(edge, t);
    return { p, outward: norm(cross(tangentAt(edge, t), attempt(() => normalAt(face, p)) ?? [0, 0, 1])) };
  };
  // A small step to either side tells where the face is; its centre may lie beyond a hole or a bay.
  const { p, outward } = across(0.5);
  const step = 1e-3 * lengthOf(edge);
  const [ahead, behind] = [step, -step].map(d => distanceTo(face, add(p, scale(outward, d))));
  const sense = ahead >= behind ? 1 : -1;
  return inSteps(24).map(t => {
    const point = across(t);
    return { p: point.p, outward: scale(point.outward, sense) };
  });
}

export const pushedOut = (rim: readonly RimPoint[], distance: number): Vec3[] =>
  rim.map(({ p, outward }) => add(p, scale(outward, distance)));

export function nonZero(distance: number | undefined): number {
  if (!(Math.abs(Number(distance)) >= 1e-6)) throw new Error('Distance is zero');
  return Number(distance);
}

/** How far a round face can go along its normal (backwards for a negative `sense`) before it shrinks to nothing. */
export const hollowRadius = (face: KernelShape, sense: number): number =>
  bulgeOf(sense < 0 ? face : reversed(face));
