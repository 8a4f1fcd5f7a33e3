// Round walls that go only part of the way round, on surfaces that close behind them.
import type { KernelShape } from '../../types';
import { distanceTo } from '../measure';
import {
  curveType,
  edgesOf,
  facesByEdge,
  facesOf,
  isSmooth,
  parameterRange,
  seamIds,
  surfaceKey,
  surfaceType,
  wiresOfFace,
  wrap,
} from '../shape';
import { pointsWithin } from '../meshing';
import { oc, scoped } from '../runtime';
import { sew, solidInside } from '../build';

/**
 * The same solid with the round walls along some of its faces on such surfaces, and which face is which. Where fillets run
 * into these faces it stays as it is: on another surface, the kernel would not take them along.
 */
export function closedBehind(
  shape: KernelShape,
  beside: readonly KernelShape[],
): { solid: KernelShape; partOf: (face: KernelShape) => KernelShape } {
  const sides = facesByEdge(shape);
  const edges = beside.flatMap(edgesOf).filter(edge => sides.get(edge)!.length > 1);
  const lines = edges.filter(edge => curveType(edge) === 'LINE');
  const hasFillets = edges.some(edge => isSmooth(edge, sides.get(edge)!));
  const walls = new Set(hasFillets ? [] : lines.flatMap(edge => sides.get(edge)!).filter(isPartOfWay));
  if (!walls.size) return { solid: shape, partOf: face => face };
  const solid = solidInside(sew(facesOf(shape).map(face => (walls.has(face) ? turnedUnder(face) : face))));
  // Their triangles, and so these points, are rounded: the farther from the origin, the more.
  const partOf = (face: KernelShape) => {
    const [p] = pointsWithin(face);
    const alike = facesOf(solid).filter(other => surfaceKey(other) === surfaceKey(face));
    return alike.reduce((a, b) => (distanceTo(b, p) < distanceTo(a, p) ? b : a));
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
