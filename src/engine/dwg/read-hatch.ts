// The loops and pattern lines of a hatch in a file.
import * as cad from '@node-projects/acad-ts';
import { inSteps, toDegrees } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { crs, len, polar, TAU } from '../../base/vec2';
import { ellipsePt, fitSpline, heading, splinePoly, straight, sweep, withoutRepeats } from '../draft/curves';
import type { Ellipse, Family, Hatch, Vertex } from '../draft/types';

export const xyOf = ({ x, y }: { x: number; y: number }): Vec2 => [x, y];

type Round = cad.HatchBoundaryPathArc | cad.HatchBoundaryPathEllipse;

/** A clockwise edge has its angles stored mirrored. */
function anglesOf({ startAngle, endAngle, counterClockWise }: Round): [start: number, turn: number] {
  const sign = counterClockWise ? 1 : -1;
  return [sign * startAngle, sign * sweep({ a0: startAngle, a1: endAngle })];
}

function arcEdge(edge: cad.HatchBoundaryPathArc): Vertex[] {
  const [start, turn] = anglesOf(edge);
  const at = (part: number) => polar(xyOf(edge.center), edge.radius, start + turn * part);
  // In halves, since it may be a whole circle.
  return [[...at(0), Math.tan(turn / 8)], [...at(0.5), Math.tan(turn / 8)], straight(at(1))];
}

function ellipseEdge(edge: cad.HatchBoundaryPathEllipse, inDxf: boolean): Vec2[] {
  const ratio = edge.minorToMajorRatio;
  const ellipse: Ellipse = { t: 'ellipse', c: xyOf(edge.center), mx: xyOf(edge.majorAxisEndPoint), ratio };
  // DXF holds true angles here, DWG the parameters.
  const parameter = (angle: number) => (inDxf ? Math.atan2(Math.sin(angle) / ratio, Math.cos(angle)) : angle);
  const [startAngle, endAngle] = [edge.startAngle, edge.endAngle].map(parameter);
  const whole = Math.abs(edge.endAngle - edge.startAngle) >= TAU - 1e-9;
  const { counterClockWise } = edge;
  const [start, turn] = anglesOf({
    startAngle,
    endAngle: whole ? startAngle : endAngle,
    counterClockWise,
  } as Round);
  return inSteps(64).map(part => ellipsePt(ellipse, start + turn * part));
}

function splineEdge({
  controlPoints,
  fitPoints,
  degree,
  knots,
  weights,
  isRational,
}: cad.HatchBoundaryPathSpline): Vec2[] {
  const ctrl = controlPoints.map(xyOf);
  if (ctrl.length > 1)
    return splinePoly({ t: 'spline', deg: degree, ctrl, knots, w: isRational ? weights : [] });
  const fitted = fitSpline(fitPoints.map(xyOf));
  return fitted?.t === 'spline' ? splinePoly(fitted) : fitPoints.map(xyOf);
}

function edgeVertices(edge: cad.HatchBoundaryPathEdge, inDxf: boolean): Vertex[] {
  if (edge instanceof cad.HatchBoundaryPathPolyline)
    return edge.vertices.map(({ x, y, z }) => [x, y, z || 0]);
  if (edge instanceof cad.HatchBoundaryPathLine) return [edge.start, edge.end].map(p => straight(xyOf(p)));
  if (edge instanceof cad.HatchBoundaryPathArc) return arcEdge(edge);
  if (edge instanceof cad.HatchBoundaryPathEllipse) return ellipseEdge(edge, inDxf).map(straight);
  return splineEdge(edge as cad.HatchBoundaryPathSpline).map(straight);
}

function familyOf({ angle, offset, basePoint }: cad.HatchPatternLine): Family {
  const step: Vec2 = offset ? xyOf(offset) : [0, 1];
  const spacing = Math.abs(crs(heading(angle), step)) || len(step) || 1;
  const shift = crs(heading(angle), xyOf(basePoint));
  return Math.abs(shift) > 1e-9 ? [toDegrees(angle), spacing, shift] : [toDegrees(angle), spacing];
}

const MOST_FAMILIES = 12;

export function hatchIn(e: cad.Hatch, inDxf: boolean): Hatch | null {
  const loops = e.paths
    .map(({ edges }) =>
      withoutRepeats(
        edges.flatMap(edge => edgeVertices(edge, inDxf)),
        true,
      ),
    )
    .filter(loop => loop.length > 2 || (loop.length === 2 && loop.some(([, , bulge]) => bulge)));
  if (!loops.length) return null;
  const fam = e.isSolid ? [] : (e.pattern?.lines ?? []).slice(0, MOST_FAMILIES).map(familyOf);
  const pat = e.isSolid ? 'SOLID' : e.pattern?.name || 'ANSI31';
  return {
    t: 'hatch',
    loops,
    pat,
    sc: e.patternScale || 1,
    ang: toDegrees(e.patternAngle || 0),
    ...(fam.length && { fam }),
  };
}
