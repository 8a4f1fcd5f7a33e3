// Whether what was cut into a round face, or stands on it, looks the same when it is drawn straight on.
import { cross, dot, len, sub, type Vec3 } from '../../../../../base/vec';
import { axisOfFace, facesOf, isFlatFace, normalAt, planeOfFace } from '../../../occt';
import { pointsWithin } from '../../../occt/meshing/within';
import type { KernelShape } from '../../../types';

const NEAR = 1e-4;

type Flat = ReturnType<typeof planeOfFace>;

const isSame = (a: Flat, b: Flat): boolean =>
  len(cross(a.n, b.n)) < 1e-6 && Math.abs(dot(sub(a.o, b.o), a.n)) < NEAR;

/** The sides of a thin piece on a round face, without its foot and its top. */
function wallsOf(piece: KernelShape, face: KernelShape): KernelShape[] {
  const { o, d } = axisOfFace(face)!;
  return facesOf(piece).filter(wall => {
    const own = axisOfFace(wall);
    return !own || len(cross(own.d, d)) > 1e-6 || len(cross(sub(own.o, o), d)) > NEAR;
  });
}

/** Whether all sides of a piece run one way, but for those where the thin layer ends that it is a part of. */
export function runsAlong(piece: KernelShape, face: KernelShape, thin: KernelShape, way: Vec3): boolean {
  const ends = facesOf(thin).filter(isFlatFace).map(planeOfFace);
  const isEnd = (wall: KernelShape) => isFlatFace(wall) && ends.some(end => isSame(end, planeOfFace(wall)));
  const isAlong = (wall: KernelShape) =>
    pointsWithin(wall, 3).every(p => Math.abs(dot(normalAt(wall, p), way)) < 1e-3);
  return wallsOf(piece, face).every(wall => isEnd(wall) || isAlong(wall));
}
