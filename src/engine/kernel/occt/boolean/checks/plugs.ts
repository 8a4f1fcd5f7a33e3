// Where two bores touch along a line, but for a hair, the kernel cuts them out and leaves a plug standing in one.
import { cross, dot, len, mid, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { distanceTo } from '../../measure/distance';
import { isHair, roughBounds, roughSize } from '../../measure/sizes';
import { pointsWithin } from '../../meshing/within';
import { axisOfFace, normalAt, surfaceType } from '../../shape/surfaces';
import { compound, facesOf, solidsOf } from '../../shape/topology';

type Axis = NonNullable<ReturnType<typeof axisOfFace>>;

/** A point well within a solid: right under its skin the kernel cannot tell. */
export function pointWithin(solid: KernelShape): Vec3 {
  const size = roughSize(solid);
  const skin = compound(facesOf(solid));
  let [deepest, inner]: [number, Vec3] = [-1, mid(...roughBounds(solid))];
  for (const face of facesOf(solid).slice(0, 8)) {
    const [p] = pointsWithin(face);
    // Its point may lie beside it, and from there the kernel can look for the nearest place for ever.
    if (!p || isHair(face)) continue;
    const n = normalAt(face, p);
    for (let depth = size / 2; depth > 1e-5 * size; depth /= 2) {
      const q = sub(p, scale(n, depth));
      if (distanceTo(solid, q) > 1e-9) continue;
      // Right below the middle of one face often stands another.
      const clear = distanceTo(skin, q);
      if (clear > 1e-3 * size) return q;
      if (clear > deepest) [deepest, inner] = [clear, q];
    }
  }
  return inner;
}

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
    return cutters.some(cutter => distanceTo(cutter, p) < 1e-9);
  });
}
