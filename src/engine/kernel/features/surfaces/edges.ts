// The rim of a surface, as features that go on from it need it.
import { inSteps } from '../../../../base/numbers';
import { add, cross, dot, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import {
  attempt,
  bulgeOf,
  reversed,
  distanceTo,
  lengthOf,
  normalAt,
  pointOnEdge,
  parameterRange,
  pointAt,
  surfaceType,
  tangentAt,
  tangentPlanes,
} from '../../occt';
import type { KernelShape } from '../../types';

/** Curves through samples keep this close to them, and sheets are sewn across such gaps. Millimetres. */
export const FIT = 1e-3;
export const SEAM = 0.01;

export interface RimPoint {
  p: Vec3;
  /** The unit direction in which the face would go on. */
  outward: Vec3;
}

/** Points along an edge of a face, from its start to its end. */
export function rimOf({ edge, face }: { edge: KernelShape; face: KernelShape }, steps = 24): RimPoint[] {
  const across = (t: number): RimPoint => {
    const p = pointOnEdge(edge, t);
    return { p, outward: norm(cross(tangentAt(edge, t), attempt(() => normalAt(face, p)) ?? [0, 0, 1])) };
  };
  // A small step to either side tells where the face is; its centre may lie beyond a hole or a bay.
  const { p, outward } = across(0.5);
  const step = 1e-3 * lengthOf(edge);
  const [ahead, behind] = [step, -step].map(d => distanceTo(face, add(p, scale(outward, d))));
  const sense = ahead >= behind ? 1 : -1;
  return inSteps(steps).map(t => {
    const point = across(t);
    return { p: point.p, outward: scale(point.outward, sense) };
  });
}

export const pushedOut = (rim: readonly RimPoint[], distance: number | readonly number[]): Vec3[] =>
  rim.map(({ p, outward }, i) =>
    add(p, scale(outward, typeof distance === 'number' ? distance : distance[i])),
  );

export function nonZero(distance: number | undefined): number {
  if (!(Math.abs(Number(distance)) >= 1e-6)) throw new Error('Distance is zero');
  return Number(distance);
}

/** How far a round face can go along its normal (backwards for a negative `sense`) before it shrinks to nothing. */
export const hollowRadius = (face: KernelShape, sense: number): number =>
  bulgeOf(sense < 0 ? face : reversed(face));

/** How far any face can go to a side before a piece of it turns over. */
export function foldsAt(face: KernelShape, side: number): number {
  const rooms = bendsOf(face).map(({ whole, middle, places }) => ({
    places,
    room: firstRoot(whole, side < 0 ? -middle : middle),
  }));
  rooms.sort((a, b) => a.room - b.room);
  // A surface may bend more tightly where the face has been cut away.
  const isThere = ({ u, v }: Spot) => distanceTo(face, pointAt(face, u, v)) < FIT;
  return rooms.find(({ room, places }) => room === Infinity || places.some(isThere))?.room ?? Infinity;
}

interface Spot {
  u: number;
  v: number;
}
/** By how much a piece of a surface grows when it is moved by t: whole t² + middle t + 1. */
interface Bend {
  whole: number;
  middle: number;
  places: Spot[];
}

/** Both sides of a surface are asked for, and those of many walls. */
const bends = new WeakMap<KernelShape, Bend[]>();

function bendsOf(face: KernelShape): Bend[] {
  let known = bends.get(face);
  if (!known) bends.set(face, (known = bendsOn(face)));
  return known;
}

const GRID = inSteps(24);

function bendsOn(face: KernelShape): Bend[] {
  const { u, v } = parameterRange(face);
  const spot = (s: number, t: number): Spot => ({ u: u[0] + s * (u[1] - u[0]), v: v[0] + t * (v[1] - v[0]) });
  const step = (t: number) => t + (t > 0.5 ? -1e-3 : 1e-3);
  const bendsAt = (places: { s: number; t: number; same: Spot[] }[]): Bend[] => {
    const around = places.flatMap(({ s, t }) => [spot(s, t), spot(step(s), t), spot(s, step(t))]);
    const planes = tangentPlanes(face, around);
    return places.map(({ same }, i) => ({
      ...growthOf(planes[3 * i], planes[3 * i + 1], planes[3 * i + 2]),
      places: same,
    }));
  };
  // What was drawn out or turned bends in the same way all along.
  const type = surfaceType(face);
  if (type === 'EXTRUSION_SURFACE')
    return bendsAt(GRID.map(s => ({ s, t: 0.5, same: GRID.map(t => spot(s, t)) })));
  if (type === 'REVOLUTION_SURFACE')
    return bendsAt(GRID.map(t => ({ s: 0.5, t, same: GRID.map(s => spot(s, t)) })));
  return bendsAt(GRID.flatMap(s => GRID.map(t => ({ s, t, same: [spot(s, t)] }))));
}

type Place = ReturnType<typeof tangentPlanes>[number];

function growthOf(a: Place, b: Place, c: Place): { whole: number; middle: number } {
  const [u, v] = [sub(b.o, a.o), sub(c.o, a.o)];
  const [du, dv] = [sub(b.n, a.n), sub(c.n, a.n)];
  const size = (p: Vec3, q: Vec3) => dot(cross(p, q), a.n);
  const area = size(u, v);
  return Math.abs(area) < 1e-9
    ? { whole: 0, middle: 0 }
    : { whole: size(du, dv) / area, middle: (size(u, dv) + size(du, v)) / area };
}

/** The smallest positive root of a t² + b t + 1. */
function firstRoot(a: number, b: number): number {
  const below = b * b - 4 * a;
  if (below < 0) return Infinity;
  const roots = [Math.sqrt(below), -Math.sqrt(below)].map(root => 2 / (root - b));
  return Math.min(...roots.filter(t => t > 0));
}
