// How far the layer that a round face gains or loses goes on beyond that face. Where a wall beside it leans, such as the
// chamfer at the end of a shaft or a flat along it, a layer of just its size would leave a rim or a gap there.
import { toDegrees } from '../../../../base/numbers';
import { cross, dot, len, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import { warn } from '../../evaluation';
import { axisOfFace, edgesOf, isFlatFace, normalAt, planeOfFace, pointsOnEdge } from '../../occt';
import type { KernelShape } from '../../types';
import { GAP_LEFT, leansAside, RIM_LEFT, wallAt } from './bent-end';

const NEAR = 1e-4;
const ON_EDGE = [0, 0.3, 0.7, 1];
const pointsOf = (face: KernelShape): Vec3[] => edgesOf(face).flatMap(edge => pointsOnEdge(edge, ON_EDGE));

/** The least reach of the walls that lean at one end of a face. What has to stay beside a wall without one is told. */
function reachAt(
  isAtEnd: (p: Vec3) => boolean,
  [shape, face, distance]: [KernelShape, KernelShape, number],
  reachOf: (wall: KernelShape) => number | undefined,
): number {
  const edges = edgesOf(face).filter(edge => pointsOnEdge(edge, ON_EDGE).every(isAtEnd));
  const leaning = edges.filter(edge => leansAside(shape, face, edge, distance));
  if (!leaning.length) return 0;
  const reaches = leaning.map(edge => reachOf(wallAt(shape, face, edge)!));
  if (leaning.length === edges.length && !reaches.includes(undefined))
    return Math.max(0, Math.min(...(reaches as number[])));
  warn(distance < 0 ? RIM_LEFT : GAP_LEFT);
  return 0;
}

/** In millimetres along the axis, beyond each of two ends: as far as the walls there go. */
export function reachAlong(shape: KernelShape, face: KernelShape, distance: number, ends: [Vec3, Vec3]) {
  const { o, d } = axisOfFace(face)!;
  const isTurned = (wall: KernelShape) => {
    const own = axisOfFace(wall);
    return !!own && len(cross(own.d, d)) < 1e-6 && len(cross(sub(own.o, o), d)) < NEAR;
  };
  return ends.map((end, i) => {
    const out = scale(d, Math.sign(dot(sub(end, ends[1 - i]), d)));
    const beyond = (p: Vec3) => dot(sub(p, end), out);
    return reachAt(
      p => Math.abs(beyond(p)) < NEAR,
      [shape, face, distance],
      wall => (isTurned(wall) ? Math.max(...pointsOf(wall).map(beyond)) : undefined),
    );
  });
}

/** In degrees around the axis, beyond each of two ends: to where the flats there meet the new radius. */
export function reachAround(shape: KernelShape, face: KernelShape, distance: number, ends: [Vec3, Vec3]) {
  const { o, d, r } = axisOfFace(face)!;
  const outwards = (p: Vec3) => norm(sub(sub(p, o), scale(d, dot(sub(p, o), d))));
  const isHole = dot(normalAt(face, ends[0]), outwards(ends[0])) < 0;
  const radii = [r, isHole ? r - distance : r + distance];
  return ends.map(end => {
    const turnTo = (p: Vec3) => Math.acos(Math.min(1, dot(outwards(p), outwards(end))));
    const reachOf = (wall: KernelShape) => {
      if (!isFlatFace(wall)) return undefined;
      const { o: on, n } = planeOfFace(wall);
      const high = Math.abs(dot(sub(on, o), n));
      const [before, after] = radii.map(radius => Math.acos(Math.min(1, high / radius)));
      const reach = Math.abs(after - before);
      return Math.max(...pointsOf(wall).map(turnTo)) > reach - 1e-6 ? reach : undefined;
    };
    return toDegrees(reachAt(p => turnTo(p) * r < NEAR, [shape, face, distance], reachOf));
  });
}
