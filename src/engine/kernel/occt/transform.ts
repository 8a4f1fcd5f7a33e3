// Copies of a shape at another place. The original stays as it is.
import { m4I, m4Move, m4Rot, type Mat4, type Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { oc } from './runtime/kernel';
import { carryCurves, carryMoved } from './names';
import { frame2, matrix, pnt } from './points';
import { refitted } from './offsets/refit';
import { scoped } from './runtime/scope';
import { wrap } from './topology';

/**
 * The shape turned and moved by a matrix. Geometry and triangles are shared with the original, and
 * the tag `__knXf` tells the display so.
 */
export const moved = (shape: KernelShape, m: Mat4): KernelShape =>
  scoped(keep => {
    const place = keep(new (oc().TopLoc_Location)(matrix(keep, m)));
    const copy = shape.faceted?.transformed(m) ?? wrap(shape.wrapped.Moved(place, false));
    copy.__knXf = { src: shape, m };
    carryMoved(copy, shape, m);
    carryCurves(copy, shape);
    return copy;
  });

export const translated = (shape: KernelShape, by: Vec3): KernelShape => moved(shape, m4Move(by));

/** Turned by an angle in degrees about the line through `centre` along `axis`. */
export const rotated = (shape: KernelShape, degrees: number, centre: Vec3, axis: Vec3): KernelShape =>
  moved(shape, m4Rot(degrees, centre, axis));

/** Mirrored in the plane through `o` with the normal `n`. */
export const mirrored = (shape: KernelShape, o: Vec3, n: Vec3): KernelShape =>
  rebuilt(shape.faceted ? shape : refitted(shape), keep => {
    const t = keep(new (oc().gp_Trsf)());
    t.SetMirror(frame2(keep, o, n));
    return t;
  });

/** Larger or smaller by a factor, seen from `centre`. */
export const scaled = (shape: KernelShape, factor: number, centre: Vec3): KernelShape =>
  rebuilt(shape, keep => {
    const t = keep(new (oc().gp_Trsf)());
    t.SetScale(keep(pnt(centre)), factor);
    return t;
  });

/** The same shape with geometry of its own, for calls that would spoil that of others. */
export const detached = (shape: KernelShape): KernelShape => scaled(shape, 1, [0, 0, 0]);

// A place can only turn and move; these need geometry of their own.
const rebuilt = (
  shape: KernelShape,
  transformation: (keep: Parameters<typeof matrix>[0]) => ReturnType<typeof matrix>,
): KernelShape =>
  scoped(keep => {
    const t = transformation(keep);
    const m = m4I().map((v, i) => (i < 12 ? t.Value(1 + (i >> 2), 1 + (i & 3)) : v));
    if (shape.faceted) return shape.faceted.transformed(m);
    const copy = wrap(keep(new (oc().BRepBuilderAPI_Transform)(shape.wrapped, t, true, false)).Shape());
    carryMoved(copy, shape, m);
    return copy;
  });
