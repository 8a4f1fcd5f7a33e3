// A round wall of a solid, on its way to another radius.
import { add, dot, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import { axisOfFace, normalAt, parameterRange, pointAt } from '../../../occt';
import type { KernelShape } from '../../../types';

export const NEAR = 1e-4;
export const NO_RADIUS = 'The radius would become zero';

interface Axis {
  o: Vec3;
  d: Vec3;
}

export interface MovingWall {
  shape: KernelShape;
  face: KernelShape;
  distance: number;
  axis: Axis;
  /** The old one and the new one. */
  radii: [number, number];
  /** Where the wall begins and ends, from the axis's own point along it. */
  span: [number, number];
}

export function movingWall(shape: KernelShape, face: KernelShape, distance: number): MovingWall {
  const { o, d, r } = axisOfFace(face)!;
  const axis = { o, d };
  const { u, v } = parameterRange(face);
  const ends = v.map(at => pointAt(face, u[0], at));
  const isHole = dot(normalAt(face, ends[0]), outFrom(axis, ends[0])) < 0;
  const radius = isHole ? r - distance : r + distance;
  if (radius <= 1e-6) throw new Error(NO_RADIUS);
  const [low, high] = ends.map(p => heightOn(axis, p)).sort((a, b) => a - b);
  return { shape, face, distance, axis, radii: [r, radius], span: [low, high] };
}

export const heightOn = ({ o, d }: Axis, p: Vec3): number => dot(sub(p, o), d);

export const footOnAxis = (axis: Axis, p: Vec3): Vec3 => add(axis.o, scale(axis.d, heightOn(axis, p)));

/** The direction from an axis to a point. */
export const outFrom = (axis: Axis, p: Vec3): Vec3 => norm(sub(p, footOnAxis(axis, p)));

/** A point of the wall, on a part of its way to the new radius. */
export const towards = ({ axis, radii: [from, to] }: MovingWall, p: Vec3, part: number): Vec3 =>
  add(p, scale(outFrom(axis, p), part * (to - from)));
