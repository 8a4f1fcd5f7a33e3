// Solids made from numbers.
import type { Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { oc } from './kernel';
import { frame2, pnt } from './points';
import { scoped } from './scope';
import { wrap } from './topology';

/** The box between two opposite corners. */
export const boxBetween = (a: Vec3, b: Vec3): KernelShape =>
  scoped(keep => wrap(keep(new (oc().BRepPrimAPI_MakeBox)(keep(pnt(a)), keep(pnt(b)))).Shape()));

/** A cylinder standing on `base`, along `along`. */
export const cylinder = (radius: number, height: number, base: Vec3, along: Vec3): KernelShape =>
  scoped(keep =>
    wrap(keep(new (oc().BRepPrimAPI_MakeCylinder)(frame2(keep, base, along), radius, height)).Shape()),
  );

export const sphere = (radius: number, centre: Vec3): KernelShape =>
  scoped(keep => wrap(keep(new (oc().BRepPrimAPI_MakeSphere)(keep(pnt(centre)), radius)).Shape()));
