// The surface of a face as its integrals need it: thousands of points with their normals, quickly, and the lines
// between which it is smooth.
import type { Adaptor3d_Surface, BRepAdaptor_Surface, Geom_BSplineSurface } from 'replicad-opencascadejs';
import { add, cross, dot, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { axisOfFace, numbersOf, parameterRange, type SurfaceType, surfaceType, take } from '../shape';
import { type Keep, oc, scoped } from '../runtime';
import { type Evaluate, splineSurface } from './spline-surface';

export interface SmoothPatch {
  evaluate: Evaluate;
  us: number[];
  vs: number[];
  /** How many Gauss points are enough from one break to the next. */
  points: [u: number, v: number];
  /** One piece of a free form may turn much, so that its area needs more. */
  isFree: boolean;
}

export function smoothPatch(keep: Keep, face: KernelShape): SmoothPatch {
  const type = surfaceType(face);
  const surface = keep(new (oc().BRepAdaptor_Surface)(face.wrapped, true));
  const spline = splineUnder(keep, surface, type);
  const evaluate = evaluator(keep, face, surface, spline);
  const simple = ELEMENTARY[type];
  if (simple) {
    const { u, v } = parameterRange(face);
    return {
      us: inSteps(u, simple.u),
      vs: inSteps(v, simple.v),
      points: simple.points,
      isFree: false,
      evaluate,
    };
  }
  const [us, vs] = (['U', 'V'] as const).map((way, i) => {
    const breaks = breaksOf(keep, surface, way);
    return anglesOf(keep, surface)[i] ? inSteps(breaks, QUARTER) : breaks;
  });
  return { us, vs, points: pointsFor(surface, type, spline), isFree: spline !== null, evaluate };
}

/** Which of the two parameters are angles. Also an offset surface has those of the one that it lies beside. */
function anglesOf(keep: Keep, surface: Adaptor3d_Surface): [u: boolean, v: boolean] {
  const type = surface.GetType();
  const isRound = () => ROUND.has(keep(surface.BasisCurve()).GetType());
  if (type === 'GeomAbs_OffsetSurface') return anglesOf(keep, keep(surface.BasisSurface()));
  if (type === 'GeomAbs_SurfaceOfExtrusion') return [isRound(), false];
  if (type === 'GeomAbs_SurfaceOfRevolution') return [true, isRound()];
  return [TURNING.has(type), BALLS.has(type)];
}

const ROUND = new Set<string>(['GeomAbs_Circle', 'GeomAbs_Ellipse']);
const BALLS = new Set<string>(['GeomAbs_Sphere', 'GeomAbs_Torus']);
const TURNING = new Set<string>([...BALLS, 'GeomAbs_Cylinder', 'GeomAbs_Cone']);

/** As many Gauss points do for what is no polynomial, such as a quarter of a circle. */
export const SMOOTH = 8;
/** A little more, so that rounding adds no steps. */
export const QUARTER = Math.PI / 2 + 1e-9;

/** As `tangentPlane` for each place. For hundreds of them on a spline it takes a fifth of the time. */
export const tangentPlanes = (
  face: KernelShape,
  places: readonly { u: number; v: number }[],
): { o: Vec3; n: Vec3 }[] =>
  scoped(keep => {
    const { evaluate } = smoothPatch(keep, face);
    const sign = face.wrapped.Orientation() === oc().TopAbs_Orientation.TopAbs_REVERSED ? -1 : 1;
    const into = new Float64Array(6);
    return places.map(({ u, v }) => {
      evaluate(u, v, into);
      const [x, y, z, nx, ny, nz] = into;
      return { o: [x, y, z], n: norm([sign * nx, sign * ny, sign * nz]) };
    });
  });

/** How far apart the breaks may be, and the Gauss points between them. */
const ELEMENTARY: Partial<Record<SurfaceType, { u: number; v: number; points: [number, number] }>> = {
  PLANE: { u: Infinity, v: Infinity, points: [2, 2] },
  CYLINDRE: { u: QUARTER, v: Infinity, points: [SMOOTH, 2] },
  CONE: { u: QUARTER, v: Infinity, points: [SMOOTH, 2] },
  SPHERE: { u: QUARTER, v: QUARTER, points: [SMOOTH, SMOOTH] },
  TORUS: { u: QUARTER, v: QUARTER, points: [SMOOTH, SMOOTH] },
};

function evaluator(
  keep: Keep,
  face: KernelShape,
  surface: BRepAdaptor_Surface,
  spline: Geom_BSplineSurface | null,
): Evaluate {
  const asked = () => askKernel(keep, face);
  const round = axisOfFace(face);
  if (round) return around(asked(), round);
  const type = surfaceType(face);
  if (type === 'PLANE') return level(asked());
  if (type === 'EXTRUSION_SURFACE') return straight(asked(), take(surface.Direction()));
  if (!spline || spline.IsUPeriodic() || spline.IsVPeriodic()) return asked();
  return splineSurface(keep, spline, type === 'OFFSET_SURFACE' ? surface.OffsetValue() : 0) ?? asked();
}

/** The spline that a face lies on, or beside. */
function splineUnder(keep: Keep, surface: BRepAdaptor_Surface, type: SurfaceType) {
  if (type === 'BSPLINE_SURFACE') return keep(surface.BSpline());
  if (type !== 'OFFSET_SURFACE') return null;
  const basis = keep(surface.BasisSurface());
  return basis.GetType() === 'GeomAbs_BSplineSurface' ? keep(basis.BSpline()) : null;
}

/** How many Gauss points are exact along a polynomial, for the volume behind it. */
export const pointsOfDegree = (degree: number): number => Math.ceil(1.5 * degree);
/** Areas are no polynomials. */
const LEAST = 6;

function pointsFor(
  surface: BRepAdaptor_Surface,
  type: SurfaceType,
  spline: Geom_BSplineSurface | null,
): [u: number, v: number] {
  if (type === 'EXTRUSION_SURFACE') return [pointsAlong(surface), 2];
  if (type === 'REVOLUTION_SURFACE') return [SMOOTH, pointsAlong(surface)];
  if (!spline) return [SMOOTH, SMOOTH];
  const isPolynomial = type === 'BSPLINE_SURFACE' && !spline.IsURational() && !spline.IsVRational();
  const along = (degree: number) => Math.max(isPolynomial ? LEAST : SMOOTH, pointsOfDegree(degree));
  return [along(spline.UDegree()), along(spline.VDegree())];
}

function pointsAlong(surface: BRepAdaptor_Surface): number {
  const curve = surface.BasisCurve();
  const isSpline = curve.GetType() === 'GeomAbs_BSplineCurve';
  const points = isSpline ? Math.max(SMOOTH, pointsOfDegree(curve.Degree())) : SMOOTH;
  curve.delete();
  return points;
}

function breaksOf(keep: Keep, surface: BRepAdaptor_Surface, way: 'U' | 'V'): number[] {
  const k = oc();
  const smooth = k.GeomAbs_Shape.GeomAbs_CN;
  const list = keep(new k.NCollection_Array1_double(1, surface[`Nb${way}Intervals`](smooth) + 1));
  surface[`${way}Intervals`](list, smooth);
  return numbersOf(list);
}

/** The same breaks with more between them, nowhere further apart than `step`. */
export const inSteps = (breaks: number[], step: number): number[] =>
  breaks.flatMap((to, i) => {
    const from = breaks[i - 1] ?? to;
    const count = Math.max(1, Math.ceil((to - from) / step));
    return Array.from({ length: count }, (_, j) => from + ((to - from) * (j + 1)) / count);
  });

/** Two thousand points in a hundredth of a second: the other ways ask it as little as they can. */
function askKernel(keep: Keep, face: KernelShape): Evaluate {
  const k = oc();
  const oriented = keep(new k.BRepGProp_Face(face.wrapped, false));
  const point = keep(new k.gp_Pnt(0, 0, 0));
  const normal = keep(new k.gp_Vec(0, 0, 0));
  const sign = face.wrapped.Orientation() === k.TopAbs_Orientation.TopAbs_REVERSED ? -1 : 1;
  return (u, v, into) => {
    oriented.Normal(u, v, point, normal);
    [into[0], into[1], into[2]] = [point.X(), point.Y(), point.Z()];
    [into[3], into[4], into[5]] = [sign * normal.X(), sign * normal.Y(), sign * normal.Z()];
  };
}

function level(ask: Evaluate): Evaluate {
  const [o, u1, v1] = [0, 1, 2].map(() => new Float64Array(6));
  ask(0, 0, o);
  ask(1, 0, u1);
  ask(0, 1, v1);
  return (u, v, into) => {
    into.set(o);
    for (let i = 0; i < 3; i++) into[i] += u * (u1[i] - o[i]) + v * (v1[i] - o[i]);
  };
}

/** All points with one first parameter lie on a straight line, and look the same way. */
function straight(ask: Evaluate, way: Vec3): Evaluate {
  const feet = new Map<number, Float64Array>();
  return (u, v, into) => {
    let foot = feet.get(u);
    if (!foot) {
      feet.set(u, (foot = new Float64Array(6)));
      ask(u, 0, foot);
    }
    into.set(foot);
    for (let i = 0; i < 3; i++) into[i] += v * way[i];
  };
}

/** All points with one second parameter lie on a circle around the axis. */
function around(ask: Evaluate, { o, d }: { o: Vec3; d: Vec3 }): Evaluate {
  const first = new Float64Array(6);
  const turns: [still: Vec3, x: Vec3, y: Vec3][] = [];
  let row = Number.NaN;
  return (u, v, into) => {
    if (v !== row) {
      row = v;
      ask(0, v, first);
      turns[0] = turning(sub([first[0], first[1], first[2]], o), d);
      turns[0][0] = add(turns[0][0], o);
      turns[1] = turning([first[3], first[4], first[5]], d);
    }
    const [sin, cos] = [Math.sin(u), Math.cos(u)];
    for (let k = 0; k < 2; k++) {
      const [still, x, y] = turns[k];
      for (let i = 0; i < 3; i++) into[3 * k + i] = still[i] + cos * x[i] + sin * y[i];
    }
  };
}

/** What stays of a vector that turns about `d`, and where the rest of it is at the start and after a quarter. */
function turning(p: Vec3, d: Vec3): [Vec3, Vec3, Vec3] {
  const still = scale(d, dot(p, d));
  const x = sub(p, still);
  return [still, x, cross(d, x)];
}
