// Faces that go on beyond their edges.
import { cross, len, sub } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { oc, scoped } from '../../runtime';
import { axisOfFace, parameterRange, pointAt, surfaceType, wrap } from '../../shape';

/**
 * The whole surface that a face is part of. Planes, cylinders and cones have no end of their own:
 * they go on for `reach`.
 */
export const wholeSurface = (face: KernelShape, reach: number): KernelShape =>
  scoped(keep => {
    const k = oc();
    const surface = keep(k.BRep_Tool.Surface(face.wrapped));
    const own = surface.Bounds(0, 0, 0, 0);
    const { u, v } = parameterRange(face);
    const within = (limit: number, at: number) => (Math.abs(limit) < 1e50 ? limit : at);
    const u1 = within(own.U1, u[0] - reach);
    const u2 = within(own.U2, u[1] + reach);
    const [v1, v2] = beforeTip(face, within(own.V1, v[0] - reach), within(own.V2, v[1] + reach));
    return wrap(keep(new k.BRepBuilderAPI_MakeFace(surface, u1, u2, v1, v2, 1e-6)).Face());
  });

/** A cone stops short of its tip: beyond it there is a second one, upside down. */
function beforeTip(face: KernelShape, v1: number, v2: number): [number, number] {
  if (surfaceType(face) !== 'CONE') return [v1, v2];
  const { o, d } = axisOfFace(face)!;
  const { u, v } = parameterRange(face);
  const radius = (at: number) => len(cross(sub(pointAt(face, u[0], at), o), d));
  const growth = (radius(v[1]) - radius(v[0])) / (v[1] - v[0]);
  const tip = v[0] - radius(v[0]) / growth;
  return growth > 0 ? [Math.max(v1, tip), v2] : [v1, Math.min(v2, tip)];
}
