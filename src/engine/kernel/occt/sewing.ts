// Sheets and solids put together from faces, and solids taken apart.
import type { KernelShape } from '../types';
import { splitBy } from './booleans';
import { KernelFailure } from './errors';
import { oc } from './kernel';
import { scoped } from './scope';
import { copyOf, partsOf, solidsOf, unpack, wrap } from './topology';

/** Faces and sheets joined along edges that lie closer than the tolerance. */
export const sew = (sheets: readonly KernelShape[], tolerance = 1e-6): KernelShape =>
  scoped(keep => {
    const k = oc();
    const sewing = keep(new k.BRepBuilderAPI_Sewing(tolerance, true, true, true, false));
    for (const sheet of sheets) sewing.Add(sheet.wrapped);
    sewing.Perform(keep(new k.Message_ProgressRange()));
    return unpack(wrap(sewing.SewedShape()));
  });

/** The solid inside a closed sheet. */
export const solidInside = (sheet: KernelShape): KernelShape =>
  scoped(keep => {
    const k = oc();
    const shells = partsOf(sheet, 'shell');
    if (shells.length !== 1 || !k.BRep_Tool.IsClosed(shells[0].wrapped))
      throw new KernelFailure('the sheet is not closed');
    const solid = new k.TopoDS_Solid();
    const builder = keep(new k.TopoDS_Builder());
    builder.MakeSolid(solid);
    builder.Add(solid, shells[0].wrapped);
    k.BRepLib.OrientClosedSolid(solid);
    return wrap(solid);
  });

/** The solids of a shape, cut apart where the tools pass through. */
export function splitSolids(shape: KernelShape, ...tools: KernelShape[]): KernelShape[] {
  const parts = splitBy(shape, tools);
  const solids = solidsOf(parts);
  return solids.length ? solids.map(copyOf) : [parts];
}
