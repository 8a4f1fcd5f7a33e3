// A body repeated along a sketch curve, beside which it keeps its distance.
import { clamp, roundTo, toRadians } from '../../../../base/numbers';
import {
  add,
  angleAbout,
  dist,
  dot,
  m4I,
  m4Move,
  m4Mul,
  m4Rot,
  type Mat4,
  norm,
  scale,
  sub,
  type Vec3,
} from '../../../../base/vec';
import { existingBody, repeatBars } from '../../bodies';
import { orZero, warn } from '../../evaluation';
import { moved, tagCopy } from '../../occt';
import { chainRuns, pickRunning, unite } from '../../profiles';
import { countOf } from './patterns';
import { feature } from '../registry';
import { sketchOf } from '../sketched/sketch-based';

declare module '../../types' {
  interface FeatureFields {
    pathpattern: {
      path: string;
      pathEntity?: string | null;
      n: number;
      extent?: string;
      distance?: number;
      orientation?: string;
    };
  }
}

feature('pathpattern', (f, bodies, sketches) => {
  const body = existingBody(bodies, f.body);
  const sketch = sketchOf(sketches, f.path, 'Path sketch is missing');
  const path = closedSmoothly(chainRuns(sketch, pickRunning(sketch, f.pathEntity)).flatMap(stepsAlong));
  const { n: normal } = sketch.plane;
  const n = countOf(f.n);
  const distance = orZero(f.distance, 'distance');
  const whole = path.reduce((sum, step) => sum + step.length, 0);
  const spacing = f.extent === 'spacing' ? distance : (distance > 0 ? distance : whole) / Math.max(1, n - 1);

  if (distance < 0 && f.extent !== 'spacing')
    warn('The distance is less than 0, so the copies go on to the end of the path');
  sayWhatPilesUp(n, spacing, whole);

  const start = placeOn(path, 0);
  const places = Array.from({ length: n - 1 }, (_, i) => {
    const at = placeOn(path, (i + 1) * spacing);
    const move = m4Move(sub(at.p, start.p));
    if (f.orientation !== 'path') return move;
    return m4Mul(m4Rot(angleAbout(normal, start.d, at.d), at.p, normal), move);
  });
  // Past the end of the path, and where it closes, copies would lie on top of each other.
  const apart: Mat4[] = [];
  for (const m of [m4I(), ...places])
    if (!apart.some(other => other.every((v, i) => Math.abs(v - m[i]) < 1e-6))) apart.push(m);
  if (apart.length < n && spacing > 0 && (n - 1) * spacing < whole + 1e-6)
    warn(
      `The path comes back to its start, where the last copy lies on the first: ${apart.length} stand apart`,
    );
  if (apart.length > 1) body.shape = unite(apart.map((m, i) => tagCopy(moved(body.shape, m), '', i)));
  repeatBars(body, apart.length);
});

/** What a path is too short for stands at its end. */
function sayWhatPilesUp(n: number, spacing: number, whole: number): void {
  const ways = Array.from({ length: n }, (_, i) => i * spacing);
  if (!ways.some(way => way > whole + 1e-6)) return;
  const count = ways.filter(way => way > whole - 1e-6).length;
  const what =
    count > 1 ? `${count} of ${n} copies lie in each other` : `The last of ${n} copies lies closer`;
  warn(`${what} at the end of the path, which is only ${roundTo(whole, 2)} mm long`);
}

/** A straight piece of a path, with the direction of the curve at both its ends. */
interface Step {
  from: Vec3;
  to: Vec3;
  length: number;
  d0: Vec3;
  d1: Vec3;
}

/** Neighbouring steps along a smooth curve differ by less than 12 degrees; at more there is a corner. */
const SMOOTH = Math.cos(toRadians(12));

/**
 * The steps between the points of one curve. Directions are those of the curve itself: with those of
 * the steps, copies on an arc would lag behind its turn.
 */
function stepsAlong(points: Vec3[]): Step[] {
  const pts = points.filter((p, i) => !i || dist(p, points[i - 1]) > 1e-9);
  const ways = pts.slice(1).map((p, i) => norm(sub(p, pts[i])));
  const tangentAt = (i: number): Vec3 | null =>
    i > 0 && i < ways.length && dot(ways[i - 1], ways[i]) > SMOOTH ? norm(add(ways[i - 1], ways[i])) : null;
  return ways.map((way, i) => {
    const [d0, d1] = [tangentAt(i), tangentAt(i + 1)];
    // At the end of a curve its bend goes on as on the other side of the step.
    const beyond = (d: Vec3 | null) => (d ? sub(scale(way, 2 * dot(way, d)), d) : way);
    const [from, to] = [pts[i], pts[i + 1]];
    return { from, to, length: dist(from, to), d0: d0 ?? beyond(d1), d1: d1 ?? beyond(d0) };
  });
}

/** Where a path closes without a corner, its end has the direction of its start. */
function closedSmoothly(path: Step[]): Step[] {
  const [first, last] = [path[0], path.at(-1)];
  if (last && dist(first.from, last.to) < 1e-6 && dot(first.d0, last.d1) > SMOOTH)
    first.d0 = last.d1 = norm(add(first.d0, last.d1));
  return path;
}

/** The point at a way from the start, and the direction of the path there. */
function placeOn(path: Step[], way: number): { p: Vec3; d: Vec3 } {
  let left = way;
  for (const [i, { from, to, length, d0, d1 }] of path.entries()) {
    if (left <= length || i === path.length - 1) {
      const t = clamp(left / length, 0, 1);
      const between = (a: Vec3, b: Vec3) => add(scale(a, 1 - t), scale(b, t));
      return { p: between(from, to), d: norm(between(d0, d1)) };
    }
    left -= length;
  }
  return { p: [0, 0, 0], d: [1, 0, 0] };
}
