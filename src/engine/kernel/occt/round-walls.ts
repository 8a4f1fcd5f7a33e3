// Round walls that go only part of the way round, on surfaces that close behind them.
import type { KernelShape } from '../types';
import { distanceTo } from './distance';
import { pointsWithin } from './offsets/within';
import { oc } from './runtime/kernel';
import { scoped } from './runtime/scope';
import { sew, solidInside } from './sewing';
import { parameterRange, surfaceKey, surfaceType, wiresOfFace } from './surfaces';
import { facesOf, seamIds, wrap } from './topology';

/** The same solid with its round walls on such surfaces, and which of its faces is which. */
export function closedBehind(shape: KernelShape): {
  solid: KernelShape;
  partOf: (face: KernelShape) => KernelShape;
} {
  const faces = facesOf(shape);
  if (!faces.some(isPartOfWay)) return { solid: shape, partOf: face => face };
  const solid = solidInside(sew(faces.map(face => (isPartOfWay(face) ? turnedUnder(face) : face))));
  const partOf = (face: KernelShape) => {
    const [p] = pointsWithin(face);
    const isSame = (other: KernelShape) =>
      surfaceKey(other) === surfaceKey(face) && distanceTo(other, p) < 1e-6;
    return facesOf(solid).find(isSame)!;
  };
  return { solid, partOf };
}

const isPartOfWay = (face: KernelShape): boolean => surfaceType(face) === 'CYLINDRE' && !seamIds(face).size;

const turnedUnder = (face: KernelShape): KernelShape =>
  scoped(keep => {
    const k = oc();
    const round = keep(keep(new k.BRepAdaptor_Surface(face.wrapped, true)).Cylinder());
    const [from, to] = parameterRange(face).u;
    const place = keep(keep(round.Position()).Rotated(keep(round.Axis()), (from + to) / 2 - Math.PI));
    const surface = keep(new k.Geom_CylindricalSurface(place, round.Radius()));
    const { outer, holes } = wiresOfFace(face);
    const builder = keep(new k.BRepBuilderAPI_MakeFace(surface, outer.wrapped, true));
    for (const hole of holes) builder.Add(hole.wrapped);
    const fixer = keep(new k.ShapeFix_Face(keep(builder.Face())));
    fixer.Perform();
    fixer.FixOrientation();
    return wrap(fixer.Face());
  });
