// How far the layer that a round face gains or loses goes on beyond that face. Where a wall beside it leans, such as the
// chamfer at the end of a shaft or a flat along it, a layer of just its size would leave a rim or a gap there.
import { toDegrees } from '../../../../../base/numbers';
import { add, cross, dot, len, m4Pt, m4Rot, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import { warn } from '../../../evaluation';
import {
  axisOfFace,
  common,
  curveType,
  distanceTo,
  edgesOf,
  faceCentre,
  holdsPoint,
  isFlatFace,
  isSameWall,
  normalAt,
  planeOfFace,
  pointsOnEdge,
  revolve,
  solidsOf,
} from '../../../occt';
import type { KernelShape } from '../../../types';
import { GAP_LEFT, leansAside, RIM_LEFT, wallAt } from './bent-end';

const NEAR = 1e-4;
const ON_EDGE = [0, 0.3, 0.7, 1];
const pointsOf = (face: KernelShape): Vec3[] => edgesOf(face).flatMap(edge => pointsOnEdge(edge, ON_EDGE));

/** Round walls out of other programs mostly come in halves, side by side along straight lines. */
export function lacksOtherHalf(
  shape: KernelShape,
  face: KernelShape,
  picked: ReadonlySet<KernelShape>,
): boolean {
  const besides = edgesOf(face).filter(edge => curveType(edge) === 'LINE').map(edge => wallAt(shape, face, edge)); // biome-ignore format: one list
  return besides.some(beside => beside && !picked.has(beside) && isSameWall(beside, face));
}

/** The least reach of the walls that lean at one end of a face. What has to stay beside a wall without one is told. */
function reachAt(
  isAtEnd: (p: Vec3) => boolean,
  [shape, face, distance]: [KernelShape, KernelShape, number],
  reachOf: (wall: KernelShape) => number | undefined,
): number {
  const edges = edgesOf(face).filter(edge => pointsOnEdge(edge, ON_EDGE).every(isAtEnd));
  // The other half of a round wall bends away, but does not lean.
  const goesOn = (edge: KernelShape) => {
    const wall = wallAt(shape, face, edge);
    return !!wall && isSameWall(wall, face);
  };
  const leaning = edges.filter(edge => !goesOn(edge) && leansAside(shape, face, edge, distance));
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

/** In degrees from either end of a gap. */
const ASIDE = 0.05;

/**
 * The whole ring, where a face sinks below the floor of a gap in it, such as a keyway: a ridge of that floor would stay.
 * The section is that of the layer where the face begins.
 */
export function floorBeside(
  shape: KernelShape,
  face: KernelShape,
  section: KernelShape,
  turn: number,
): KernelShape | undefined {
  const gap = 360 - turn;
  // Across more than half a turn there may be another wall.
  if (gap > 180 - ASIDE) return undefined;
  const { o, d, r } = axisOfFace(face)!;
  const middle = faceCentre(section);
  const out = sub(sub(middle, o), scale(d, dot(sub(middle, o), d)));
  const depth = 2 * (len(out) - r);
  const isSolidAt = (part: number) => (angle: number) => {
    const p = add(sub(middle, out), scale(norm(out), r + part * depth));
    return holdsPoint(shape, m4Pt(m4Rot(-angle, o, d), p));
  };
  const places = [gap / 2, ASIDE, gap - ASIDE];
  if (places.some(isSolidAt(0.001)) || !places.some(isSolidAt(0.999))) return undefined;
  const standsThere = (p: Vec3) =>
    Math.abs(len(cross(sub(p, o), d)) - r) < NEAR && distanceTo(face, p) > NEAR;
  const left = solidsOf(common(revolve(section, o, scale(d, -1), gap), [shape]));
  return left.some(piece => pointsOf(piece).some(standsThere)) ? undefined : revolve(section, o, d, 360);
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
