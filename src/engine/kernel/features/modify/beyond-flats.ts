// The room beside flats that are cut into a part of a round, or what stands up from there: it goes on as the flats do.
import { cross, dot, len, scale, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import * as flat from '../../../../base/vec2';
import {
  axisOfFace,
  edgesOf,
  extrude,
  facesOf,
  isFlatFace,
  normalAt,
  planeOfFace,
  pointsOnEdge,
  polygonFace,
} from '../../occt';
import { pointsWithin } from '../../occt/offsets/within';
import { planeFromNormal, toLocal, toLocal3, toWorld } from '../../planes';
import type { KernelShape, PlaneFrame } from '../../types';

const NEAR = 1e-4;

/** What lies behind a flat that looks `out`, seen along the axis. */
interface Side {
  p: Vec2;
  out: Vec2;
  /** At the flat's edges, the last number along the axis. */
  points: Vec3[];
}

const beyond = (p: Vec2, side: Side): number => flat.dot(flat.sub(p, side.p), side.out);

/** Between some flats, from one height on the axis to another. */
interface Room {
  sides: Side[];
  range: [number, number];
}

/**
 * What a thin piece on a round face is a part of, between two radii. Nothing where other walls than flats along and
 * across the axis are around it, or where it is a slot, which goes straight on.
 */
export function beyondFlats(piece: KernelShape, face: KernelShape, distance: number): KernelShape[] {
  const { o, d, r } = axisOfFace(face)!;
  const plane = planeFromNormal(o, d);
  const isTurned = (wall: KernelShape) => {
    const own = axisOfFace(wall);
    return !!own && len(cross(own.d, d)) < 1e-6 && len(cross(sub(own.o, o), d)) < NEAR;
  };
  const walls = facesOf(piece).filter(wall => !isTurned(wall));
  const along = (wall: KernelShape) => Math.abs(dot(planeOfFace(wall).n, d));
  if (!walls.every(wall => isFlatFace(wall) && Math.min(along(wall), 1 - along(wall)) < 1e-6)) return [];
  const sides = sidesOf(
    walls.filter(wall => along(wall) < 1e-6),
    plane,
  );
  const rooms = roomsBeside(sides, localPoints(piece, plane));
  const own = localPoints(face, plane);
  if (rooms.some(room => own.some(p => isInside(p, room)))) return [];
  const size = 4 * (r + Math.abs(distance));
  const [first, last] = rangeOf(own);
  return rooms.map(({ sides: around, range: [low, high] }) => {
    // Where it reaches an end of the face, it goes on.
    const [from, to] = [low < first + NEAR ? low - size : low, high > last - NEAR ? high + size : high];
    const square: Vec2[] = [[-size, -size], [size, -size], [size, size], [-size, size]]; // biome-ignore format: a square
    const outline = around.reduce(behind, square);
    return extrude(polygonFace(outline.map(([x, y]) => toWorld(plane, [x, y, from]))), scale(d, to - from));
  });
}

const localPoints = (shape: KernelShape, plane: PlaneFrame): Vec3[] =>
  edgesOf(shape).flatMap(edge => pointsOnEdge(edge, [0, 0.3, 0.7, 1]).map(p => toLocal3(plane, p)));

function sidesOf(walls: KernelShape[], plane: PlaneFrame): Side[] {
  const sides: Side[] = [];
  for (const wall of walls) {
    const [at] = pointsWithin(wall);
    const p = toLocal(plane, at);
    const out = toLocal({ ...plane, o: [0, 0, 0] }, normalAt(wall, at));
    const points = localPoints(wall, plane);
    const same = sides.find(one => flat.dist(one.out, out) < 1e-6 && Math.abs(beyond(p, one)) < NEAR);
    if (same) same.points.push(...points);
    else sides.push({ p, out, points });
  }
  return sides;
}

/** A notch is one room between its flats; the end of a square shaft has one beyond each of them. */
function roomsBeside(sides: Side[], piece: Vec3[]): Room[] {
  const isNotch = piece.every(([x, y]) => sides.every(side => beyond([x, y], side) < NEAR));
  if (!isNotch) return sides.map(side => ({ sides: [side], range: rangeOf(side.points) }));
  const isSlot = sides.some(({ out }) => flat.dot(out, sides[0].out) < 1e-6 - 1);
  return sides.length && !isSlot ? [{ sides, range: rangeOf(piece) }] : [];
}

const isInside = ([x, y, z]: Vec3, { sides, range: [low, high] }: Room): boolean =>
  z > low + NEAR && z < high - NEAR && sides.every(side => beyond([x, y], side) < -NEAR);

function rangeOf(points: Vec3[]): [number, number] {
  const heights = points.map(([, , z]) => z);
  return [Math.min(...heights), Math.max(...heights)];
}

/** What of an outline lies behind a line. */
const behind = (outline: Vec2[], side: Side): Vec2[] =>
  outline.flatMap((b, i) => {
    const a = outline.at(i - 1)!;
    const [before, now] = [beyond(a, side), beyond(b, side)];
    const crossing = flat.add(a, flat.mul(flat.sub(b, a), before / (before - now)));
    return [...(before * now < 0 ? [crossing] : []), ...(now <= 0 ? [b] : [])];
  });
