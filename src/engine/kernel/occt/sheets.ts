// Faces and sheets that are no part of a solid.
import { dot, sub } from '../../../base/vec';
import type { KernelShape } from '../types';
import { faceIn, polygonFace } from './curves';
import { segmentOf } from './edges';
import { loft } from './loft';
import { attempt, KernelFailure } from './runtime/errors';
import { oc } from './runtime/kernel';
import { scoped } from './runtime/scope';
import { wiresOfFace } from './surfaces';
import { edgesOf, facesByEdge, unpack, wrap } from './topology';

/** The face inside a closed wire: flat where that is, else as smooth as it can be. */
export const filling = (wire: KernelShape): KernelShape =>
  attempt(() => faceIn(wire)) ??
  scoped(keep => {
    const k = oc();
    const builder = keep(new k.BRepOffsetAPI_MakeFilling(3, 15, 2, false, 1e-5, 1e-4, 0.01, 0.1, 8, 9));
    for (const edge of edgesOf(wire)) builder.Add(edge.wrapped, k.GeomAbs_Shape.GeomAbs_C0, true);
    builder.Build(keep(new k.Message_ProgressRange()));
    if (!builder.IsDone()) throw new KernelFailure('no face within these edges');
    return unpack(wrap(builder.Shape()));
  });

/** The same surface within the same outline, without the holes. */
export const withoutHoles = (face: KernelShape): KernelShape =>
  scoped(keep => {
    const k = oc();
    const whole = face.wrapped.EmptyCopied();
    keep(new k.TopoDS_Builder()).Add(whole, wiresOfFace(face).outer.wrapped);
    return wrap(whole);
  });

/** The edges at the rim of a sheet, each with its face; the seam of a round face is none. */
export function freeEdges(sheet: KernelShape): { edge: KernelShape; face: KernelShape }[] {
  const { BRep_Tool } = oc();
  return [...facesByEdge(sheet)].flatMap(([edge, [face, other]]) =>
    other || BRep_Tool.IsClosed(edge.wrapped, face.wrapped) || BRep_Tool.Degenerated(edge.wrapped)
      ? []
      : { edge, face },
  );
}

/** Straight lines from one curve to another; a plane where two straight edges lie in one. */
export function sheetBetween(from: KernelShape, to: KernelShape): KernelShape {
  const [a, b] = [from, to].map(wire => (edgesOf(wire).length === 1 ? segmentOf(edgesOf(wire)[0]) : null));
  const back = a && b && (dot(sub(a[1], a[0]), sub(b[1], b[0])) > 0 ? b.toReversed() : b);
  return (
    (back && attempt(() => polygonFace([...a, ...back]))) || loft([from, to], { ruled: true, sheet: true })
  );
}
