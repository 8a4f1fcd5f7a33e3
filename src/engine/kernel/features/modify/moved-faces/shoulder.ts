// Whether the end of a part gets wider behind its face by more than the bevels around that.
import { add, dot, scale, sub, type Vec3 } from '../../../../../base/vec';
import {
  common,
  cornerPlaces,
  distanceTo,
  edgesOf,
  faceCentre,
  faceIn,
  facesOf,
  normalAt,
  planeOfFace,
  pointsOnEdge,
  wiresOfFace,
} from '../../../occt';
import { pointsWithin } from '../../../occt/meshing/within';
import type { KernelShape } from '../../../types';
import { endsAt, layerOver, wallAt } from './end-layer';

const NEAR = 1e-4;
/** The sine of the angle up to which a wall counts as upright. */
const UPRIGHT = 1e-3;

const pointsOf = (face: KernelShape): Vec3[] => [
  ...pointsWithin(face, 3),
  ...edgesOf(face).flatMap(edge => pointsOnEdge(edge, [0, 0.25, 0.5, 0.75, 1])),
];

/** `gone` is what would be cut off with the face. */
export function hasShoulder(shape: KernelShape, face: KernelShape, gone: KernelShape): boolean {
  const { o, n } = planeOfFace(face);
  const depthOf = (p: Vec3) => dot(sub(o, p), n);
  const deepest = (one: KernelShape) => Math.max(...pointsOf(one).map(depthOf));
  const length = Math.max(...facesOf(gone).map(deepest));
  const walls = wallsAround(shape, face);
  const isOnWall = (p: Vec3) => walls.some(wall => distanceTo(wall, p) < NEAR);
  const isEnd = (p: Vec3) => depthOf(p) < NEAR || depthOf(p) > length - NEAR;
  const points = facesOf(gone)
    .map(pointsOf)
    .filter(at => !at.every(isEnd))
    .flatMap(at => at.filter(p => !isOnWall(p)));
  if (!points.length) return false;

  const isBevel = (wall: KernelShape) => pointsWithin(wall).every(p => dot(normalAt(wall, p), n) > UPRIGHT);
  const depths = walls.filter(isBevel).map(deepest);
  const behind = Math.max(0, ...depths.filter(depth => depth < length - 0.02)) + 0.01;
  const end = common(gone, [layerOver(face, -behind)]);
  // All that lies in line with the end as it is behind its bevels goes with it, such as the bottom of a hole.
  const sections = endsAt(end, faceCentre(face), n, -behind).map(one => faceIn(wiresOfFace(one).outer));
  const inLine = (p: Vec3) => add(p, scale(n, depthOf(p) - behind));
  return points.some(p => sections.every(one => distanceTo(one, inLine(p)) > NEAR));
}

/** The walls beside a face, and those behind them that lean no further out. */
function wallsAround(shape: KernelShape, face: KernelShape): KernelShape[] {
  const { n } = planeOfFace(face);
  const corners = cornerPlaces(face);
  const isAtCorner = (one: KernelShape) =>
    one !== face && cornerPlaces(one).some(p => corners.some(q => Math.hypot(...sub(p, q)) < NEAR));
  const walls = facesOf(shape).filter(isAtCorner);
  const leanOf = (wall: KernelShape, p: Vec3) => dot(normalAt(wall, p), n);
  // The list grows while it is gone through.
  for (const wall of walls)
    for (const edge of edgesOf(wall)) {
      const next = wallAt(shape, wall, edge);
      if (!next || next === face || walls.includes(next)) continue;
      const lean = Math.max(...pointsOnEdge(edge, [0.2, 0.5, 0.8]).map(p => leanOf(wall, p)));
      if (pointsOf(next).every(p => leanOf(next, p) < lean + UPRIGHT)) walls.push(next);
    }
  return walls;
}
