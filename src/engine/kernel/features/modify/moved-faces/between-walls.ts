// What a round face gains or loses where walls run along beside it, as on a shaft with a flat or a bore with a keyway.
// The layer ends on these walls: ended square to the round, it would leave a lip or a notch there.
import type { Vec2, Vec3 } from '../../../../../base/vec';
import { add, crs, dist, dot, len, mid, mul, perp, polar, sub, TAU, unit } from '../../../../../base/vec2';
import { warn } from '../../../evaluation';
import {
  arcThrough,
  axisOfFace,
  edgesOf,
  extrude,
  faceIn,
  isFlatFace,
  line,
  normalAt,
  planeOfFace,
  pointsOnEdge,
  surfaceType,
  wireOf,
} from '../../../occt';
import { toLocal, toWorld } from '../../../planes';
import type { KernelShape, PlaneFrame } from '../../../types';
import { leansAside, wallAt } from './bent-end';

const NEAR = 1e-4;
/** The cosine between a round and a wall that it runs over into smoothly. */
const SMOOTH = 1 - 1e-4;

/** A ring, or a part of one. */
export interface Sector {
  /** Square to the axis, where the face begins along it; its x goes to where the face begins around it. */
  plane: PlaneFrame;
  along: Vec3;
  /** The old one and the new one. */
  radii: [number, number];
  /** All angles are in radians. */
  turn: number;
  /** How far the sector goes on beyond the face at either end. */
  reaches: number[];
}

/** How a sector ends: from the old radius over one point to the new one. */
interface Side {
  from: Vec2;
  via: Vec2;
  to: Vec2;
  isRound: boolean;
}

const STEP_LEFT =
  'A wall beside this face ends before the new radius, so a step stays there — try a smaller distance';

/** Nothing where the sector ends square to the round on both sides. */
export function layerBetweenWalls(
  shape: KernelShape,
  face: KernelShape,
  distance: number,
  { plane, along, radii, turn, reaches }: Sector,
): KernelShape | undefined {
  const sides = [-1, 1].map((way, i): Side => {
    const angle = (i ? turn : 0) + way * reaches[i];
    const [from, to] = radii.map(r => polar([0, 0], r, angle));
    const square = { from, via: mid(from, to), to, isRound: false };
    return (!reaches[i] && sideAlong(shape, face, distance, { plane, radii, from, way })) || square;
  });
  const [before, after] = sides.map(({ from, to }) => Math.atan2(crs(from, to), dot(from, to)));
  if (Math.abs(before) < 1e-7 && Math.abs(after) < 1e-7) return undefined;
  const around = [turn + reaches[0] + reaches[1], turn + after - before];
  if (around.some(angle => angle < 1e-6 || angle > TAU - 1e-6)) {
    warn(STEP_LEFT);
    return undefined;
  }
  const [a, b] = sides;
  const at = (p: Vec2) => toWorld(plane, p);
  const arc = (start: Vec2, angle: number, end: Vec2) => {
    const middle = polar([0, 0], len(start), Math.atan2(start[1], start[0]) + angle / 2);
    return arcThrough(at(start), at(middle), at(end));
  };
  const drawn = ({ from, via, to, isRound }: Side) =>
    isRound ? arcThrough(at(from), at(via), at(to)) : line(at(from), at(to));
  const outline = [arc(a.from, around[0], b.from), drawn(b), arc(a.to, around[1], b.to), drawn(a)];
  return extrude(faceIn(wireOf(outline)), along);
}

interface End {
  plane: PlaneFrame;
  radii: [number, number];
  from: Vec2;
  /** -1 where the face begins, 1 where it ends. */
  way: number;
}

/** Nothing where no such wall lies there, or where it is enough to end square. */
function sideAlong(
  shape: KernelShape,
  face: KernelShape,
  distance: number,
  { plane, radii, from, way }: End,
): Side | undefined {
  const isAtEnd = (p: Vec3) => dist(toLocal(plane, p), from) < NEAR;
  const edges = edgesOf(face).filter(edge => pointsOnEdge(edge, [0, 0.5, 1]).every(isAtEnd));
  const [edge] = edges;
  const wall = edge && wallAt(shape, face, edge);
  if (!wall || edges.some(one => leansAside(shape, face, one, distance))) return undefined;
  const [p] = pointsOnEdge(edge, [0.5]);
  const out = toLocal({ ...plane, o: [0, 0, 0] }, normalAt(wall, p));
  if (Math.abs(dot(out, unit(from))) > SMOOTH) return undefined;
  const end = endOf(wall, plane, radii[1], from);
  if (!end) return undefined;
  if (end === 'none') {
    warn(STEP_LEFT);
    return undefined;
  }
  const { via, to, isRound } = end;
  // Where the face sinks and nothing stands beside it, only what is left there counts.
  const standsUp = -way * dot(out, perp(from)) > 0;
  if (distance < 0 && !standsUp && way * crs(from, to) <= 0) return undefined;
  return { from, via, to, isRound };
}

/** Where a wall along the axis meets another radius, nearest to a point on it. */
function endOf(wall: KernelShape, plane: PlaneFrame, radius: number, from: Vec2) {
  const { n } = plane;
  const isAlong = (v: Vec3, size: number) =>
    Math.abs(Math.abs(v[0] * n[0] + v[1] * n[1] + v[2] * n[2]) - size) < 1e-6;
  if (isFlatFace(wall)) {
    const flat = planeOfFace(wall);
    if (!isAlong(flat.n, 0)) return undefined;
    const way = unit(perp(toLocal({ ...plane, o: [0, 0, 0] }, flat.n)));
    const along = dot(from, way);
    const room = along * along + radius * radius - dot(from, from);
    if (room < 0) return 'none';
    const to = add(from, mul(way, (along < 0 ? -1 : 1) * Math.sqrt(room) - along));
    return { via: mid(from, to), to, isRound: false };
  }
  const axis = surfaceType(wall) === 'CYLINDRE' && axisOfFace(wall);
  if (!axis || !isAlong(axis.d, 1)) return undefined;
  const centre = toLocal(plane, axis.o);
  const apart = len(centre);
  const foot = (radius * radius - axis.r * axis.r + apart * apart) / (2 * apart);
  const room = radius * radius - foot * foot;
  if (!apart || room < 0) return 'none';
  const out = unit(centre);
  const side = (crs(out, from) < 0 ? -1 : 1) * Math.sqrt(room);
  const to = add(mul(out, foot), mul(perp(out), side));
  return { via: add(centre, mul(unit(sub(mid(from, to), centre)), axis.r)), to, isRound: true };
}
