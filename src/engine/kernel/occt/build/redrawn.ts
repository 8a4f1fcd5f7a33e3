import type { Geom_Surface } from 'replicad-opencascadejs';
import type { KernelShape } from '../../types';
import { oc, scoped } from '../runtime';
import { wiresOfFace, wrap } from '../shape';

/** The outline of a face on another surface that lies in the same place, or on its other side. */
export const redrawnOn = (surface: Geom_Surface, face: KernelShape, isTurned: boolean): KernelShape =>
  scoped(keep => {
    const k = oc();
    const { outer, holes } = wiresOfFace(face);
    const [first, ...others] = [outer, ...holes].map(wire =>
      keep(k.TopoDS.Wire(isTurned ? keep(wire.wrapped.Reversed()) : wire.wrapped)),
    );
    const builder = keep(new k.BRepBuilderAPI_MakeFace(surface, first, false));
    for (const hole of others) builder.Add(hole);
    const fixer = keep(new k.ShapeFix_Face(keep(builder.Face())));
    fixer.Perform();
    const made = fixer.Face();
    return wrap(isTurned ? keep(made).Reversed() : made);
  });
