// Where shapes cross each other.
import type { Vec3 } from '../../../../base/vec';
import { toLocal } from '../../planes';
import type { KernelShape, PlaneFrame } from '../../types';
import { line, planeFace } from './curves';
import { KernelFailure, oc, scoped } from '../runtime';
import { roughBounds } from '../measure';
import { edgesOf, take, wrap } from '../shape';

/** The edges along which two shapes cross or touch; sheets have them too. */
export const section = (shape: KernelShape, tool: KernelShape): readonly KernelShape[] =>
  scoped(keep => {
    const k = oc();
    const builder = keep(new k.BRepAlgoAPI_Section(shape.wrapped, tool.wrapped, false));
    try {
      builder.SetNonDestructive(true);
      builder.Approximation(true);
      builder.Build(keep(new k.Message_ProgressRange()));
      if (builder.HasErrors() || !builder.IsDone()) throw new KernelFailure('the section failed');
      return edgesOf(wrap(builder.Shape()));
    } finally {
      builder.Clear();
    }
  });

/** The edges along which a plane cuts or touches a shape, however far that lies from its origin. */
export function planeSection(shape: KernelShape, plane: PlaneFrame): readonly KernelShape[] {
  const [min, max] = roughBounds(shape);
  const corners = Array.from({ length: 8 }, (_, i) =>
    toLocal(plane, [0, 1, 2].map(k => (i & (1 << k) ? max : min)[k]) as Vec3),
  );
  const [us, vs] = [0, 1].map(k => corners.map(corner => corner[k]));
  const low = [Math.min(...us) - 1, Math.min(...vs) - 1];
  const high = [Math.max(...us) + 1, Math.max(...vs) + 1];
  return section(shape, planeFace(plane, low, high));
}

const TOUCH = 1e-6; // millimetres

/** The points where the way from `a` to `b` goes through a face. */
export const piercings = (face: KernelShape, a: Vec3, b: Vec3): Vec3[] =>
  scoped(keep => {
    const search = keep(new (oc().BRepExtrema_DistShapeShape)(face.wrapped, line(a, b).wrapped));
    if (!search.IsDone() || search.Value() > TOUCH) return [];
    return Array.from({ length: search.NbSolution() }, (_, i) => take(search.PointOnShape1(i + 1)));
  });
