import { add, cross, dot, len, scale, sub, type Vec3 } from '../base/vec';
import { areaOfFace, facesOf, normalAt, planeOfFace, surfaceType, trianglesOf } from '../engine/kernel/occt';
import type { KernelShape, PlaneFrame } from '../engine/kernel/types';

/** A point on the largest flat face in a plane at the end of a body, so that what is put there goes with it. */
export function pointOnEnd(shape: KernelShape, { o, n }: PlaneFrame): Vec3 | undefined {
  if (shape.faceted) return;
  const isThere = (face: KernelShape) =>
    surfaceType(face) === 'PLANE' &&
    dot(normalAt(face), n) > 0.999 &&
    Math.abs(dot(sub(planeOfFace(face).o, o), n)) < 1e-6;
  const [face] = facesOf(shape)
    .filter(isThere)
    .sort((a, b) => areaOfFace(b) - areaOfFace(a));
  return face && middleOfLargest(corners(face));
}

type Triangle = [Vec3, Vec3, Vec3];

function corners(face: KernelShape): Triangle[] {
  const { pos, idx } = trianglesOf(face, 1, 1);
  const corner = (i: number): Vec3 => [pos[3 * idx[i]], pos[3 * idx[i] + 1], pos[3 * idx[i] + 2]];
  return Array.from({ length: idx.length / 3 }, (_, t) => [
    corner(3 * t),
    corner(3 * t + 1),
    corner(3 * t + 2),
  ]);
}

/** Unlike the centre of a face, it is in no hole of it. */
function middleOfLargest(triangles: Triangle[]): Vec3 {
  const size = ([a, b, c]: Triangle) => len(cross(sub(b, a), sub(c, a)));
  const [a, b, c] = triangles.reduce((most, one) => (size(one) > size(most) ? one : most));
  return scale(add(add(a, b), c), 1 / 3);
}
