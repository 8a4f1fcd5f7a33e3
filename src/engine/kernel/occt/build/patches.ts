// The faces that a free form is sewn from.
import type { Geom_Surface } from 'replicad-opencascadejs';
import type { Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { type Keep, KernelFailure, oc, scoped } from '../runtime';
import { pnt, wrap } from '../shape';
import { polylineWire } from './wires';

function pointGrid(keep: Keep, grid: readonly Vec3[][]) {
  const points = keep(new (oc().NCollection_Array2_gp_Pnt)(1, grid.length, 1, grid[0].length));
  grid.forEach((row, i) => {
    row.forEach((p, j) => {
      points.SetValue(i + 1, j + 1, keep(pnt(p)));
    });
  });
  return points;
}

function faceOn(keep: Keep, surface: Geom_Surface): KernelShape {
  const builder = keep(new (oc().BRepBuilderAPI_MakeFace)(keep(surface), 1e-4));
  if (!builder.IsDone()) throw new KernelFailure('the surface gives no face');
  return wrap(builder.Face());
}

/** A bicubic B-spline face of a net of poles, with evenly spaced knots. U runs from row to row. */
export const bicubicFace = (poles: readonly Vec3[][]): KernelShape =>
  scoped(keep => {
    const u = evenKnots(keep, poles.length - 3);
    const v = evenKnots(keep, poles[0].length - 3);
    const net = pointGrid(keep, poles);
    return faceOn(
      keep,
      new (oc().Geom_BSplineSurface)(net, u.knots, v.knots, u.repeats, v.repeats, 3, 3, false, false),
    );
  });

function evenKnots(keep: Keep, spans: number) {
  const k = oc();
  const knots = keep(new k.NCollection_Array1_double(1, spans + 1));
  const repeats = keep(new k.NCollection_Array1_int(1, spans + 1));
  for (let i = 0; i <= spans; i++) {
    knots.SetValue(i + 1, i / spans);
    repeats.SetValue(i + 1, i % spans ? 1 : 4);
  }
  return { knots, repeats };
}

/** A bicubic B-spline face through rows of points. */
export const faceThroughGrid = (grid: readonly Vec3[][]): KernelShape =>
  scoped(keep => {
    const k = oc();
    const points = pointGrid(keep, grid);
    const fit = keep(new k.GeomAPI_PointsToBSplineSurface(points, 3, 3, k.GeomAbs_Shape.GeomAbs_C2, 1e-4));
    if (!fit.IsDone()) throw new KernelFailure('no surface fits the points');
    return faceOn(keep, fit.Surface());
  });

export const triangleFace = (corners: readonly Vec3[]): KernelShape =>
  scoped(keep => {
    const outline = polylineWire([...corners, corners[0]]);
    const builder = keep(new (oc().BRepBuilderAPI_MakeFace)(outline.wrapped, true));
    if (!builder.IsDone()) throw new KernelFailure('the triangle has no area');
    return wrap(builder.Face());
  });
