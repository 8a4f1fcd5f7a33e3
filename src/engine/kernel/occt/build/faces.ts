// Planar faces from closed wires.
import { dist, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { wireAlong } from './curves';
import {
  curveType,
  dir,
  edgesOf,
  faceCentre,
  outerWireOf,
  pnt,
  pointsOnEdge,
  scoped,
  wireCount,
  wiresOf,
  wrap,
} from '../shape';
import { attempt, KernelFailure, oc } from '../runtime';
import { besideFree, splineAlong } from './beside-outlines';

/**
 * A face in the XY plane. The outline runs counter-clockwise and the holes clockwise: a hole that
 * runs the way of the outline would be added to the face instead of taken out. Outlines that were
 * offset from a face are only true to the surface of that one: give it as `origin`.
 */
export const flatFace = (
  outline: KernelShape,
  holes: readonly KernelShape[] = [],
  origin?: KernelShape,
): KernelShape =>
  scoped(keep => {
    const k = oc();
    const plane = keep(new k.gp_Pln(keep(pnt([0, 0, 0])), keep(dir([0, 0, 1]))));
    const face = keep(
      origin
        ? new k.BRepBuilderAPI_MakeFace(keep(k.BRep_Tool.Surface(origin.wrapped)), outline.wrapped, true)
        : new k.BRepBuilderAPI_MakeFace(plane, outline.wrapped, true),
    );
    for (const hole of holes) face.Add(hole.wrapped);
    if (!face.IsDone()) throw new Error('Exception: no face within this outline');
    return wrap(face.Face());
  });

const middles = new WeakMap<KernelShape, Vec3>();

/** The centre of all that a face's outer outline encloses: unlike the face's own, holes do not shift it. */
export function outlineCentre(face: KernelShape): Vec3 {
  if (wireCount(face) < 2) return faceCentre(face);
  let centre = middles.get(face);
  if (!centre) middles.set(face, (centre = faceCentre(filled(face))));
  return [...centre];
}

const filled = (face: KernelShape): KernelShape =>
  scoped(keep => {
    const k = oc();
    const surface = keep(k.BRep_Tool.Surface(face.wrapped));
    const builder = keep(new k.BRepBuilderAPI_MakeFace(surface, outerWireOf(face).wrapped, true));
    if (!builder.IsDone()) throw new KernelFailure('the holes of a face cannot be filled');
    return wrap(builder.Face());
  });

/**
 * The outlines at a distance outside (or, when negative, inside) a flat face without holes. Inwards
 * there may be several, or none. Corners are mitred, or rounded where the kernel cannot.
 */
export function offsetOutlines(face: KernelShape, distance: number): readonly KernelShape[] {
  const free = attempt(() => besideFree(face, distance));
  if (free) return free;
  const mitred = offset(face, distance, 'GeomAbs_Intersection');
  return mitred.length ? mitred : offset(face, distance, 'GeomAbs_Arc');
}

const offset = (face: KernelShape, distance: number, corners: 'GeomAbs_Intersection' | 'GeomAbs_Arc') =>
  scoped(keep => {
    const k = oc();
    const builder = keep(new k.BRepOffsetAPI_MakeOffset(face.wrapped, k.GeomAbs_JoinType[corners], false));
    builder.Perform(distance, 0);
    const result = builder.Shape();
    return result.IsNull() ? [] : wiresOf(wrap(result)).map(wire => attempt(() => spelledOut(wire)) ?? wire);
  });

/** The kernel describes a curve beside a spline as "so far from that one", which it cannot write to STEP files. */
function spelledOut(wire: KernelShape): KernelShape {
  const edges = edgesOf(wire);
  const isOffset = (edge: KernelShape) => curveType(edge) === 'OFFSET_CURVE';
  return edges.some(isOffset)
    ? wireAlong(edges.map(edge => (isOffset(edge) ? splineLike(edge) : edge)))
    : wire;
}

function splineLike(edge: KernelShape): KernelShape {
  const [start, end] = pointsOnEdge(edge, [0, 1]);
  const spline = splineAlong(ts => pointsOnEdge(edge, ts), dist(start, end) < 1e-6);
  if (!spline) throw new KernelFailure('the curve is too uneven');
  return spline;
}
