// What is worked out from picked lines and holes: at the click, and again when the model has moved them.
import type { Vec2 } from '../../base/vec';
import { add, crs, dist, dot, mul, sub, unit } from '../../base/vec2';
import type { ViewCircle } from '../hlr';
import { lineInter } from './clip';
import type { AngleDimension, Arms, HolePattern, MarkShape } from './types';

/** A segment, and the point at which it was clicked. */
export interface PickedLine {
  ends: [Vec2, Vec2];
  at: Vec2;
}

/** Each arm runs from where the lines meet towards its click. Null for parallel lines. */
export function armsOf(first: PickedLine, second: PickedLine): Arms | null {
  const x = lineInter(...first.ends, ...second.ends);
  if (!x) return null;
  const outward = ({ ends: [a, b], at }: PickedLine): [Vec2, Vec2] =>
    dot(sub(b, a), sub(at, x)) < 0 ? [b, a] : [a, b];
  return [...outward(first), ...outward(second)];
}

export function angleBetween(arms: Arms): AngleDimension | null {
  const c = lineInter(...arms);
  return c && { kind: 'angular', c, d1: unit(sub(arms[1], arms[0])), d2: unit(sub(arms[3], arms[2])), arms };
}

/** Of the four angles that the lines make, the one that holds a point of the view. */
export function angleAround({ c, d1, d2, arms }: AngleDimension, p: Vec2): Partial<AngleDimension> {
  if (!arms) return {};
  const [to, turn] = [sub(p, c), crs(d1, d2)];
  const arm = (i: number, share: number) =>
    share / turn < 0 ? [arms[i + 1], arms[i]] : [arms[i], arms[i + 1]];
  return angleBetween([...arm(0, crs(to, d2)), ...arm(2, crs(d1, to))] as Arms) ?? {};
}

export function edgeExtension(arms: Arms): MarkShape | null {
  const x = lineInter(...arms);
  const nearer = (a: Vec2, b: Vec2): Vec2 => [...(dist(a, x!) < dist(b, x!) ? a : b)];
  return x && { kind: 'edgeext', a: nearer(arms[0], arms[1]), b: nearer(arms[2], arms[3]), x, arms };
}

function boltCircle(cs: Vec2[]): HolePattern['bolt'] {
  if (cs.length < 3) return undefined;
  const c = mul(cs.reduce(add), 1 / cs.length);
  const R = cs.reduce((sum, p) => sum + dist(p, c), 0) / cs.length;
  return R > 1e-6 && cs.every(p => Math.abs(dist(p, c) - R) < 0.02 * R) ? { c, R } : undefined;
}

function rowOf(cs: Vec2[]): HolePattern['row'] {
  if (cs.length < 2) return undefined;
  const farthest = (from: Vec2) => cs.reduce((best, p) => (dist(p, from) > dist(best, from) ? p : best));
  // The first hole may be one in the middle.
  const b = farthest(cs[0]);
  const a = farthest(b);
  const inLine = (p: Vec2) => Math.abs(crs(unit(sub(b, a)), sub(p, a))) < Math.max(1e-3, 0.01 * dist(a, b));
  return cs.every(inLine) ? [[...a], [...b]] : undefined;
}

export function patternOf(cs: Vec2[], r: number): HolePattern {
  const bolt = boltCircle(cs);
  return { kind: 'pattern', cs, r, bolt, row: bolt ? undefined : rowOf(cs) };
}

/** All holes of the size of the one that was clicked. */
export function holePattern(circles: ViewCircle[], { r, closed }: ViewCircle): HolePattern {
  const cs: Vec2[] = [];
  for (const other of circles) {
    const alike = other.closed === closed && Math.abs(other.r - r) < Math.max(1e-3, 0.01 * r);
    if (alike && cs.every(c => dist(c, other.c) >= 1e-3)) cs.push(other.c);
  }
  return patternOf(cs, r);
}
