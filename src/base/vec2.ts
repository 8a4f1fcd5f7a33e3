// Plane vectors as pairs of numbers. Every function returns a new value.
import { clamp } from './numbers';
import type { Vec2 } from './vec';

export const TAU = 2 * Math.PI;

export const sub = (a: Vec2, b: Vec2): Vec2 => [a[0] - b[0], a[1] - b[1]];
export const add = (a: Vec2, b: Vec2): Vec2 => [a[0] + b[0], a[1] + b[1]];
export const mul = (a: Vec2, s: number): Vec2 => [a[0] * s, a[1] * s];
export const dot = (a: Vec2, b: Vec2): number => a[0] * b[0] + a[1] * b[1];
export const crs = (a: Vec2, b: Vec2): number => a[0] * b[1] - a[1] * b[0];
export const len = (a: Vec2): number => Math.hypot(a[0], a[1]);
export const dist = (a: Vec2, b: Vec2): number => Math.hypot(a[0] - b[0], a[1] - b[1]);
export const mid = (a: Vec2, b: Vec2): Vec2 => mul(add(a, b), 0.5);
/** A quarter turn counter-clockwise. */
export const perp = (a: Vec2): Vec2 => [-a[1], a[0]];

/** The unit vector; a zero vector stays zero. */
export function unit(a: Vec2): Vec2 {
  const l = len(a);
  return l ? [a[0] / l, a[1] / l] : [0, 0];
}

/** Directions that differ by less than this lead to one place on the length of any part. */
const ONE_WAY = 1e-7;

/** Whether two directions are one, or opposite, but for what the solver leaves. No direction is like every other. */
export const areParallel = (a: Vec2, b: Vec2): boolean => Math.abs(crs(a, b)) <= ONE_WAY * len(a) * len(b);

/** How far along the segment a-b, from 0 to 1, the point nearest to `p` lies. */
export function partOnSegment(p: Vec2, a: Vec2, b: Vec2): number {
  const d = sub(b, a);
  return clamp(dot(sub(p, a), d) / (dot(d, d) || 1), 0, 1);
}

/** The point of the segment a-b that is nearest to `p`. */
export const onSegment = (p: Vec2, a: Vec2, b: Vec2): Vec2 => add(a, mul(sub(b, a), partOnSegment(p, a, b)));
export const segDist = (p: Vec2, a: Vec2, b: Vec2): number => dist(p, onSegment(p, a, b));

/** The point at distance `r` from `c` in the direction `angle`. */
export const polar = (c: Vec2, r: number, angle: number): Vec2 => [
  c[0] + r * Math.cos(angle),
  c[1] + r * Math.sin(angle),
];

/** The same angle in [0, 2π). */
export const normAng = (angle: number): number => ((angle % TAU) + TAU) % TAU;
