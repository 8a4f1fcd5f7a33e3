// The edges of a face as curves in the parameters of its surface.
import type { BRepAdaptor_Curve2d, TopoDS_Shape } from 'replicad-opencascadejs';
import type { KernelShape } from '../../types';
import { type Keep, KernelFailure, oc } from '../runtime';

/** Where the kernel joined edges, it may have lost their curve. Asked for a point on such a one, it would crash. */
export function curveOnFace(keep: Keep, edge: TopoDS_Shape, face: KernelShape): BRepAdaptor_Curve2d {
  const k = oc();
  const curve = keep(new k.BRepAdaptor_Curve2d(keep(k.TopoDS.Edge(edge)), face.wrapped));
  if (!(curve.LastParameter() > curve.FirstParameter()))
    throw new KernelFailure('an edge has no curve on its face');
  return curve;
}
