// The bars of earlier frames, as they stand now: ends of new members stop at them, and they stay as they are.
import { roundTo } from '../../base/numbers';
import {
  cross,
  dot,
  type Mat4,
  m4Dir,
  m4Inverse,
  m4Move,
  m4Pt,
  norm,
  scale,
  sub,
  type Vec2,
  type Vec3,
} from '../../base/vec';
import { barAxis } from '../kernel/bodies/bar-lengths';
import {
  bounds,
  circleWire,
  extrude,
  faceIn,
  facesOf,
  isFlatFace,
  moved,
  planeOfFace,
  strokeWire,
} from '../kernel/occt';
import type { BodyRecord, KernelShape } from '../kernel/types';
import { sectionOf } from './profiles';

export interface Standing {
  d: Vec3;
  /** From the world to the bar's own axes, of which z runs along it. */
  own: Mat4;
  /** Its box there. */
  box: [Vec3, Vec3];
  /** Square ends lie flat on its box. */
  isFlat: boolean;
  /** What a slanting end is cut with. */
  envelope(): KernelShape;
}

const TOUCH = 0.001;
/** Their room is the outline itself: a slanting bar reaches in between the flanges. */
const OPEN = ['angle', 'channel', 'ibeam'];

/** The bars in which one of the points lies, and those that end at such a bar there. */
export function standingAt(points: readonly Vec3[], bodies: readonly BodyRecord[]): Standing[] {
  const bars = bodies.filter(({ weld, shape }) => weld && !shape.faceted);
  const reaching = (all: BodyRecord[], far: number) =>
    all.flatMap(body => {
      const { shape, weld } = body;
      if (!points.some(p => isIn(p, bounds(shape), far))) return [];
      const bar = standing(shape, weld!.profile, weld!.size);
      return bar && points.some(p => isInLine(bar, p, far)) ? { body, bar } : [];
    });
  const holding = reaching(bars, 0);
  if (!holding.length) return [];
  const others = bars.filter(bar => !holding.some(({ body }) => body === bar));
  const far = widest(holding.map(({ bar }) => bar));
  return [...holding, ...reaching(others, far)].map(({ bar }) => bar);
}

/**
 * A rail that ends at a post stops short of the point where the lines meet, and yet lies in the way of a brace
 * that comes to that point from its side.
 */
export function besideAt(standing: readonly Standing[], point: Vec3, into: Vec3): Standing[] {
  const holding = standing.filter(bar => holds(bar, point));
  return standing.filter(bar => {
    if (holding.includes(bar) || !isInLine(bar, point, widest(holding))) return false;
    const [{ 2: low }, { 2: high }] = bar.box;
    const way = Math.sign((low + high) / 2 - m4Pt(bar.own, point)[2]);
    return way * dot(bar.d, into) > 0.02;
  });
}

const widest = (bars: readonly Standing[]): number =>
  Math.max(0, ...bars.flatMap(({ box: [low, high] }) => [high[0] - low[0], high[1] - low[1]]));

/** In a bar, or in line with it and no farther from its end than that. */
const isInLine = ({ own, box: [low, high] }: Standing, point: Vec3, far: number): boolean =>
  isIn(m4Pt(own, point), [
    [low[0], low[1], low[2] - far],
    [high[0], high[1], high[2] + far],
  ]);

const isIn = (p: Vec3, [low, high]: Vec3[], far = 0): boolean =>
  p.every((x, k) => x > low[k] - far - TOUCH && x < high[k] + far + TOUCH);

export const holds = ({ own, box }: Standing, point: Vec3): boolean => isIn(m4Pt(own, point), box);

/** Beside the middle of a bar, and at a corner how far from where its line ends. */
export type BarSeat = [off: number, fromEnd: number | null];

/** How a point lies on the bars that it lies in, other than those that run its way. Other sizes and cuts of a bar do not count. */
export const seatsOf = (standing: readonly Standing[], point: Vec3, way: Vec3): BarSeat[] =>
  standing
    .filter(bar => Math.abs(dot(bar.d, way)) < 0.99 && holds(bar, point))
    .map(({ own, box: [low, high] }) => {
      const [x, y, z] = m4Pt(own, point);
      const [w, h] = [high[0] - low[0], high[1] - low[1]];
      const fromEnd = Math.min(z - low[2], high[2] - z) - Math.min(w, h) / 2;
      const off = Math.hypot(x - (low[0] + high[0]) / 2, y - (low[1] + high[1]) / 2);
      return [roundTo(off, 2), fromEnd < Math.max(w, h) ? roundTo(fromEnd, 2) : null];
    });

/** How far its box reaches from a point in it, along a way across the bar. */
export function reachOf({ own, box: [low, high] }: Standing, point: Vec3, way: Vec3): number {
  const [from, along] = [m4Pt(own, point), m4Dir(own, way)];
  const upTo = (k: number) => Math.max((low[k] - from[k]) * along[k], (high[k] - from[k]) * along[k]);
  return upTo(0) + upTo(1);
}

function standing(shape: KernelShape, profile: string, size: string): Standing | null {
  const d = barAxis(shape);
  if (!d) return null;
  const side = sideOf(shape, d);
  const back = [0, 1, 2].flatMap(k => [side[k], cross(d, side)[k], d[k], 0]).concat(0, 0, 0, 1);
  const own = m4Inverse(back);
  const box = bounds(moved(shape, own)) as [Vec3, Vec3];
  const [w, h] = [0, 1].map(k => box[1][k] - box[0][k]);
  const { width, height, outer } = sectionOf(profile, size);
  const isBare = Math.abs(w + h - width - height) < 0.1 && Math.abs(w * h - width * height) < 0.1 * (w + h);
  const isRound = 'diameter' in outer;
  return {
    d,
    own,
    box,
    isFlat: isBare && !isRound,
    envelope: () => (isBare && !OPEN.includes(profile) ? moved(filled(box, isRound), back) : shape),
  };
}

/** Across the bar and square to its widest side. */
function sideOf(shape: KernelShape, d: Vec3): Vec3 {
  const sides = facesOf(shape)
    .filter(isFlatFace)
    .map(face => planeOfFace(face).n)
    .filter(n => Math.abs(dot(n, d)) < 1e-6);
  const way = sides[0] ?? (Math.abs(d[2]) < 0.9 ? [0, 0, 1] : [1, 0, 0]);
  return norm(sub(way, scale(d, dot(way, d))));
}

function filled([low, high]: [Vec3, Vec3], isRound: boolean): KernelShape {
  const [x, y] = [0, 1].map(k => (low[k] + high[k]) / 2);
  const corners: Vec2[] = [[high[0], low[1]], [high[0], high[1]], [low[0], high[1]]]; // biome-ignore format: points
  const outline = isRound
    ? circleWire([x, y], (high[0] - low[0]) / 2)
    : strokeWire(
        [low[0], low[1]],
        corners.map(to => ({ t: 'line', to })),
        true,
      );
  return extrude(moved(faceIn(outline), m4Move([0, 0, low[2]])), [0, 0, high[2] - low[2]]);
}
