// Edges and wires from numbers. Plane wires lie in the XY plane, ready to be placed.
import { SAME_IN_SOLIDS } from '../../../../base/same-point';
import type { TopoDS_Edge, TopoDS_Vertex } from 'replicad-opencascadejs';
import type { Vec2, Vec3 } from '../../../../base/vec';
import { dist } from '../../../../base/vec2';
import type { KernelShape } from '../../types';
import { type Keep, oc, scoped } from '../runtime';
import { nameCurves } from '../names';
import { frame2, pnt, pointList, wrap } from '../shape';

/** One stroke of a pen, from where the last one ended; `curve` names what it belongs to. */
export type Stroke = { to: Vec2; curve?: string } & (
  | { t: 'line' }
  | { t: 'arc'; via: Vec2 }
  | { t: 'bez'; c1: Vec2; c2: Vec2 }
);

const flat = ([x, y]: Vec2) => pnt([x, y, 0]);
const near = (a: Vec2, b: Vec2, d: number) => dist(a, b) < d;

/** A wire drawn from `start`; a closed one comes back to it, with a line of its own where it must. */
export function strokeWire(start: Vec2, strokes: readonly Stroke[], closed: boolean): KernelShape {
  let at = start;
  // The kernel cannot make edges shorter than its own tolerance.
  const drawn = strokes.filter(s => (s.t === 'bez' || !near(at, s.to, 1e-7)) && (at = s.to));
  if (closed) {
    if (near(at, start, SAME_IN_SOLIDS)) drawn.push({ ...drawn.pop()!, to: start });
    else drawn.push({ t: 'line', to: start });
  }
  return scoped(keep => {
    const k = oc();
    const vertex = (p: Vec2) => keep(keep(new k.BRepBuilderAPI_MakeVertex(keep(flat(p)))).Vertex());
    const wire = keep(new k.BRepBuilderAPI_MakeWire());
    const first = vertex(start);
    let from = start;
    let v = first;
    drawn.forEach((stroke, i) => {
      const end = closed && i === drawn.length - 1 ? first : vertex(stroke.to);
      wire.Add(strokeEdge(keep, from, v, stroke, end));
      [from, v] = [stroke.to, end];
    });
    return nameCurves(
      wrap(wire.Wire()),
      drawn.map(stroke => stroke.curve),
    );
  });
}

function strokeEdge(keep: Keep, from: Vec2, v0: TopoDS_Vertex, s: Stroke, v1: TopoDS_Vertex): TopoDS_Edge {
  const k = oc();
  if (s.t === 'arc') {
    const arc = keep(new k.GC_MakeArcOfCircle(keep(flat(from)), keep(flat(s.via)), keep(flat(s.to))));
    // Three points on one line make no arc.
    if (arc.IsDone()) return keep(keep(new k.BRepBuilderAPI_MakeEdge(keep(arc.Value()), v0, v1)).Edge());
  }
  if (s.t === 'bez') {
    const poles = pointList(
      keep,
      [from, s.c1, s.c2, s.to].map(([x, y]): Vec3 => [x, y, 0]),
    );
    const curve = keep(new k.Geom_BezierCurve(poles));
    return keep(keep(new k.BRepBuilderAPI_MakeEdge(curve, v0, v1, 0, 1)).Edge());
  }
  return keep(keep(new k.BRepBuilderAPI_MakeEdge(v0, v1)).Edge());
}

const wireOfEdge = (keep: Keep, edge: { Edge(): TopoDS_Edge; delete(): void }): KernelShape =>
  wrap(keep(new (oc().BRepBuilderAPI_MakeWire)(keep(keep(edge).Edge()))).Wire());

/** A circle of one edge, counter-clockwise. */
export const circleWire = (c: Vec2, r: number): KernelShape =>
  scoped(keep => {
    const k = oc();
    const circle = keep(new k.gp_Circ(frame2(keep, [...c, 0], [0, 0, 1], [1, 0, 0]), r));
    return wireOfEdge(keep, new k.BRepBuilderAPI_MakeEdge(circle));
  });

/** An ellipse of one edge, counter-clockwise; `angle` (in radians) is that of the larger radius. */
export const ellipseWire = (c: Vec2, major: number, minor: number, angle: number): KernelShape =>
  scoped(keep => {
    const k = oc();
    const frame = frame2(keep, [...c, 0], [0, 0, 1], [Math.cos(angle), Math.sin(angle), 0]);
    const ellipse = keep(new k.gp_Elips(frame, major, minor));
    return wireOfEdge(keep, new k.BRepBuilderAPI_MakeEdge(ellipse));
  });

/** Straight edges from point to point. */
export const polylineWire = (pts: readonly Vec3[]): KernelShape =>
  scoped(keep => {
    const k = oc();
    const wire = keep(new k.BRepBuilderAPI_MakeWire());
    const vertices = pts.map(p => keep(keep(new k.BRepBuilderAPI_MakeVertex(keep(pnt(p)))).Vertex()));
    for (let i = 1; i < vertices.length; i++)
      wire.Add(keep(keep(new k.BRepBuilderAPI_MakeEdge(vertices[i - 1], vertices[i])).Edge()));
    return wrap(wire.Wire());
  });

/** One smooth edge that passes within `tolerance` of the points. */
export const smoothWire = (pts: readonly Vec3[], tolerance: number): KernelShape =>
  scoped(keep => {
    const k = oc();
    const fit = keep(
      new k.GeomAPI_PointsToBSpline(pointList(keep, pts), 3, 8, k.GeomAbs_Shape.GeomAbs_C2, tolerance),
    );
    if (!fit.IsDone()) throw new Error('Exception: no curve through these points');
    return wireOfEdge(keep, new k.BRepBuilderAPI_MakeEdge(keep(fit.Curve())));
  });

/** The same wire, run through the other way. */
export const reversed = (shape: KernelShape): KernelShape => wrap(shape.wrapped.Reversed());
