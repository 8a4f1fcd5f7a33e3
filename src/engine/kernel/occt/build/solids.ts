// Solids made from numbers.
import type { Vec3 } from '../../../../base/vec';
import { planeFromNormal, toWorld } from '../../planes';
import type { KernelShape } from '../../types';
import { polygonFace } from './curves';
import { oc, scoped } from '../runtime';
import { frame2, pnt, wrap } from '../shape';
import { revolve } from './sweeps';

/** The box between two opposite corners. */
export const boxBetween = (a: Vec3, b: Vec3): KernelShape =>
  scoped(keep => wrap(keep(new (oc().BRepPrimAPI_MakeBox)(keep(pnt(a)), keep(pnt(b)))).Shape()));

/** A cylinder standing on `base`, along `along`. */
export const cylinder = (radius: number, height: number, base: Vec3, along: Vec3): KernelShape =>
  scoped(keep =>
    wrap(keep(new (oc().BRepPrimAPI_MakeCylinder)(frame2(keep, base, along), radius, height)).Shape()),
  );

/**
 * The line at which it closes lies in no plane that other solids are likely to touch: the kernel passes over a
 * crossing that only grazes it.
 */
export const sphere = (
  radius: number,
  centre: Vec3,
  pole: Vec3 = [0, 0, 1],
  closesAt: Vec3 = [0.83, 0.557763, 0],
): KernelShape =>
  scoped(keep => {
    const frame = frame2(keep, centre, pole, closesAt);
    return wrap(keep(new (oc().BRepPrimAPI_MakeSphere)(frame, radius)).Shape());
  });

/** A ring about `centre`; `ring` is the radius of the tube's centre line. */
export const torus = (ring: number, tube: number, centre: Vec3, along: Vec3): KernelShape =>
  scoped(keep =>
    wrap(keep(new (oc().BRepPrimAPI_MakeTorus)(frame2(keep, centre, along), ring, tube)).Shape()),
  );

/** A cone with its widest circle at `base` and its tip at base + height x along. */
export function cone(base: Vec3, along: Vec3, radius: number, height: number): KernelShape {
  const frame = planeFromNormal(base, along);
  const corners = [base, toWorld(frame, [radius, 0]), toWorld(frame, [0, 0, height])];
  return revolve(polygonFace(corners), base, frame.n);
}
