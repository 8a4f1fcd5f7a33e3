// Cuts the corner between two lines, straight or round.
import { clamp, toRadians } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { add, areParallel, dist, dot, len, mul, normAng, sub, unit } from '../../../base/vec2';
import { lineDir } from '../curves';
import { nid } from '../points';
import type { ArcEntity, LineEntity } from '../types';
import { lineLineInf, near } from './crossings';

export interface CornerResult {
  /** Copies of the two lines, their corner ends moved. */
  l1: LineEntity;
  l2: LineEntity;
  add: LineEntity | ArcEntity;
}

type End = 'a' | 'b';

interface Corner {
  /** The end of each line that lies at the corner `p`. */
  k1: End;
  k2: End;
  p: Vec2;
}

const other = (k: End): End => (k === 'a' ? 'b' : 'a');

function sharedCorner(l1: LineEntity, l2: LineEntity): Corner | null {
  for (const k1 of ['a', 'b'] as const)
    for (const k2 of ['a', 'b'] as const) if (near(l1[k1], l2[k2])) return { k1, k2, p: l1[k1] };
  return null;
}

/** Where the lines meet, or would meet. Lines that run one way have no corner, also where they touch. */
function cornerOf(l1: LineEntity, l2: LineEntity): Corner | null {
  if (areParallel(lineDir(l1), lineDir(l2))) return null;
  const shared = sharedCorner(l1, l2);
  if (shared) return shared;
  const p = lineLineInf(l1.a, l1.b, l2.a, l2.b);
  if (!p) return null;
  const nearer = (l: LineEntity): End => (dist(l.b, p) < dist(l.a, p) ? 'b' : 'a');
  return { k1: nearer(l1), k2: nearer(l2), p };
}

/** The directions in which the lines leave a corner, and their lengths from there. */
function legs(l1: LineEntity, l2: LineEntity, { k1, k2, p }: Corner) {
  const [w1, w2] = [sub(l1[other(k1)], p), sub(l2[other(k2)], p)];
  const [u1, u2] = [unit(w1), unit(w2)];
  return { u1, u2, len1: len(w1), len2: len(w2), angle: Math.acos(clamp(dot(u1, u2), -1, 1)) };
}

function cutBack(l1: LineEntity, l2: LineEntity, { k1, k2 }: Corner, t1: Vec2, t2: Vec2) {
  return { l1: { ...structuredClone(l1), [k1]: t1 }, l2: { ...structuredClone(l2), [k2]: t2 } };
}

export function chamferCorner2(l1: LineEntity, l2: LineEntity, d1: number, d2: number): CornerResult | null {
  const corner = cornerOf(l1, l2);
  if (!corner) return null;
  const { u1, u2, len1, len2 } = legs(l1, l2, corner);
  if (!(d1 > 0 && d2 > 0 && d1 <= len1 && d2 <= len2)) return null;
  const t1 = add(corner.p, mul(u1, d1));
  const t2 = add(corner.p, mul(u2, d2));
  return {
    ...cutBack(l1, l2, corner, t1, t2),
    add: { id: nid(), t: 'line', a: [...t1], b: [...t2] },
  };
}

/** `angle`, in degrees, lies between the first line and the chamfer. */
export function chamferCornerAngle(
  l1: LineEntity,
  l2: LineEntity,
  d: number,
  angle: number,
): CornerResult | null {
  const corner = sharedCorner(l1, l2);
  if (!corner) return null;
  const at1 = toRadians(angle);
  const at2 = Math.PI - legs(l1, l2, corner).angle - at1;
  return at2 > 1e-6 ? chamferCorner2(l1, l2, d, (d * Math.sin(at1)) / Math.sin(at2)) : null;
}

/** Rounds a corner; with `chamfer` it is cut straight at the distance `r` on both lines. */
export function filletCorner(
  l1: LineEntity,
  l2: LineEntity,
  r: number,
  chamfer = false,
): CornerResult | null {
  const corner = cornerOf(l1, l2);
  if (!corner || !(r > 0)) return null;
  const { u1, u2, len1, len2, angle } = legs(l1, l2, corner);
  const half = angle / 2;
  if (half <= 0.001 || half >= Math.PI / 2 - 0.001) return null;
  if (chamfer) return chamferCorner2(l1, l2, r, r);
  const back = r / Math.tan(half);
  if (back > len1 || back > len2) return null;
  const t1 = add(corner.p, mul(u1, back));
  const t2 = add(corner.p, mul(u2, back));
  const c = add(corner.p, mul(unit(add(u1, u2)), r / Math.sin(half)));
  const [from, to] = [t1, t2].map(t => Math.atan2(t[1] - c[1], t[0] - c[0]));
  const short = normAng(to - from) <= Math.PI;
  return {
    ...cutBack(l1, l2, corner, t1, t2),
    add: { id: nid(), t: 'arc', c, r, a0: short ? from : to, a1: short ? to : from },
  };
}
