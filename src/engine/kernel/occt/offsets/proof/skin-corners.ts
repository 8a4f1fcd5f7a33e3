// Where the sides of a wall, gone on with, meet far from the skin.
import { add, cross, dist, dot, len, scale, sub, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import {
  axisOfFace,
  edgesOf,
  facesByEdge,
  isFlatFace,
  isFlatOrCylinder,
  normalAt,
  planeOfFace,
  pointOnEdge,
  surfacePoint,
  surfaceType,
} from '../../shape';

/**
 * Where two rounded edges end at one that is not, the kernel fills the gap between them with a free form that has but
 * two sides. Nothing is missed without it.
 */
export const isPatch = (face: KernelShape): boolean =>
  surfaceType(face) === 'BSPLINE_SURFACE' && edgesOf(face).length === 2;

/** An edge, and the faces that meet there. */
export type Spike = [KernelShape, readonly KernelShape[]];

/** Edges at which the sides of a wall, gone on with until they meet, make a corner far from the skin. */
export function spikesOf(
  solid: KernelShape,
  kept: readonly KernelShape[],
  inwards: boolean,
  isInside: (p: Vec3) => boolean,
  step: number,
): Spike[] {
  const neighbours = facesByEdge(solid);
  /** Behind a patch nothing lies: what it fills the gap between does meet there. */
  const across = (face: KernelShape, edge: KernelShape): KernelShape => {
    const other = isPatch(face) && edgesOf(face).find(one => one !== edge);
    return (other && neighbours.get(other)!.find(one => one !== face)) || face;
  };
  const border = [...neighbours]
    .filter(([, faces]) => faces.length === 2)
    .map(([edge, faces]): Spike => [edge, faces.map(face => across(face, edge))]);
  return border.filter(([edge, faces]) => {
    if (!faces.every(face => kept.includes(face))) return false;
    const p = pointOnEdge(edge, 0.5);
    const [a, b] = faces.map(face => normalAt(face, p));
    return dot(a, b) < 0.97 && isInside(add(p, scale(sub(a, b), step))) === inwards;
  });
}

/** Where the surface goes on beyond the edges of the face, and the way from a point to it is told by arithmetic. */

/** How far a point lies from the surface of a face, also beyond its edges. */
export function heightOver(face: KernelShape, p: Vec3): number {
  if (!isFlatOrCylinder(face)) return dist(surfacePoint(face, p), p);
  if (!isFlatFace(face)) {
    const { o, d, r } = axisOfFace(face)!;
    return Math.abs(len(cross(sub(p, o), d)) - r);
  }
  const { o, n } = planeOfFace(face);
  return Math.abs(dot(sub(p, o), n));
}
