// Lines that part a round face in two, at the ends of edges that are rounded or cut off: what is taken off there may lay the
// one piece open beyond the end of the other.
import type { TopoDS_Edge } from 'replicad-opencascadejs';
import { dist } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { oc, scoped } from '../runtime';
import {
  curveOnFace,
  edgesOf,
  facesByEdge,
  isFlatFace,
  isPole,
  pointAt,
  pointOnEdge,
  roundKey,
} from '../shape';

/**
 * The kernel then goes on along the borders of the other piece, and needs their curves on the surfaces of both. A join leaves
 * them there, a copy does not: the kernel would take those on the wrong surface, and call the result valid.
 */
export function drawBeyondSeams(solid: KernelShape, edgesAtCorners: Iterable<readonly KernelShape[]>): void {
  const sides = facesByEdge(solid);
  for (const here of edgesAtCorners)
    for (const pieces of here.map(edge => sides.get(edge)!).filter(areOneRound))
      for (const edge of here) {
        const missing = pieces.filter(piece => !sides.get(edge)!.includes(piece));
        if (missing.length === 1) drawOn(missing[0], edge);
      }
}

const areOneRound = ([a, b]: readonly KernelShape[]): boolean =>
  b && !isFlatFace(a) && !isFlatFace(b) && roundKey(a) !== '' && roundKey(a) === roundKey(b);

const drawOn = (face: KernelShape, edge: KernelShape): void =>
  scoped(keep => {
    const k = oc();
    const builder = keep(new k.BRepBuilderAPI_MakeWire(edge.wrapped as TopoDS_Edge));
    keep(new k.ShapeFix_Wire(keep(builder.Wire()), face.wrapped, 1e-7)).FixEdgeCurves();
  });

/** In millimetres: more than the kernel ever smooths over. */
const ASTRAY = 0.1;

/** Whether a border of a round face runs elsewhere on its surface than in space. */
export const hasStrayBorder = (face: KernelShape): boolean =>
  !isFlatFace(face) &&
  edgesOf(face).some(edge => !isPole(edge) && dist(placeOn(face, edge), pointOnEdge(edge, 0.5)) > ASTRAY);

const placeOn = (face: KernelShape, edge: KernelShape) =>
  scoped(keep => {
    const curve = curveOnFace(keep, edge.wrapped, face);
    const place = keep(curve.EvalD0((curve.FirstParameter() + curve.LastParameter()) / 2));
    return pointAt(face, place.X(), place.Y());
  });
