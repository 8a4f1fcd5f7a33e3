// Outlines as files have them. An arc or an ellipse has up to a hundred points, of which four say all; a whole circle
// needs no more than its centre and radius.
import type { Vec2 } from '../../../base/vec';
import { add, crs, dist, mul, polar, sub, TAU } from '../../../base/vec2';
import type { AreaName, AreaShape, KnownAreas } from '../../sketchcore/types';

type Side = AreaShape[number][number];

/** With fewer steps a piece is brief as it is. */
const LEAST = 5;
/** Points have four decimals. */
const EXACT = 1e-4;

export const rounded = ([x, y]: Vec2): Vec2 => [Math.round(x * 1e4) / 1e4, Math.round(y * 1e4) / 1e4];

/** The areas on both sides of a curve have it the same way. */
const forward = (word: string, pts: Vec2[]): Vec2[] => (word.endsWith('-') ? pts.toReversed() : pts);

/** The steps whose points are kept. */
const keptOf = (steps: number): number[] => [0, Math.floor(steps / 3), Math.floor((2 * steps) / 3), steps];

/** Points at even steps of the angle t on a + u (cos t - 1) + v sin t, which runs through the first three. */
function pointsOf([a, b, c, last]: Vec2[], steps: number, turn: number): Vec2[] {
  const at = (i: number): Vec2 => [Math.cos((i * turn) / steps) - 1, Math.sin((i * turn) / steps)];
  const [, s, t] = keptOf(steps).map(at);
  const [p, q] = [sub(b, a), sub(c, a)];
  const u = mul(sub(mul(p, t[1]), mul(q, s[1])), 1 / crs(s, t));
  const v = mul(sub(mul(q, s[0]), mul(p, t[0])), 1 / crs(s, t));
  return Array.from({ length: steps + 1 }, (_, i) => {
    if (!i) return a;
    return i === steps ? last : rounded(add(a, add(mul(u, at(i)[0]), mul(v, at(i)[1]))));
  });
}

/** By how much an arc turns with all its steps. */
function turnOf(pts: Vec2[]): number {
  const steps = pts.length - 1;
  if (dist(pts[0], pts[steps]) < EXACT) return TAU;
  const kept = keptOf(steps);
  const [a, b, c] = kept.map(i => pts[i]);
  const r = (dist(a, b) * dist(b, c) * dist(a, c)) / (2 * Math.abs(crs(sub(b, a), sub(c, a))));
  return (2 * Math.asin(Math.min(1, dist(a, b) / 2 / r)) * steps) / kept[1];
}

const circle = ([x, y, r, steps]: NonNullable<Side['circle']>): Vec2[] =>
  Array.from({ length: steps + 1 }, (_, i) => rounded(polar([x, y], r, ((i % steps) * TAU) / steps)));

function circleOf(pts: Vec2[]): NonNullable<Side['circle']> {
  const around = pts.slice(1);
  const c = rounded(mul(around.reduce(add), 1 / around.length));
  return [...c, rounded([dist(pts[0], c), 0])[0], around.length];
}

const isAlike = (a: Vec2[], b: Vec2[]): boolean => a.every((p, i) => dist(p, b[i]) < 3 * EXACT);

function brief(side: Side): Side {
  const pts = forward(side.word, side.pts);
  const steps = pts.length - 1;
  if (side.round || steps < LEAST) return side;
  const whole = circleOf(pts);
  if (isAlike(circle(whole), pts)) return { word: side.word, pts: [], circle: whole };
  const turn = Number(turnOf(pts).toFixed(9));
  const few = keptOf(steps).map(i => pts[i]);
  return isAlike(pointsOf(few, steps, turn), pts)
    ? { word: side.word, pts: few, round: [steps, turn] }
    : side;
}

function full({ word, pts, round, circle: whole }: Side): Side {
  if (whole) return { word, pts: forward(word, circle(whole)) };
  return { word, pts: round ? forward(word, pointsOf(pts, ...round)) : pts };
}

function withShapes(name: AreaName, change: (side: Side) => Side): AreaName {
  const { shape, part, was } = name;
  if (!shape && !part && !was) return name;
  const changed = (loops: AreaShape): AreaShape => loops.map(loop => loop.map(change));
  return {
    ...name,
    ...(shape && { shape: changed(shape) }),
    ...(part && { part: { ...part, shape: changed(part.shape) } }),
    ...(was && { was: withShapes(was, change) }),
  };
}

/** What is known of some areas, as it is stored. */
export const inBrief = <T extends KnownAreas>(known: T): T => ({
  ...known,
  names: known.names?.map(name => withShapes(name, brief)),
});

const before = new WeakMap<KnownAreas, KnownAreas>();

/** The same with all points; always the same record for one that is stored. */
export function inFull<T extends KnownAreas>(known: T): T {
  const made = before.get(known) ?? { ...known, names: known.names?.map(name => withShapes(name, full)) };
  before.set(known, made).set(made, made);
  return made as T;
}
