// The faces that a free form is sewn from.
import type { Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { KernelFailure } from './errors';
import { oc } from './kernel';
import { pnt } from './points';
import { scoped } from './scope';
import { wrap } from './topology';
import { polylineWire } from './wires';

/** A bicubic B-spline face through rows of points. U runs from row to row. */
export const faceThroughGrid = (grid: readonly Vec3[][]): KernelShape =>
  scoped(keep => {
    const k = oc();
    const points = keep(new k.NCollection_Array2_gp_Pnt(1, grid.length, 1, grid[0].length));
    grid.forEach((row, i) => {
      row.forEach((p, j) => {
        points.SetValue(i + 1, j + 1, keep(pnt(p)));
      });
    });
    const fit = keep(new k.GeomAPI_PointsToBSplineSurface(points, 3, 3, k.GeomAbs_Shape.GeomAbs_C2, 1e-4));
    if (!fit.IsDone()) throw new KernelFailure('no surface fits the points');
    const builder = keep(new k.BRepBuilderAPI_MakeFace(keep(fit.Surface()), 1e-4));
    if (!builder.IsDone()) throw new KernelFailure('the surface gives no face');
    return wrap(builder.Face());
  });

export const triangleFace = (corners: readonly Vec3[]): KernelShape =>
  scoped(keep => {
    const outline = polylineWire([...corners, corners[0]]);
    const builder = keep(new (oc().BRepBuilderAPI_MakeFace)(outline.wrapped, true));
    if (!builder.IsDone()) throw new KernelFailure('the triangle has no area');
    return wrap(builder.Face());
  });
