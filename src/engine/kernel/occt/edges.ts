// Questions about one edge. Parameters run from 0 at its start to 1 at its end.
import type { BRepAdaptor_Curve } from 'replicad-opencascadejs';
import { norm, sub, type Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { oc } from './kernel';
import { take } from './points';
import { scoped } from './scope';

const onCurve = <T>(edge: KernelShape, ask: (curve: BRepAdaptor_Curve) => T): T =>
  scoped(keep => ask(keep(new (oc().BRepAdaptor_Curve)(edge.wrapped))));

function valueAt(curve: BRepAdaptor_Curve, t: number): Vec3 {
  const first = curve.FirstParameter();
  return take(curve.Value(first + (curve.LastParameter() - first) * t));
}

export const pointOnEdge = (edge: KernelShape, t: number): Vec3 => onCurve(edge, curve => valueAt(curve, t));

export const pointsOnEdge = (edge: KernelShape, ts: readonly number[]): Vec3[] =>
  onCurve(edge, curve => ts.map(t => valueAt(curve, t)));

/** The unit direction at the middle of the edge. */
export function edgeDir(edge: KernelShape): Vec3 {
  const [a, b] = pointsOnEdge(edge, [0.49, 0.51]);
  return norm(sub(b, a));
}
