// Which faces are pieces of one curved surface. Those of planes and cylinders have a key that tells it.
import type { BRepAdaptor_Surface, Geom_Surface } from 'replicad-opencascadejs';
import { inSteps } from '../../../../base/numbers';
import { cross, dist, len, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { pointsOnEdge } from './edges';
import { take } from './points';
import { oc, scoped } from '../runtime';
import { parameterRange, placesOn, sideOf, surfacePoint, type SurfaceType, surfaceType } from './surfaces';

/** The kernel makes nothing sound of the pieces of a ring. */
const NOT_ASKED = new Set<SurfaceType>(['PLANE', 'CYLINDRE', 'TORUS']);

/** In millimetres. */
const NEAR = 1e-5;

/** Of two faces that meet at an edge. */
export function areOneSurface(a: KernelShape, b: KernelShape, edge: KernelShape): boolean {
  const type = surfaceType(a);
  if (surfaceType(b) !== type || NOT_ASKED.has(type)) return false;
  if (shareSurface(a, b)) return true;
  if (type === 'EXTRUSION_SURFACE') return areOneWall(a, b, edge);
  if (type !== 'CONE' && type !== 'SPHERE') return false;
  const side = sideOf(a)!;
  return placesOn(b).every(p => Math.abs(side(p)) < NEAR);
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
