// What a round wall gains or loses when its radius changes: the part of a tube that lies over it, between the walls around
// it. So the hole in a shaft ends on the shaft, and a keyway keeps its sides.
import { add, dist, scale, type Vec3 } from '../../../../../base/vec';
import {
  bounds,
  common,
  cut,
  distanceTo,
  edgesOf,
  facesOf,
  fuse,
  holdsPoint,
  parameterRange,
  pointsOnEdge,
  polygonFace,
  revolve,
  solidsOf,
  splitSolids,
  surfacePoint,
} from '../../../occt';
import { pointsWithin } from '../../../occt/meshing/within';
import type { KernelShape } from '../../../types';
import { type Blades, bladesAround } from './blades-around';
import { footOnAxis, heightOn, movingWall, type MovingWall, NEAR, outFrom, towards } from './moving-wall';

export function tubeLayer(shape: KernelShape, face: KernelShape, distance: number): KernelShape {
  const wall = movingWall(shape, face, distance);
  const size = 2 * dist(...bounds(shape));
  const blades = bladesAround(wall, size);
  const short = piecesOver(wall, 2 * Math.max(...wall.radii), blades);
  // Where a wall ends at a steep slant, it may go on as far as the whole body.
  const long = short.isOpen ? piecesOver(wall, size, blades) : short;
  const pieces = long.isOpen || blades.isEndedByBody ? endedByBody(wall, long, blades) : long.pieces;
  if (!pieces.length) throw new Error(NO_ROOM);
  return pieces.length > 1 ? fuse(pieces) : pieces[0];
}
const NO_ROOM =
  'There is no room for the new radius between the walls beside this face — try a smaller distance';

interface Pieces {
  pieces: KernelShape[];
  /** Whether one goes on to an end of the tube, where nothing ends it. */
  isOpen: boolean;
}

/** What lies over the wall in a tube that goes on beyond both its ends. */
function piecesOver(wall: MovingWall, reach: number, { sheets, before }: Blades): Pieces {
  const { axis, radii, span } = wall;
  const [low, high] = [span[0] - reach, span[1] + reach];
  const [p] = pointsWithin(wall.face);
  const out = outFrom(axis, p);
  const at = (height: number, r: number): Vec3 => add(add(axis.o, scale(axis.d, height)), scale(out, r));
  const [old, to] = radii;
  const from = old - before * Math.sign(to - old);
  const section = polygonFace([at(low, from), at(high, from), at(high, to), at(low, to)]);
  const tube = revolve(section, axis.o, axis.d, 360);
  const pieces = (sheets.length ? splitSolids(tube, ...sheets) : [tube]).filter(piece =>
    liesOver(wall, piece, from),
  );
  const ends = pieces.flatMap(piece => heightsOf(wall, piece));
  return { pieces, isOpen: Math.min(...ends) < low + NEAR || Math.max(...ends) > high - NEAR };
}

const heightsOf = ({ axis }: MovingWall, piece: KernelShape): number[] =>
  edgesOf(piece)
    .flatMap(edge => pointsOnEdge(edge, [0, 0.25, 0.5, 0.75]))
    .map(p => heightOn(axis, p));

const touches = ({ face }: MovingWall, piece: KernelShape): boolean =>
  pointsWithin(face, 6).some(p => distanceTo(piece, p) < 1e-6);

function liesOver(wall: MovingWall, piece: KernelShape, from: number): boolean {
  if (touches(wall, piece)) return true;
  const { face, axis, span, distance } = wall;
  const isFoot = (one: KernelShape) =>
    pointsWithin(one).every(p => Math.abs(dist(footOnAxis(axis, p), p) - from) < NEAR);
  const foot = facesOf(piece).find(isFoot);
  if (!foot) return false;
  const p = surfacePoint(face, pointsWithin(foot)[0]);
  if (distanceTo(face, p) < 1e-6) return true;
  // The wall rises over a low rib and sinks under a shallow keyway, but what is around a rounded corner is no gap in it.
  const { u } = parameterRange(face);
  const isGap =
    u[1] - u[0] > Math.PI + NEAR &&
    heightsOf(wall, foot).every(at => at > span[0] - NEAR && at < span[1] + NEAR);
  return isGap && holdsPoint(wall.shape, towards(wall, p, 0.01)) === distance > 0;
}

/** Of pieces that go on too far, what the body ends, or else what is no longer than the wall. */
function endedByBody(wall: MovingWall, { pieces }: Pieces, blades: Blades): KernelShape[] {
  const { shape, distance, span } = wall;
  const withBody = distance > 0 ? cut : common;
  const ended = pieces
    .flatMap(piece => solidsOf(withBody(piece, [shape])))
    .filter(piece => touches(wall, piece));
  const size = dist(...bounds(shape));
  const isOpen = (at: number) => at < span[0] - size || at > span[1] + size;
  return ended.some(piece => heightsOf(wall, piece).some(isOpen))
    ? piecesOver(wall, 0, blades).pieces
    : ended;
}
