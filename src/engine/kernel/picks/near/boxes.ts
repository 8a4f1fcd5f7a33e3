// What is remembered of a shape to find its faces and edges fast.
import type { Vec3 } from '../../../../base/vec';
import { attempt, pointsOnEdge, roughBounds } from '../../occt';
import type { KernelShape } from '../../types';
import { inSteps } from '../../../../base/numbers';

export function boxesOf(
  known: WeakMap<KernelShape, Boxed>,
  shape: KernelShape,
  partsOf: (shape: KernelShape) => readonly KernelShape[],
): Boxed {
  let found = known.get(shape);
  if (!found) {
    const parts: KernelShape[] = [];
    const boxes: number[] = [];
    for (const part of partsOf(shape)) {
      const box = attempt(() => roughBounds(part));
      if (!box) continue;
      parts.push(part);
      boxes.push(...box[0], ...box[1]);
    }
    known.set(shape, (found = { parts, boxes: Float64Array.from(boxes) }));
  }
  return found;
}

/** The points of an edge at the 65 parameters of `SAMPLES`. */
export function courseOf(edge: KernelShape): Vec3[] {
  let course = courses.get(edge);
  if (!course) courses.set(edge, (course = pointsOnEdge(edge, SAMPLES)));
  return course;
}

/** Parts of a shape with their boxes, six numbers each. A part without a box is left out. */
export interface Boxed {
  parts: KernelShape[];
  boxes: Float64Array;
}

export const boxedEdges = new WeakMap<KernelShape, Boxed>();

export const SAMPLES: readonly number[] = inSteps(64);

const courses = new WeakMap<KernelShape, Vec3[]>();
