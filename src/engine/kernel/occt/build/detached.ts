// Copies of a shape with geometry of their own. The original stays as it is.
import { m4I, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { oc, scoped } from '../runtime';
import { carryMoved } from '../names';
import { goThrough, type matrix, pnt, wrap } from '../shape';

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
export const rebuilt = (
  shape: KernelShape,
  transformation: (keep: Parameters<typeof matrix>[0]) => ReturnType<typeof matrix>,
): KernelShape =>
  scoped(keep => {
    const t = transformation(keep);
    const m = m4I().map((v, i) => (i < 12 ? t.Value(1 + (i >> 2), 1 + (i & 3)) : v));
    if (shape.faceted) return shape.faceted.transformed(m);
    goThrough(shape);
    const copy = wrap(keep(new (oc().BRepBuilderAPI_Transform)(shape.wrapped, t, true, false)).Shape());
    carryMoved(copy, shape, m);
    return copy;
  });
