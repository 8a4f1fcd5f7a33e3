// Questions about one edge. Parameters run from 0 at its start to 1 at its end.
import type { BRepAdaptor_Curve, TopoDS_Edge } from 'replicad-opencascadejs';
import { norm, sub, type Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import { oc, type R } from './runtime/kernel';
import { gaussPoints } from './gauss-points';
import { take } from './points';
import { scoped } from './runtime/scope';

const onCurve = <T>(edge: KernelShape, ask: (curve: BRepAdaptor_Curve) => T): T =>
  scoped(keep => ask(keep(new (oc().BRepAdaptor_Curve)(edge.wrapped))));

function valueAt(curve: BRepAdaptor_Curve, t: number): Vec3 {
  const first = curve.FirstParameter();
  return take(curve.Value(first + (curve.LastParameter() - first) * t));
}

export const pointOnEdge = (edge: KernelShape, t: number): Vec3 => onCurve(edge, curve => valueAt(curve, t));

export const pointsOnEdge = (edge: KernelShape, ts: readonly number[]): Vec3[] =>
  onCurve(edge, curve => ts.map(t => valueAt(curve, t)));

/** How far an edge may lie beside its faces. */
export const edgeTolerance = (edge: KernelShape): number =>
  oc().BRep_Tool.Tolerance(edge.wrapped as TopoDS_Edge);

/** The unit direction at the middle of the edge. */
export function edgeDir(edge: KernelShape): Vec3 {
  const [a, b] = pointsOnEdge(edge, [0.49, 0.51]);
  return norm(sub(b, a));
}

export type CurveType = InstanceType<typeof R.Edge>['geomType'];

const types = new WeakMap<KernelShape, CurveType>();

/** "LINE", "CIRCLE", "ELLIPSE", "BSPLINE_CURVE" … Design files hold these texts. */
export function curveType(edge: KernelShape): CurveType {
  let type = types.get(edge);
  if (!type) types.set(edge, (type = (edge as unknown as InstanceType<typeof R.Edge>).geomType));
  return type;
}

const segments = new WeakMap<KernelShape, [Vec3, Vec3] | null>();

/** Both ends of a straight edge; null for any other. */
export function segmentOf(edge: KernelShape): [Vec3, Vec3] | null {
  let ends = segments.get(edge);
  if (ends === undefined) {
    const line = oc().GeomAbs_CurveType.GeomAbs_Line;
    ends = onCurve(edge, curve =>
      curve.GetType() === line
        ? [take(curve.Value(curve.FirstParameter())), take(curve.Value(curve.LastParameter()))]
        : null,
    );
    segments.set(edge, ends);
  }
  return ends;
}

export interface Circle {
  o: Vec3;
  n: Vec3;
  r: number;
}
const circles = new WeakMap<KernelShape, Circle | null>();

/** Centre, unit normal and radius of a round edge; null for any other. */
export function circleOf(edge: KernelShape): Circle | null {
  let circle = circles.get(edge);
  if (circle === undefined)
    circles.set(edge, (circle = curveType(edge) === 'CIRCLE' ? readCircle(edge) : null));
  return circle;
}

const readCircle = (edge: KernelShape): Circle =>
  onCurve(edge, curve =>
    scoped(keep => {
      const round = keep(curve.Circle());
      const n = take(keep(round.Axis()).Direction());
      return { o: take(round.Location()), n, r: round.Radius() };
    }),
  );

/** Of an arc of an ellipse; the kernel is up to a thousandth off. */
export const ellipseLength = (edge: KernelShape): number =>
  onCurve(edge, curve =>
    scoped(keep => {
      const ellipse = keep(curve.Ellipse());
      const [major, minor] = [ellipse.MajorRadius(), ellipse.MinorRadius()];
      const [from, to] = [curve.FirstParameter(), curve.LastParameter()];
      const pieces = Math.ceil((to - from) / (Math.PI / 2 + 1e-9));
      const step = (to - from) / pieces;
      let length = 0;
      for (let i = 0; i < pieces; i++)
        for (const [x, weight] of gaussPoints(24)) {
          const t = from + (i + x) * step;
          length += weight * step * Math.hypot(major * Math.sin(t), minor * Math.cos(t));
        }
      return length;
    }),
  );

interface Arc extends Circle {
  /** How far it turns about `n`, in radians: a whole circle once around. */
  sweep: number;
  start: Vec3;
  middle: Vec3;
  end: Vec3;
}

const arcs = new WeakMap<KernelShape, Arc | null>();

/** A round edge, for which `circleOf` tells of the whole circle; null for any other. */
export function arcOf(edge: KernelShape): Arc | null {
  let arc = arcs.get(edge);
  if (arc === undefined) {
    const circle = circleOf(edge);
    arcs.set(edge, (arc = circle && readArc(edge, circle)));
  }
  return arc;
}

const readArc = (edge: KernelShape, circle: Circle): Arc =>
  onCurve(edge, curve => {
    const [start, middle, end] = [0, 0.5, 1].map(t => valueAt(curve, t));
    return { ...circle, sweep: curve.LastParameter() - curve.FirstParameter(), start, middle, end };
  });

/** The centre of a circle or an ellipse, also of an arc of one; null for any other edge. */
export function centreOf(edge: KernelShape): Vec3 | null {
  if (curveType(edge) !== 'ELLIPSE') return circleOf(edge)?.o ?? null;
  return onCurve(edge, curve => scoped(keep => take(keep(curve.Ellipse()).Location())));
}

export const placeOfVertex = (vertex: KernelShape): Vec3 => take(oc().BRep_Tool.Pnt(vertex.wrapped));

/** The unit direction of travel at a parameter. */
export const tangentAt = (edge: KernelShape, t: number): Vec3 =>
  onCurve(edge, curve =>
    scoped(keep => {
      const first = curve.FirstParameter();
      const along = keep(new (oc().gp_Vec)(0, 0, 0));
      const at = keep(new (oc().gp_Pnt)(0, 0, 0));
      curve.D1(first + (curve.LastParameter() - first) * t, at, along);
      return norm([along.X(), along.Y(), along.Z()]);
    }),
  );
