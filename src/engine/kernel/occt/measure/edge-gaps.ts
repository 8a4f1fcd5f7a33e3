// An edge may lie beside its face, as far as its tolerance says: where a free-form side ends a little before its
// neighbour, the kernel closes the rest that way. What lies between the two belongs to the skin, as triangles show it.
import type { TopoDS_Edge } from 'replicad-opencascadejs';
import { inSteps } from '../../../../base/numbers';
import { add, cross, dist, dot, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { curveOnFace, take, visit } from '../shape';
import { oc, scoped } from '../runtime';
import { tangentPlanes } from './smooth-patch';

/** A quadrangle between the surface and the edge: its area as a vector out of the solid, its middle, and its area. */
interface Gap {
  way: Vec3;
  middle: Vec3;
  area: number;
}

/** Nearer than this, nothing is lost that could be seen. */
const LOOSE = 1e-3;

export const gapsOf = (face: KernelShape): Gap[] =>
  scoped(keep => {
    const { BRep_Tool, TopAbs_ShapeEnum, TopoDS } = oc();
    if (!(BRep_Tool.MaxTolerance(face.wrapped, TopAbs_ShapeEnum.TopAbs_EDGE) > LOOSE)) return [];
    const gaps: Gap[] = [];
    visit(face, 'edge', raw => {
      const edge = keep(TopoDS.Edge(raw));
      const tolerance = BRep_Tool.Tolerance(edge);
      if (tolerance > LOOSE && !BRep_Tool.Degenerated(edge)) gaps.push(...gapsAlong(face, edge, tolerance));
    });
    return gaps;
  });

function gapsAlong(face: KernelShape, edge: TopoDS_Edge, tolerance: number): Gap[] {
  const { places, points } = bothSides(face, edge);
  const planes = tangentPlanes(face, places);
  // Else the two do not run alongside each other.
  if (!planes.every(({ o }, i) => dist(o, points[i]) < 2 * tolerance)) return [];
  const turn = edge.Orientation() === oc().TopAbs_Orientation.TopAbs_REVERSED ? -1 : 1;
  return planes.slice(1).map(({ o: b, n }, i) => {
    const { o: a } = planes[i];
    const way = scale(cross(sub(points[i], b), sub(points[i + 1], a)), turn / 2);
    const middle = scale(add(add(a, b), add(points[i], points[i + 1])), 1 / 4);
    return { way, middle, area: dot(way, n) };
  });
}

/** Places along an edge in the parameters of the surface, and where the edge itself is there. */
const bothSides = (
  face: KernelShape,
  edge: TopoDS_Edge,
): { places: { u: number; v: number }[]; points: Vec3[] } =>
  scoped(keep => {
    const onFace = curveOnFace(keep, edge, face);
    const curve = keep(new (oc().BRepAdaptor_Curve)(edge));
    const [first, last] = [onFace.FirstParameter(), onFace.LastParameter()];
    const spans = curve.NbIntervals(oc().GeomAbs_Shape.GeomAbs_CN);
    const ts = inSteps(Math.min(256, Math.max(32, 8 * spans))).map(t => first + (last - first) * t);
    return {
      places: ts.map(t => {
        const place = keep(onFace.Value(t));
        return { u: place.X(), v: place.Y() };
      }),
      points: ts.map(t => take(curve.Value(t))),
    };
  });
