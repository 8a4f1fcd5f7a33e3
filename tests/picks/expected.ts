// What was found on the part, held against arithmetic: nothing where they agree, else a sentence.
import {
  add,
  cross,
  dist,
  dot,
  len,
  m4Dir,
  m4Pt,
  type Mat4,
  scale,
  sub,
  type Vec3,
} from '../../src/base/vec';
import type { Datum, Piece } from './things';

/** A point of a plane, an axis or a point of construction, and the direction of the first two. */
export type Made = [at: Vec3, way?: Vec3, isLine?: boolean];

/** Millimetres, and the share of a volume: what the kernel rounds by. */
export const NEAR = 0.02;
const ABOUT = 0.004;

export function together(pieces: Piece[]): Piece {
  const volume = pieces.reduce((sum, [v]) => sum + v, 0);
  const moment = pieces.reduce<Vec3>((sum, [v, at]) => add(sum, scale(at, v)), [0, 0, 0]);
  return [volume, scale(moment, 1 / volume)];
}

/** `back` takes what was found to where the part was drawn. */
export function differs(expected: Piece[], [volume, middle]: Piece, back: Mat4): string | undefined {
  const [wanted, at] = together(expected);
  const there = m4Pt(back, middle);
  const reach = 0.01 * Math.cbrt(Math.abs(wanted)) + 0.05;
  if (Math.abs(volume - wanted) < ABOUT * Math.abs(wanted) + 0.05 && dist(there, at) < reach)
    return undefined;
  const say = (v: number, p: Vec3) => `${v.toFixed(2)} mm³ at ${p.map(x => x.toFixed(2))}`;
  return `${say(volume, there)} in place of ${say(wanted, at)}`;
}

export function missed({ o, n }: Datum, [at, way, isLine]: Made, place: Mat4): string | undefined {
  const off = sub(at, m4Pt(place, o));
  const apart = !way ? len(off) : isLine ? len(cross(off, way)) : Math.abs(dot(off, way));
  const turned = way && n ? len(cross(way, m4Dir(place, n))) : 0;
  return apart < NEAR && turned < 1e-4
    ? undefined
    : `it lies ${apart.toFixed(3)} mm off, turned by ${turned.toFixed(4)}`;
}

export function otherBlank(wanted: number[], found: number[]): string | undefined {
  const [a, b] = [wanted, found].map(sides => sides.toSorted((x, y) => y - x));
  return a.every((v, i) => Math.abs(v - b[i]) < NEAR)
    ? undefined
    : `the blank is ${b.map(v => v.toFixed(3))} in place of ${a.map(v => v.toFixed(3))}`;
}
