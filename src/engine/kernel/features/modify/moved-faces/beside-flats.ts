// Where flats are cut into a part of a round, or something with flat sides stands on it, the layer that the round gains or
// loses ends on these flats, drawn on.
import { cross, dist, dot, len, scale, sub, type Vec2, type Vec3 } from '../../../../../base/vec';
import {
  axisOfFace,
  bounds,
  distanceTo,
  facesOf,
  isFlatFace,
  normalAt,
  planeOfFace,
  polygonFace,
  splitSolids,
  surfacePoint,
} from '../../../occt';
import { pointsWithin } from '../../../occt/meshing/within';
import { planeFromNormal, toWorld } from '../../../planes';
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

export const hasFlatWalls = (piece: KernelShape, face: KernelShape): boolean =>
  wallsOf(piece, face).every(isFlatFace);

/** Whether two pairs of parallel flats are around a piece: those of a pocket go straight on. */
export function isPocket(piece: KernelShape): boolean {
  const flats = flatsOf(piece);
  const isFacing = (a: Flat, b: Flat) => len(cross(a.n, b.n)) < 1e-6 && !isSame(a, b);
  return flats.length === 4 && flats.every(a => flats.filter(b => isFacing(a, b)).length === 1);
}

const flatsOf = (shape: KernelShape): Flat[] => facesOf(shape).filter(isFlatFace).map(planeOfFace);

/** Whether all sides of a piece run one way, but for those where the thin layer ends that it is a part of. */
export function runsAlong(piece: KernelShape, face: KernelShape, thin: KernelShape, way: Vec3): boolean {
  const ends = flatsOf(thin);
  const isEnd = (wall: KernelShape) => isFlatFace(wall) && ends.some(end => isSame(end, planeOfFace(wall)));
  const isAlong = (wall: KernelShape) =>
    pointsWithin(wall, 3).every(p => Math.abs(dot(normalAt(wall, p), way)) < 1e-3);
  return wallsOf(piece, face).every(wall => isEnd(wall) || isAlong(wall));
}

/** What of a layer lies over such pieces of a thin one, between their walls. */
export function overPieces(
  layer: KernelShape,
  face: KernelShape,
  pieces: KernelShape[],
  thin: KernelShape,
): KernelShape[] {
  const ends = [layer, thin].flatMap(flatsOf);
  const flats: Flat[] = [];
  for (const flat of pieces.flatMap(flatsOf))
    if (![...ends, ...flats].some(one => isSame(one, flat))) flats.push(flat);
  const [low, high] = bounds(layer);
  const [middle, size] = [scale([0, 1, 2].map(i => low[i] + high[i]) as Vec3, 0.5), dist(low, high)];
  const square: Vec2[] = [[-size, -size], [size, -size], [size, size], [-size, size]]; // biome-ignore format: a square
  const blades = flats.map(({ o, n }) => {
    const plane = planeFromNormal(sub(middle, scale(n, dot(sub(middle, o), n))), n);
    return polygonFace(square.map(p => toWorld(plane, p)));
  });
  const cells = blades.length ? splitSolids(layer, ...blades) : [layer];
  const isFoot = (one: KernelShape) => pointsWithin(one).every(p => dist(surfacePoint(face, p), p) < NEAR);
  const isOver = (cell: KernelShape): boolean | undefined => {
    const foot = facesOf(cell).find(isFoot);
    return foot && pieces.some(piece => distanceTo(piece, pointsWithin(foot)[0]) < 1e-6);
  };
  const known = new Map(cells.map(cell => [cell, isOver(cell)]));
  // Beyond the corner of a square end a piece has no foot on the round, and goes with those beside it.
  const isBesideOne = (cell: KernelShape) =>
    facesOf(cell)
      .filter(isFlatFace)
      .some(wall => cells.some(one => known.get(one) && distanceTo(one, pointsWithin(wall)[0]) < 1e-6));
  return cells.filter(cell => known.get(cell) ?? isBesideOne(cell));
}
