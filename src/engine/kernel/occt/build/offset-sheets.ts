// Sheets at a distance from others, as the kernel makes them.
import type { KernelShape } from '../../types';
import { KernelFailure, oc, scoped } from '../runtime';
import { inOrder } from './in-order';
import { carry } from '../names';
import { unpack, wrap } from '../shape';

/**
 * A sheet at a distance from a face or sheet. Its outer corners are rounded, or else sharp. With a `mark`, its faces are
 * called after those that they lie beside. With `crossing` each face is crossed with all others, not only its neighbours.
 */
export const offsetSheet = (
  sheet: KernelShape,
  distance: number,
  sharp = false,
  mark?: string,
  crossing = false,
): KernelShape =>
  scoped(keep => {
    const k = oc();
    const builder = keep(new k.BRepOffsetAPI_MakeOffsetShape());
    builder.PerformByJoin(
      sheet.wrapped,
      distance,
      1e-6,
      k.BRepOffset_Mode.BRepOffset_Skin,
      crossing,
      false,
      k.GeomAbs_JoinType[sharp ? 'GeomAbs_Intersection' : 'GeomAbs_Arc'],
      false,
      keep(new k.Message_ProgressRange()),
    );
    const beside = inOrder(unpack(wrap(builder.Shape())));
    return mark === undefined ? beside : carry(beside, [sheet], builder, mark);
  });

/** The same for a sheet without corners, whose faces only have to move. */
export const simpleOffset = (sheet: KernelShape, distance: number): KernelShape =>
  scoped(keep => {
    const builder = keep(new (oc().BRepOffsetAPI_MakeOffsetShape)());
    builder.PerformBySimple(sheet.wrapped, distance);
    if (!builder.IsDone()) throw new KernelFailure('the surface has no offset');
    return unpack(wrap(builder.Shape()));
  });
