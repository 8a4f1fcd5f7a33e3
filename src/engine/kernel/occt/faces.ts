// Planar faces from closed wires.
import type { KernelShape } from '../types';
import { oc } from './kernel';
import { pnt, scoped, dir } from './points';
import { wrap, wiresOf } from './topology';

/**
 * A face in the XY plane. The outline runs counter-clockwise and the holes clockwise: a hole that
 * runs the way of the outline would be added to the face instead of taken out.
 */
export const flatFace = (outline: KernelShape, holes: readonly KernelShape[] = []): KernelShape =>
  scoped(keep => {
    const k = oc();
    const plane = keep(new k.gp_Pln(keep(pnt([0, 0, 0])), keep(dir([0, 0, 1]))));
    const face = keep(new k.BRepBuilderAPI_MakeFace(plane, outline.wrapped, true));
    for (const hole of holes) face.Add(hole.wrapped);
    if (!face.IsDone()) throw new Error('Exception: no face within this outline');
    return wrap(face.Face());
  });

/**
 * The outlines at a distance outside (or, when negative, inside) a flat face without holes, with
 * mitred corners. Inwards there may be several, or none.
 */
export const offsetOutlines = (face: KernelShape, distance: number): readonly KernelShape[] =>
  scoped(keep => {
    const k = oc();
    const offset = keep(
      new k.BRepOffsetAPI_MakeOffset(face.wrapped, k.GeomAbs_JoinType.GeomAbs_Intersection, false),
    );
    offset.Perform(distance, 0);
    const result = offset.Shape();
    return result.IsNull() ? [] : wiresOf(wrap(result));
  });
