// Where the layer on a round wall ends: on the walls beside it, drawn on.
import { add, cross, dot, len, norm, scale, sub, type Vec3 } from '../../../../../base/vec';
import { warn } from '../../../evaluation';
import {
  axisOfFace,
  curveType,
  distanceTo,
  edgesOf,
  facesOf,
  isElementary,
  isSameWall,
  normalAt,
  planeFace,
  pointsOnEdge,
  polygonFace,
  simpleOffset,
  surfacePoint,
  surfaceType,
  thickenShell,
  wholeSurface,
} from '../../../occt';
import { pointsWithin } from '../../../occt/meshing/within';
import { planeFromNormal } from '../../../planes';
import type { KernelShape } from '../../../types';
import { leansAside } from './bent-end';
import { wallAt } from './end-layer';
import { footOnAxis, type MovingWall, NEAR, outFrom, towards } from './moving-wall';

/** The cosine between two walls that run over into each other. */
const SMOOTH = 1 - 1e-4;
const ON_EDGE = [0.2, 0.5, 0.8];

export const STRAIGHT =
  'Some cuts or posts on this face go straight on, not quite as they were drawn — drag the timeline marker in front of them, and do this there';

export interface Blades {
  sheets: KernelShape[];
  /** Whether the body itself ends the layer somewhere. */
  isEndedByBody: boolean;
  /** How far the layer begins on the other side of the wall, where it goes over a bevel on all sides. */
  before: number;
}

/** What parts the layer over the wall from what lies beside it. */
export function bladesAround(wall: MovingWall, size: number): Blades {
  const { shape, face, distance } = wall;
  const drawnOn: KernelShape[] = [];
  const behind: KernelShape[] = [];
  const square: KernelShape[] = [];
  let isEndedByBody = false;
  for (const edge of edgesOf(face)) {
    const beside = wallAt(shape, face, edge);
    if (!beside) continue;
    const leans = !isSameWall(beside, face) && leansAside(shape, face, edge, distance);
    if (isDrawnOn(wall, beside, edge, leans)) drawnOn.push(beside);
    else if (leans) {
      behind.push(...wallsBehind(wall, beside, [face]));
      isEndedByBody ||= !isElementary(beside) && isWide(wall, beside, edge);
    } else {
      square.push(edge);
      if (bevelsCut(wall, beside, edge)) warn(STRAIGHT);
    }
  }
  const sheets = [
    ...eachOnce(drawnOn).map(one => wholeSurface(one, size)),
    ...eachOnce(behind, drawnOn).map(one => passedBy(one, size, distance)),
    ...squareEnds(wall, square, size),
  ];
  return { sheets, isEndedByBody, before: behind.length && !square.length ? BEYOND : 0 };
}

const eachOnce = (walls: KernelShape[], known: KernelShape[] = []): KernelShape[] =>
  walls.filter(
    (one, i) => ![...known, ...walls.slice(0, i)].some(other => other === one || isSameWall(other, one)),
  );

/**
 * Where the layer goes over a bevel, it ends a little beyond the wall behind that, within the body or clear of it: a new
 * radius just as wide as the bevel would else touch three walls in one line.
 */
function passedBy(wall: KernelShape, size: number, distance: number): KernelShape {
  const whole = wholeSurface(wall, size);
  const [p] = pointsWithin(wall);
  const isTurned = dot(normalAt(whole, p), normalAt(wall, p)) < 0;
  return simpleOffset(whole, (isTurned ? 1 : -1) * Math.sign(distance) * BEYOND);
}
const BEYOND = 0.05;

/** Whether a wall goes on as it is beside the moving one. What runs over into that one, or bevels its end, does not. */
function isDrawnOn(wall: MovingWall, beside: KernelShape, edge: KernelShape, leans = false): boolean {
  const { face } = wall;
  if (isSameWall(beside, face) || isSmooth(face, beside, edge)) return false;
  if (isElementary(beside)) return surfaceType(beside) === 'SPHERE' || !isTurnedWith(wall, beside);
  // A free one may end with its edge.
  return !leans && placesBeside(wall, beside, edge, 1).every(p => p);
}

/** Where a free wall lies on a part of the way to the new radius, as long as it goes so far. */
const placesBeside = (wall: MovingWall, beside: KernelShape, edge: KernelShape, part: number) =>
  pointsOnEdge(edge, ON_EDGE).map((p): Vec3 | undefined => {
    const q = towards(wall, p, part);
    const place = surfacePoint(beside, q);
    const gap = sub(q, place);
    const isAbove = len(gap) < NEAR || len(cross(norm(gap), normalAt(beside, q))) < 0.02;
    return isAbove ? place : undefined;
  });

function isSmooth(face: KernelShape, beside: KernelShape, edge: KernelShape): boolean {
  const [p] = pointsOnEdge(edge, [0.5]);
  return Math.abs(dot(normalAt(face, p), normalAt(beside, p))) > SMOOTH;
}

function isTurnedWith({ axis: { o, d } }: MovingWall, other: KernelShape): boolean {
  const own = axisOfFace(other);
  return !!own && len(cross(own.d, d)) < 1e-6 && len(cross(sub(own.o, o), d)) < NEAR;
}

/** Whether a free wall is more than a bevel that the layer goes over. */
const isWide = (wall: MovingWall, beside: KernelShape, edge: KernelShape): boolean =>
  placesBeside(wall, beside, edge, 4).every(p => p && distanceTo(beside, p) < NEAR);

/** The walls at which a bevel ends that the layer goes over. */
function wallsBehind(wall: MovingWall, bevel: KernelShape, passed: KernelShape[]): KernelShape[] {
  return edgesOf(bevel).flatMap(edge => {
    const next = wallAt(wall.shape, bevel, edge);
    if (!next || passed.includes(next)) return [];
    if (isDrawnOn(wall, next, edge)) return [next];
    if (surfaceType(next) !== 'CYLINDRE') return wallsBehind(wall, next, [...passed, bevel]);
    if (!isTurnedWith(wall, next)) return [];
    // A neck behind the bevel stays as it is.
    const level = planeFromNormal(footOnAxis(wall.axis, pointsOnEdge(edge, [0])[0]), wall.axis.d);
    return [planeFace(level, [-1, -1], [1, 1])];
  });
}

/** Whether an edge is the bevelled mouth or foot of something that was cut into the wall or stands on it. */
function bevelsCut(wall: MovingWall, beside: KernelShape, edge: KernelShape): boolean {
  const { face, axis } = wall;
  if (isElementary(beside) || isSmooth(face, beside, edge)) return false;
  const shared = edgesOf(beside).filter(one => edgesOf(face).includes(one));
  const outs = shared.flatMap(one => pointsOnEdge(one, AROUND)).map(p => outFrom(axis, p));
  const sum = outs.reduce((a, b) => [a[0] + b[0], a[1] + b[1], a[2] + b[2]]);
  // One that goes round the axis comes back to nothing.
  return len(sum) > 0.3 * outs.length;
}
const AROUND = Array.from({ length: 16 }, (_, i) => (i + 0.5) / 16);

/** Strips from such edges to the new radius, straight away from the wall. */
function squareEnds(wall: MovingWall, edges: KernelShape[], size: number): KernelShape[] {
  const { face, distance } = wall;
  const isAlong = (edge: KernelShape) => curveType(edge) === 'LINE';
  const along = edges.filter(isAlong).map(edge => stripAlong(wall, edge, size));
  const around = edges.filter(edge => !isAlong(edge));
  if (!around.length) return along;
  const isOnWall = (one: KernelShape) => pointsWithin(one).every(p => distanceTo(face, p) < NEAR);
  const strips = facesOf(thickenShell(face, distance)).filter(one => !isOnWall(one));
  const beside = around.flatMap(edge => {
    const points = pointsOnEdge(edge, ON_EDGE);
    return strips.find(strip => points.every(p => distanceTo(strip, p) < NEAR)) ?? [];
  });
  return [...along, ...beside];
}

/** It goes on beyond the ends of its edge, since the walls there may lead the layer farther. */
function stripAlong(wall: MovingWall, edge: KernelShape, size: number): KernelShape {
  const [p] = pointsOnEdge(edge, [0.5]);
  const q = towards(wall, p, 1);
  const [down, up] = [-size, size].map(way => scale(wall.axis.d, way));
  return polygonFace([add(p, down), add(p, up), add(q, up), add(q, down)]);
}
