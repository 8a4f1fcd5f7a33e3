// Rounds or bevels the corner between two lines, or between two sides of a polyline.
import { clamp } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { crs, dist, dot, mid, sub, unit } from '../../base/vec2';
import { filletCorner, lineLineInf } from '../sketchcore';
import { along, line, nearestPiece, plineSegs, straight, withoutRepeats } from './curves';
import { styleOf } from './document';
import { bare } from './pieces';
import type { Arc, Line, Pline } from './types';

export interface Corner {
  a: Line;
  b: Line;
  add: Line | Arc | null;
}

/** Where the lines meet, and of each the end that stays: the one on the side of its pick. */
function meeting(l1: Line, l2: Line, pick1 = mid(l1.a, l1.b), pick2 = mid(l2.a, l2.b)) {
  const q = lineLineInf(l1.a, l1.b, l2.a, l2.b);
  if (!q) return null;
  const leg = (e: Line, pick: Vec2) => {
    const keepsA = dot(sub(e.a, e.b), sub(pick, q)) >= 0;
    return { far: keepsA ? e.a : e.b, endingAt: (p: Vec2): Line => ({ ...e, [keepsA ? 'b' : 'a']: p }) };
  };
  return { q, first: leg(l1, pick1), second: leg(l2, pick2) };
}

/** Radius 0 makes the corner sharp. Null for parallel lines, or a radius that does not fit. */
export function fillet(l1: Line, l2: Line, r: number, pick1?: Vec2, pick2?: Vec2): Corner | null {
  const found = meeting(l1, l2, pick1, pick2);
  if (!found) return null;
  const { q, first, second } = found;
  if (!(r > 0)) return { a: first.endingAt(q), b: second.endingAt(q), add: null };
  const round = filletCorner({ ...line(q, first.far), id: '1' }, { ...line(q, second.far), id: '2' }, r);
  if (!round) return null;
  const add = { ...bare(round.add as Arc), ...styleOf(l1) };
  return { a: first.endingAt(round.l1.a), b: second.endingAt(round.l2.a), add };
}

export function chamfer(
  l1: Line,
  l2: Line,
  d1: number,
  d2: number,
  pick1?: Vec2,
  pick2?: Vec2,
): Corner | null {
  if (!(d1 > 0 || d2 > 0)) return fillet(l1, l2, 0, pick1, pick2);
  const found = meeting(l1, l2, pick1, pick2);
  if (!found) return null;
  const { q, first, second } = found;
  if (d1 >= dist(first.far, q) || d2 >= dist(second.far, q)) return null;
  const [t1, t2] = [along(q, unit(sub(first.far, q)), d1), along(q, unit(sub(second.far, q)), d2)];
  return { a: first.endingAt(t1), b: second.endingAt(t2), add: { ...line(t1, t2), ...styleOf(l1) } };
}

/** A radius, or the distances along the first and the second side. */
export type CornerSize = number | [number, number];

/** The changed polyline, or a sentence that says why not. */
export function plineCorner(e: Pline, pick1: Vec2, pick2: Vec2, size: CornerSize): Pline | string {
  const sides = plineSegs(e);
  const [i, j] = [pick1, pick2].map(p => nearestPiece(sides, p)!.i);
  if (i === j) return 'Pick two different sides.';
  const after = (k: number) => (e.closed ? (k + 1) % sides.length : k + 1);
  const backwards = after(i) !== j;
  if (backwards && after(j) !== i) return 'Those two sides do not meet at a corner.';
  const [into, out] = backwards ? [sides[j], sides[i]] : [sides[i], sides[j]];
  if (into.t === 'arc' || out.t === 'arc') return 'Both sides have to be straight.';
  const V = out.from;
  const [u1, u2] = [unit(sub(into.from, V)), unit(sub(out.to, V))];
  const angle = Math.acos(clamp(dot(u1, u2), -1, 1));
  if (angle < 1e-6 || angle > Math.PI - 1e-6) return 'Those sides are in line with each other.';
  const round = typeof size === 'number';
  const [d1, d2] = round
    ? [0, 1].map(() => size / Math.tan(angle / 2))
    : backwards
      ? size.toReversed()
      : size;
  if (!(d1 > 0 && d2 > 0))
    return round ? 'Set a radius first (type R).' : 'Set the distances first (type D).';
  if (d1 > dist(into.from, V) + 1e-9 || d2 > dist(out.to, V) + 1e-9)
    return `${round ? 'The radius is' : 'The distances are'} too big for that corner.`;
  const bulge = round ? Math.tan((Math.PI - angle) / 4) * (crs(u2, u1) >= 0 ? 1 : -1) : 0;
  const pts = e.pts.toSpliced(out.i, 1, [...along(V, u1, d1), bulge], straight(along(V, u2, d2)));
  return { ...e, pts: withoutRepeats(pts, !!e.closed) };
}
