// Where typed values put the end of the shape that is being drawn, and how its angle is told.
import { toDegrees, toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { add, dist, len, polar, sub, unit } from '../../../base/vec2';
import type { Making } from '../sketch-editor';

/** The angle of a segment as it is shown and typed, from 0° to 180°: from +x upwards, from −x downwards. */
export interface Reading {
  length: number;
  u: Vec2;
  degrees: number;
  /** Where its arc begins, and what it runs through. */
  a0: number;
  sweep: number;
  /** The direction that it is measured from, and the side that the angle lies on. */
  ref: Vec2;
  side: Vec2;
}

export function liveLineRef(from: Vec2, to: Vec2): Reading | null {
  const d = sub(to, from);
  const length = len(d);
  if (length <= 1e-9) return null;
  const turn = Math.atan2(d[1], d[0]);
  const down = turn < 0;
  const sweep = down ? turn + Math.PI : turn;
  return {
    length,
    u: unit(d),
    degrees: toDegrees(sweep),
    a0: down ? Math.PI : 0,
    sweep,
    ref: [down ? -1 : 1, 0],
    side: [0, down ? -1 : 1],
  };
}

type Typed = Pick<Making, 'making'>;

/** What was typed into a field that has to be above 0; null when nothing was. */
export function typedSize(s: Typed, field = 0): number | null {
  const value = s.making.typed[field]?.value;
  return value && value > 0 ? value : null;
}

export const isTyped = (s: Typed): boolean => s.making.typed.some(Boolean);

/**
 * The end of a line drawn from `from` towards `to`, with typed length and angle in place of the
 * pointer's. `half`: the line goes as far the other way, and the typed length is that of the whole.
 */
export function lineEnd(s: Typed, from: Vec2, to: Vec2, half = false): Vec2 {
  const [length, angle] = s.making.typed.map(typed => typed?.value);
  if (length === undefined ? !Number.isFinite(angle) : !(length > 0)) return to;
  const d = sub(to, from);
  const turn = Number.isFinite(angle)
    ? (to[1] < from[1] ? Math.PI : 0) + toRadians(angle!)
    : Math.atan2(d[1], d[0]);
  return polar(from, length ? length / (half ? 2 : 1) : len(d), turn);
}

/** The corner of a rectangle likewise: a typed size keeps the pointer's side. */
export function boxEnd(s: Typed, from: Vec2, to: Vec2, half = false): Vec2 {
  return [0, 1].map(i => {
    const size = typedSize(s, i);
    const side = to[i] < from[i] ? -1 : 1;
    return size ? from[i] + (side * size) / (half ? 2 : 1) : to[i];
  }) as Vec2;
}

/** Half the typed diameter, or the distance to the pointer. */
export const radiusTo = (s: Typed, centre: Vec2, p: Vec2): number =>
  (typedSize(s) ?? 2 * dist(p, centre)) / 2;

/** The line being drawn with the pointer at `p`. */
export function drawnLine(s: Making, p: Vec2): { from: Vec2; start: Vec2; end: Vec2 } {
  const start = s.clicks[0].p;
  const half = s.tool === 'midline';
  const end = lineEnd(s, start, p, half);
  return { start, end, from: half ? add(start, sub(start, end)) : start };
}
