// Raised and sunken shapes on a flat face, put together from faces. A boolean takes a hundred
// times as long, because it looks for crossings between hundreds of faces where there are none.
import { dot, scale, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { oc, scoped } from '../../runtime';
import { area, volume } from '../../measure';
import { giveOrigins, nameNew, originsOf } from '../../names';
import { dir, facesOf, isKind, partsOf, planeOfFace, pnt, sameShape, wiresOfFace, wrap } from '../../shape';
import { extrude, reversed, shellOf, solidOf } from '../../build';

/**
 * The solid with areas of one of its flat faces raised by `height`, or sunk when it is negative.
 * The areas look the way of the face and lie inside it, apart from each other. Null when the result
 * does not have the volume that it must have.
 */
export function relief(
  solid: KernelShape,
  face: KernelShape,
  areas: readonly KernelShape[],
  height: number,
): KernelShape | null {
  if (!isKind(solid, 'solid') || partsOf(solid, 'shell').length !== 1) return null;
  const { o, n } = planeOfFace(face);
  const outlines = areas.map(wiresOfFace);
  const inner = (wires: readonly KernelShape[]) => wires.map(reversed);
  const { outer, holes } = wiresOfFace(face);
  const around = flat(o, n, outer, [...holes, ...inner(outlines.map(w => w.outer))]);
  const faces = [
    ...facesOf(solid).filter(other => !sameShape(other, face)),
    around,
    ...inner(outlines.flatMap(w => w.holes)).map(hole => flat(o, n, hole, [])),
    ...areas.flatMap(part => sidesAndEnd(part, scale(n, height))),
  ];
  const result = solidOf([shellOf(faces)]);
  const wanted = areas.reduce((sum, part) => sum + area(part) * height, volume(solid));
  if (Math.abs(volume(result) - wanted) > 1e-6 * volume(solid)) return null;
  // What is left of the face around the areas is still that face. Stored picks know it as a new one, and
  // whoever names an edge or a face by it looks at three of its names.
  nameNew(result);
  for (const left of facesOf(result))
    if (sameShape(left, around)) giveOrigins(left, [...originsOf(left), ...originsOf(face).slice(0, 2)]);
  return result;
}

const flat = (o: Vec3, n: Vec3, outline: KernelShape, holes: readonly KernelShape[]): KernelShape =>
  scoped(keep => {
    const k = oc();
    const plane = keep(new k.gp_Pln(keep(pnt(o)), keep(dir(n))));
    const face = keep(new k.BRepBuilderAPI_MakeFace(plane, outline.wrapped, false));
    for (const hole of holes) face.Add(hole.wrapped);
    return wrap(face.Face());
  });

/** The faces that an extruded area adds, without the one where it began. */
function sidesAndEnd(part: KernelShape, along: Vec3): KernelShape[] {
  const faces = facesOf(extrude(part, along)).filter(face => !sameShape(face, part));
  // Of a hollow, the faces look into it.
  return dot(planeOfFace(part).n, along) < 0 ? faces.map(reversed) : faces;
}
