// Where two bores touch along a line, but for a hair, the kernel cuts them out and leaves a plug standing in one.
import { cross, dot, len, sub } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { holdsPoint } from '../../measure';
import { pointWithin } from '../../meshing';
import { axisOfFace, facesOf, solidsOf, surfaceType } from '../../shape';

type Axis = NonNullable<ReturnType<typeof axisOfFace>>;

/** Whether two round tools stand side by side without room between them. One may be missing from the cut then. */
export function standInRow(tools: readonly KernelShape[]): boolean {
  if (tools.flatMap(solidsOf).length < 2) return false;
  const bores = tools.flatMap(facesOf).flatMap(face => {
    const axis = surfaceType(face) === 'CYLINDRE' && axisOfFace(face);
    if (!axis) return [];
    // Where the axis passes nearest to the origin: those of parallel bores lie as far apart as these.
    const x = axis.o[0] - axis.d[0] * dot(axis.o, axis.d);
    return { ...axis, from: x - axis.r, to: x + axis.r };
  });
  bores.sort((a, b) => a.from - b.from);
  return bores.some((a, i) => {
    for (let j = i + 1; j < bores.length && bores[j].from < a.to + TOUCH; j++)
      if (areSideBySide(a, bores[j])) return true;
    return false;
  });
}

const areSideBySide = (a: Axis, b: Axis): boolean =>
  Math.abs(len(cross(sub(b.o, a.o), a.d)) - a.r - b.r) < TOUCH && len(cross(a.d, b.d)) < TOUCH;
const TOUCH = 1e-6;

/** Whether a piece of what a cut has left lies in a tool. */
export function leavesPlug(
  rest: KernelShape,
  shapes: readonly KernelShape[],
  tools: readonly KernelShape[],
): boolean {
  const pieces = solidsOf(rest);
  if (pieces.length <= shapes.flatMap(solidsOf).length) return false;
  const cutters = tools.flatMap(solidsOf);
  return pieces.some(piece => {
    const p = pointWithin(piece);
    return cutters.some(cutter => holdsPoint(cutter, p));
  });
}
