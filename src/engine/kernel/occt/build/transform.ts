// Copies of a shape at another place. The original stays as it is.
import { m4Move, m4Rot, type Mat4, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { oc, scoped } from '../runtime';
import { carryCurves, carryMoved } from '../names';
import { frame2, matrix, wrap } from '../shape';
import { refitted } from './refit';
import { rebuilt } from './detached';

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
