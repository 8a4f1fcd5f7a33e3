// Sheets and solids put together from faces.
import type { KernelShape } from '../../types';
import { giveOrigins, isNamed, nameNew, originsOf } from '../names';
import { KernelFailure, oc, R, scoped } from '../runtime';
import { compound, copyOf, facesOf, finder, isKind, partsOf, solidsOf, unpack, visit, wrap } from '../shape';

/** Faces and sheets joined along edges that lie closer than the tolerance. */
export const sew = (sheets: readonly KernelShape[], tolerance = 1e-6): KernelShape =>
  scoped(keep => {
    const k = oc();
    const sewing = keep(new k.BRepBuilderAPI_Sewing(tolerance, true, true, true, false));
    for (const sheet of sheets) sewing.Add(sheet.wrapped);
    sewing.Perform(keep(new k.Message_ProgressRange()));
    const sewn = unpack(wrap(sewing.SewedShape()));
    const there = new Set(facesOf(sewn));
    const found = finder(sewn, 'face');
    for (const face of sheets.flatMap(facesOf)) {
      if (there.has(face) || !isNamed(face)) continue;
      const now = found(face.wrapped) ?? found(keep(sewing.ModifiedSubShape(face.wrapped)));
      if (now && !isNamed(now)) giveOrigins(now, originsOf(face));
    }
    return sewn;
  });

/** One sheet of faces that share their edges already, which sewing would take minutes to find out for thousands. */
export const shellOf = (parts: readonly KernelShape[]): KernelShape =>
  scoped(keep => {
    const k = oc();
    const shell = new k.TopoDS_Shell();
    const builder = keep(new k.TopoDS_Builder());
    builder.MakeShell(shell);
    for (const part of parts)
      if (part instanceof R.Face) builder.Add(shell, part.wrapped);
      else visit(part, 'face', face => builder.Add(shell, face));
    shell.Closed(k.BRep_Tool.IsClosed(shell));
    return wrap(shell);
  });

export const isClosed = (sheet: KernelShape): boolean => oc().BRep_Tool.IsClosed(sheet.wrapped);

/** The solid inside a closed sheet, less the hollows that further ones enclose. */
export function solidOf(shells: readonly KernelShape[]): KernelShape {
  const solid = solidWithin(shells);
  oc().BRepLib.OrientClosedSolid(solid.wrapped);
  return solid;
}

/** The same where the sheets are known to look outward. */
export const solidWithin = (shells: readonly KernelShape[]): KernelShape =>
  scoped(keep => {
    const k = oc();
    const solid = new k.TopoDS_Solid();
    const builder = keep(new k.TopoDS_Builder());
    builder.MakeSolid(solid);
    for (const shell of shells) builder.Add(solid, shell.wrapped);
    return wrap(solid);
  });

/** A solid less another one that lies within it and nowhere touches its skin: no faces need be crossed for that. */
export function withCavity(solid: KernelShape, core: KernelShape): KernelShape {
  for (const part of [solid, core]) nameNew(part);
  const walls = partsOf(core, 'shell').map(shell => wrap(shell.wrapped.Reversed()));
  const before = facesOf(core);
  for (const [i, face] of walls.flatMap(facesOf).entries())
    if (!isNamed(face) && isNamed(before[i])) giveOrigins(face, originsOf(before[i]));
  return solidOf([...partsOf(solid, 'shell'), ...walls]);
}

/** The solid inside a closed sheet. */
export function solidInside(sheet: KernelShape): KernelShape {
  const shells = partsOf(sheet, 'shell');
  if (shells.length !== 1 || !isClosed(shells[0])) throw new KernelFailure('the sheet is not closed');
  return solidOf(shells);
}

/** The shape with each solid that is inside out turned round. A tenth of the time that measuring takes. */
export function rightWayOut(shape: KernelShape): KernelShape {
  if (shape.faceted) return shape;
  const solids = isKind(shape, 'solid') ? [shape] : solidsOf(shape);
  const turned = solids.map(solid => {
    if (!partsOf(solid, 'shell').every(isClosed)) return solid; // it has no inside
    const copy = copyOf(solid);
    oc().BRepLib.OrientClosedSolid(copy.wrapped);
    return copy.wrapped.IsEqual(solid.wrapped) ? solid : copy;
  });
  if (turned.every((solid, i) => solid === solids[i])) return shape;
  return turned.length > 1 ? compound(turned) : turned[0];
}
