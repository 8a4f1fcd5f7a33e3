// Whether two faces are pieces of one surface. It is asked for several ends, and each answer is as fine as its end needs:
//   surfaceKey, isSameWall  planes and cylinders, among thousands of faces
//   roundKey                cones, balls and rings as well
//   patchKey                free faces
//   areOneSurface           neighbours that are to become one face
//   liesOnSurfaceOf         two round faces anywhere
//   shareSurface            pieces of a face that the kernel cut up
//   isSameFlat              one flat face in two solids
import type { BRepAdaptor_Surface, Geom_Surface } from 'replicad-opencascadejs';
import { inSteps } from '../../../../base/numbers';
import { cross, dist, dot, len, near3, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { pointsOnEdge } from './edges';
import { take } from './points';
import { oc, scoped } from '../runtime';
import {
  axisOfFace,
  faceCentre,
  isFlatFace,
  onSurface,
  parameterRange,
  placesOn,
  planeOfFace,
  sideOf,
  surfacePoint,
  type SurfaceType,
  surfaceType,
} from './surfaces';
import { endsOf, ringOf, tipOf } from './turned-surfaces';

const keys = new WeakMap<KernelShape, string>();

/** Equal for faces that lie on one plane or one cylinder and face the same way; empty for other surfaces. */
export function surfaceKey(face: KernelShape): string {
  let key = keys.get(face);
  if (key === undefined) keys.set(face, (key = makeSurfaceKey(face)));
  return key;
}

function makeSurfaceKey(face: KernelShape): string {
  const type = surfaceType(face);
  if (type === 'PLANE') {
    const { o, n } = planeOfFace(face);
    return ['P', ...[...n, dot(o, n)].map(step)].join();
  }
  if (type === 'CYLINDRE') {
    const { o, d, r } = axisOfFace(face)!;
    const along = d.find(v => Math.abs(v) > 1e-3)! < 0 ? scale(d, -1) : d;
    const nearestToOrigin = sub(o, scale(along, dot(o, along)));
    return ['C', ...[...along, ...nearestToOrigin, r].map(step)].join();
  }
  return '';
}

/** Whether two faces lie on one plane or one cylinder and look the same way. */
export const isSameWall = (a: KernelShape, b: KernelShape): boolean =>
  surfaceKey(a) !== '' && surfaceKey(a) === surfaceKey(b);

/** As `surfaceKey`, for cones, balls and rings too. Within a ten thousandth of a millimetre, unless something finer is asked for. */
export function roundKey(face: KernelShape, near = 1e-4): string {
  const axis = axisOfFace(face);
  if (surfaceKey(face) || !axis) return surfaceKey(face);
  const { o, d, r } = axis;
  const type = surfaceType(face);
  const [at, size] = type === 'CONE' ? tipOfCone(face) : [o, r];
  const way = d.find(x => Math.abs(x) > 1e-3)! < 0 ? -1 : 1;
  const turn = type === 'SPHERE' ? [] : d.map(x => x * way);
  const tube = type === 'TORUS' ? ringOf(face).tube : 0;
  return [type, ...[...at, ...turn, Math.abs(size), tube].map(x => Math.round(x / near))].join();
}

/** With how much it leans. Its axis is known at the height of the face, which differs between its pieces. */
function tipOfCone(face: KernelShape): [Vec3, number] {
  const { o, d } = axisOfFace(face)!;
  const [a, b] = endsOf(face);
  return [tipOf(a.o, b.o, o, d), dot(a.n, d)];
}

/** Equal for free faces that are cut from one surface. */
export const patchKey = (face: KernelShape): string =>
  onSurface(face, s => {
    const [u, v] = [s.FirstUParameter(), s.FirstVParameter()];
    const [w, h] = [s.LastUParameter() - u, s.LastVParameter() - v];
    const places = [[0.13, 0.21], [0.52, 0.64], [0.91, 0.87]]; // biome-ignore format: points
    return places.flatMap(([a, b]) => take(s.Value(u + a * w, v + b * h)).map(step)).join();
  });

// Off the round values that drawings use, so that noise does not put two equal ones into two steps.
const step = (v: number): number => Math.round(v * 1e5 + 0.271);

/** Whether a flat face of another solid is the same one, whichever way it looks. */
export const isSameFlat = (a: KernelShape, b: KernelShape): boolean =>
  isFlatFace(a) &&
  isFlatFace(b) &&
  Math.abs(dot(planeOfFace(a).n, planeOfFace(b).n)) > 1 - 1e-9 &&
  near3(faceCentre(a), faceCentre(b), 1e-5);

/** The kernel makes nothing sound of the pieces of a ring. */
const NOT_ASKED = new Set<SurfaceType>(['PLANE', 'CYLINDRE', 'TORUS']);

/** In millimetres. */
const NEAR = 1e-5;

/** Of two faces that meet at an edge: whether they may become one. */
export function areOneSurface(a: KernelShape, b: KernelShape, edge: KernelShape): boolean {
  const type = surfaceType(a);
  if (surfaceType(b) !== type || NOT_ASKED.has(type)) return false;
  if (shareSurface(a, b)) return true;
  if (type === 'EXTRUSION_SURFACE') return areOneWall(a, b, edge);
  return (type === 'CONE' || type === 'SPHERE') && liesOnSurfaceOf(a, b, NEAR);
}

/** Of any two faces of one kind, but no free ones: whether the second lies on the surface of the first. */
export function liesOnSurfaceOf(a: KernelShape, b: KernelShape, near: number): boolean {
  const side = surfaceType(a) === surfaceType(b) && sideOf(a);
  return !!side && placesOn(b).every(p => Math.abs(side(p)) < near);
}

/** Whether the kernel holds one surface for both, as for the pieces that it cut a face into. */
export const shareSurface = (a: KernelShape, b: KernelShape): boolean =>
  scoped(keep => {
    const k = oc();
    const [here, there] = [a, b].map(() => keep(new k.TopLoc_Location()));
    const one = keep(k.BRep_Tool.Surface(a.wrapped, here)) as Geom_Surface & {
      isAliasOf(other: unknown): boolean;
    };
    return one.isAliasOf(keep(k.BRep_Tool.Surface(b.wrapped, there))) && here.IsEqual(there);
  });

/** Walls that were extruded from one curve, one on the other. */
const areOneWall = (a: KernelShape, b: KernelShape, edge: KernelShape): boolean =>
  scoped(keep => {
    const [one, other] = [a, b].map(wall => keep(new (oc().BRepAdaptor_Surface)(wall.wrapped, false)));
    const way = take(one.Direction());
    const isAlong = (from: Vec3, to: Vec3) => len(cross(sub(to, from), way)) < NEAR;
    const [start, middle, end] = pointsOnEdge(edge, [0, 0.5, 1]);
    if (len(cross(take(other.Direction()), way)) > 1e-7 || (isAlong(start, middle) && isAlong(start, end)))
      return false;
    // Mostly the curve is even the same, and asking for the nearest points of another one takes long.
    const at = (wall: BRepAdaptor_Surface, u: number) => take(wall.Value(u, 0));
    const { u } = parameterRange(b);
    const isSame = inSteps(7).every(t => {
      const here = u[0] + (u[1] - u[0]) * t;
      return isAlong(at(one, here), at(other, here));
    });
    return isSame || placesOn(b).every(p => dist(surfacePoint(a, p), p) < NEAR);
  });
