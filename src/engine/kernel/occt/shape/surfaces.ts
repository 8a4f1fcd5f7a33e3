// Questions about one face.
import type { BRepAdaptor_Surface } from 'replicad-opencascadejs';
import { inSteps } from '../../../../base/numbers';
import { add, cross, dist, dot, len, mid, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape, SurfacePlace } from '../../types';
import { lasting, oc, R, scoped } from '../runtime';
import { pnt, take } from './points';
import { facesOf, sameShape, wiresOf } from './topology';

export type SurfaceType = InstanceType<typeof R.Face>['geomType'];

export const onSurface = <T>(face: KernelShape, ask: (surface: BRepAdaptor_Surface) => T): T =>
  scoped(keep => ask(keep(new (oc().BRepAdaptor_Surface)(face.wrapped, false))));

const types = new WeakMap<KernelShape, SurfaceType>();
/** What the kernel calls them is learned from the first of each kind. */
const named = new Map<unknown, SurfaceType>();
const reader = lasting(k => new k.BRepAdaptor_Surface());

/** "PLANE", "CYLINDRE", "CONE", "SPHERE", "TORUS" … Design files hold these texts. */
export function surfaceType(face: KernelShape): SurfaceType {
  let type = types.get(face);
  if (type) return type;
  const surface = reader();
  surface.Initialize(face.wrapped, false);
  const kind = surface.GetType();
  type = named.get(kind) ?? (face as unknown as InstanceType<typeof R.Face>).geomType;
  named.set(kind, type);
  types.set(face, type);
  return type;
}

export const isFlatFace = (face: KernelShape): boolean => surfaceType(face) === 'PLANE';
export const isFlatOrCylinder = (face: KernelShape): boolean =>
  isFlatFace(face) || surfaceType(face) === 'CYLINDRE';
/** What lies beside it at a distance is of the same kind, and goes on beyond its edges. */
export const isElementary = (face: KernelShape): boolean =>
  ['PLANE', 'CYLINDRE', 'CONE', 'SPHERE', 'TORUS'].includes(surfaceType(face));
export const isFreeFace = (face: KernelShape): boolean => surfaceType(face) === 'BSPLINE_SURFACE';

export const hasFreeFace = (shape: KernelShape): boolean => facesOf(shape).some(isFreeFace);

/** The corners of the face in the parameters of its surface. */
export function parameterRange(face: KernelShape): { u: [number, number]; v: [number, number] } {
  const { UMin, UMax, VMin, VMax } = oc().BRepTools.UVBounds(face.wrapped, 0, 0, 0, 0);
  return { u: [UMin, UMax], v: [VMin, VMax] };
}

const projector = lasting(k => new k.GeomAPI_ProjectPointOnSurf());

/** The parameters of the surface point nearest to `p`. */
export const parametersAt = (face: KernelShape, p: Vec3): [u: number, v: number] =>
  scoped(keep => {
    const k = oc();
    const surface = keep(k.BRep_Tool.Surface(face.wrapped));
    const algorithm = k.Extrema_ExtAlgo.Extrema_ExtAlgo_Grad;
    const projection = projector();
    projection.Init(keep(pnt(p)), surface, algorithm);
    const { U, V } = projection.LowerDistanceParameters(0, 0);
    return [U, V];
  });

/** For work that needs many points of one surface: `at` gives them by their parameters. */
export const surfacePoints = <T>(face: KernelShape, work: (at: (u: number, v: number) => Vec3) => T): T =>
  scoped(keep => {
    const surface = keep(new (oc().BRepAdaptor_Surface)(face.wrapped, false));
    const point = keep(new (oc().gp_Pnt)(0, 0, 0));
    return work((u, v) => {
      surface.D0(u, v, point);
      return [point.X(), point.Y(), point.Z()];
    });
  });

/** Two rows of points across the whole surface of which a face is a part. None where that has no end. */
export const rowsOfSurface = (face: KernelShape): [Vec3[], Vec3[]] | undefined =>
  onSurface(face, s => {
    const [from, to] = [s.FirstUParameter(), s.LastUParameter()];
    if (to - from > 1e50) return undefined;
    const { v } = parameterRange(face);
    const row = (at: number) => [0.1, 0.4, 0.8].map(t => take(s.Value(from + (to - from) * t, at)));
    return [row(v[0]), row(v[1])];
  });

export const pointAt = (face: KernelShape, u: number, v: number): Vec3 =>
  onSurface(face, surface => take(surface.Value(u, v)));

/** The point nearest to `p` on the surface of the face, also beyond its edges. */
export function surfacePoint(face: KernelShape, p: Vec3): Vec3 {
  if (surfaceType(face) === 'PLANE') {
    const { o, n } = planeOfFace(face);
    return add(p, scale(n, dot(sub(o, p), n)));
  }
  return pointAt(face, ...parametersAt(face, p));
}

/** What is asked of one face over and over, the kernel is told of once. */
const tangents = lasting(k => ({
  on: new k.BRepGProp_Face(false),
  point: new k.gp_Pnt(0, 0, 0),
  normal: new k.gp_Vec(0, 0, 0),
  face: null as KernelShape | null,
}));

/** The point at surface parameters, and the unit normal there, pointing out of the solid. */
export function tangentPlane(face: KernelShape, u: number, v: number): { o: Vec3; n: Vec3 } {
  const asked = tangents();
  const { on, point, normal } = asked;
  if (asked.face !== face) {
    asked.face = null;
    on.Load(face.wrapped);
    asked.face = face;
  }
  on.Normal(u, v, point, normal);
  return { o: [point.X(), point.Y(), point.Z()], n: norm([normal.X(), normal.Y(), normal.Z()]) };
}

const middle = ([a, b]: [number, number]) => (a + b) / 2;

/** The point of the surface halfway along both of its parameters. */
export function middleOf(face: KernelShape): Vec3 {
  const { u, v } = parameterRange(face);
  return pointAt(face, middle(u), middle(v));
}

/** The unit normal out of the solid, at the surface point nearest to `p` or in the middle of the face. */
export function normalAt(face: KernelShape, p?: Vec3): Vec3 {
  if (surfaceType(face) === 'PLANE') return planeOfFace(face).n;
  if (p) return tangentPlane(face, ...parametersAt(face, p)).n;
  const { u, v } = parameterRange(face);
  return tangentPlane(face, middle(u), middle(v)).n;
}

const planes = new WeakMap<KernelShape, { o: Vec3; n: Vec3 }>();

/** A point of a planar face's plane, and its unit normal out of the solid. */
export function planeOfFace(face: KernelShape): { o: Vec3; n: Vec3 } {
  let plane = planes.get(face);
  if (!plane) planes.set(face, (plane = tangentPlane(face, 0, 0)));
  return plane;
}

const centres = new WeakMap<KernelShape, Vec3>();

/** The centre of mass of the face's area. */
export function faceCentre(face: KernelShape): Vec3 {
  let centre = centres.get(face);
  if (!centre) centres.set(face, (centre = measureCentre(face)));
  return [...centre];
}

const measureCentre = (face: KernelShape): Vec3 =>
  scoped(keep => {
    const { BRepGProp } = oc();
    const props = keep(new (oc().GProp_GProps)());
    // On a plane the plain way is as exact, and fifty times as fast when there are many holes.
    if (surfaceType(face) === 'PLANE') BRepGProp.SurfaceProperties(face.wrapped, props, false, false);
    else BRepGProp.SurfaceProperties(face.wrapped, props, 1e-7, true);
    return take(props.CentreOfMass());
  });

/** A line around which a surface turns. `r` is its distance from the surface, for a sphere its radius. */
export interface RoundAxis {
  o: Vec3;
  d: Vec3;
  r: number;
}
const ROUND = new Set<SurfaceType>(['CYLINDRE', 'CONE', 'SPHERE', 'TORUS', 'REVOLUTION_SURFACE']);
const axes = new WeakMap<KernelShape, RoundAxis | null>();

/** The axis of a round face, with the radius halfway up; null for any other face. */
export function axisOfFace(face: KernelShape): RoundAxis | null {
  let axis = axes.get(face);
  if (axis === undefined) {
    axis = ROUND.has(surfaceType(face)) ? measureAxis(face) : null;
    axes.set(face, axis);
  }
  return axis;
}

/** The nearest point on the axis of a round face; null for others. */
export function footOnAxis(face: KernelShape, p: Vec3): Vec3 | null {
  const axis = axisOfFace(face);
  return axis && add(axis.o, scale(axis.d, dot(sub(p, axis.o), axis.d)));
}

function measureAxis(face: KernelShape): RoundAxis {
  const { v } = parameterRange(face);
  const inMiddle = circleAt(face, middle(v));
  // The ring of a circle that touches its axis has no width there.
  const { o, d, r } = inMiddle.r > 1e-6 ? inMiddle : circleAt(face, v[0] + (v[1] - v[0]) / 3);
  if (surfaceType(face) !== 'SPHERE') return { o, d, r };
  const centre = onSurface(face, s => take(s.Sphere().Location()));
  return { o: centre, d, r: Math.hypot(dist(centre, o), r) };
}

const ways = new WeakMap<KernelShape, Vec3>();

/** The direction of a cylinder's axis, to the last digit. */
export function wayOfCylinder(face: KernelShape): Vec3 {
  const known = ways.get(face);
  if (known) return known;
  const way = scoped((keep): Vec3 => {
    const round = keep(keep(new (oc().BRepAdaptor_Surface)(face.wrapped, false)).Cylinder());
    const d = keep(keep(round.Axis()).Direction());
    return [d.X(), d.Y(), d.Z()];
  });
  ways.set(face, way);
  return way;
}

// All these surfaces turn with their first parameter, whatever part of the turn the face covers.
function circleAt(face: KernelShape, v: number): RoundAxis {
  const third = (2 * Math.PI) / 3;
  const [a, b, c] = onSurface(face, s => [0, third, 2 * third].map(u => take(s.Value(u, v))));
  const o = scale(add(add(a, b), c), 1 / 3);
  return { o, d: norm(cross(sub(b, a), sub(c, a))), r: dist(o, a) };
}

/** Where the surface of a curved face lies; undefined where that cannot be told. */
export function placeOfSurface(face: KernelShape): SurfacePlace | undefined {
  const type = surfaceType(face);
  const axis = axisOfFace(face);
  if (type === 'CYLINDRE') return { points: [axis!.o], sizes: [axis!.r], along: axis!.d };
  if (type === 'SPHERE') return { points: [axis!.o], sizes: [axis!.r] };
  if (type === 'CONE') {
    const { o, r } = axis!;
    const end = circleAt(face, parameterRange(face).v[0]);
    const tip = add(o, scale(sub(end.o, o), r / (r - end.r)));
    return { points: [tip], sizes: [r / dist(o, tip)], along: norm(sub(o, tip)), hasTip: true };
  }
  const [u, v] = onSurface(face, s => [
    [s.FirstUParameter(), s.LastUParameter()],
    [s.FirstVParameter(), s.LastVParameter()],
  ]);
  const isEndless = ([from, to]: number[]) => to - from > 1e50;
  if (isEndless(u) || (axis && isEndless(v))) return undefined;
  const rows = isEndless(v) ? [0, 1] : [0.1, 0.8].map(t => v[0] + (v[1] - v[0]) * t);
  if (axis) {
    const circles = rows.map(at => circleAt(face, at));
    return { points: circles.map(({ o }) => o), sizes: circles.map(({ r }) => r) };
  }
  const [low, high] = rows.map(at => [0.1, 0.4, 0.8].map(t => pointAt(face, u[0] + (u[1] - u[0]) * t, at)));
  return isEndless(v)
    ? { points: low, sizes: [], along: norm(sub(high[0], low[0])) }
    : { points: [...low, ...high], sizes: [] };
}

const places = new WeakMap<KernelShape, Vec3[]>();
/** Some places all over a face; where it has holes, they may lie in one. */
export function placesOn(face: KernelShape): Vec3[] {
  let found = places.get(face);
  if (found) return found;
  const { u, v } = parameterRange(face);
  const at = ([from, to]: [number, number], t: number) => from + t * (to - from);
  found = surfacePoints(face, point => [0.2, 0.45, 0.7].flatMap(s => [0.1, 0.8].map(t => point(at(u, s), at(v, t))))); // biome-ignore format: one call
  places.set(face, found);
  return found;
}

/** Tells how far a point lies on one side of the surface of a face, or below 0 on the other; null for free surfaces. */
export function sideOf(face: KernelShape): ((p: Vec3) => number) | null {
  const type = surfaceType(face);
  if (type === 'PLANE') {
    const { o, n } = planeOfFace(face);
    return p => dot(sub(p, o), n);
  }
  const axis = axisOfFace(face);
  if (!axis || type === 'REVOLUTION_SURFACE') return null;
  const { o, d, r } = axis;
  if (type === 'SPHERE') return p => dist(p, o) - r;
  const place = (p: Vec3, from: Vec3) => ({
    out: len(cross(sub(p, from), d)),
    up: dot(sub(p, from), d),
  });
  if (type === 'CYLINDRE') return p => place(p, o).out - r;
  if (type === 'CONE') {
    const { points, sizes, along } = placeOfSurface(face)!;
    const slope = Math.sign(dot(along!, d)) * sizes[0];
    return p => (place(p, points[0]).out - slope * place(p, points[0]).up) / Math.hypot(1, slope);
  }
  const [low, high] = crestsOf(face);
  const centre = mid(low.o, high.o);
  const minor = dist(low.o, high.o) / 2;
  return p => Math.hypot(place(p, centre).out - low.r, place(p, centre).up) - minor;
}

/** The two circles in which a ring lies flat on a plate, from either side. */
export const crestsOf = (ring: KernelShape): RoundAxis[] =>
  [-1, 1].map(side => circleAt(ring, (side * Math.PI) / 2));

/** The smallest radius with which a round face bulges out of the solid; infinite for any other face. */
export function bulgeOf(face: KernelShape): number {
  if (!['CYLINDRE', 'SPHERE', 'TORUS'].includes(surfaceType(face))) return Infinity;
  const { u, v } = parameterRange(face);
  const at = (s: number, t: number): Vec3 =>
    pointAt(face, u[0] + (u[1] - u[0]) * s, v[0] + (v[1] - v[0]) * t);
  const turns = [at(0.6, 0.5), at(0.5, 0.6)].map(p => {
    const way = sub(p, at(0.5, 0.5));
    return dot(sub(normalAt(face, p), normalAt(face, at(0.5, 0.5))), way) / dot(way, way);
  });
  const sharpest = Math.max(...turns);
  return sharpest > 1e-9 ? 1 / sharpest : Infinity;
}

/** True for a cone that goes on behind its tip, upside down: the kernel takes that for a sound face. */
export function runsThroughTip(face: KernelShape): boolean {
  if (surfaceType(face) !== 'CONE') return false;
  const { o, d } = axisOfFace(face)!;
  const { u, v } = parameterRange(face);
  const [a, b] = v.map(at => cross(sub(pointAt(face, u[0], at), o), d));
  // One that ends in its tip, as a drilled hole does, has no width there but for rounding.
  return dot(a, b) < -1e-6 * Math.max(len(a), len(b));
}

export const outerWireOf = (face: KernelShape): KernelShape =>
  new R.Wire(oc().BRepTools.OuterWire(face.wrapped));

/** The outline of a face, and the outlines of its holes. */
export function wiresOfFace(face: KernelShape): { outer: KernelShape; holes: KernelShape[] } {
  const outer = outerWireOf(face);
  const holes = wiresOf(face).filter(wire => !sameShape(wire, outer));
  return { outer, holes };
}

/** Points with their normals in `steps` + 1 rows and columns, evenly over the parameters of a face. */
export function surfaceGrid(face: KernelShape, steps: number): { o: Vec3; n: Vec3 }[][] {
  const { u, v } = parameterRange(face);
  const along = ([from, to]: [number, number]) => inSteps(steps).map(t => from + (to - from) * t);
  return along(u).map(s => along(v).map(t => tangentPlane(face, s, t)));
}
