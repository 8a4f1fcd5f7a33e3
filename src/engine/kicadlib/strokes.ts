// Arcs and polylines as the straight lines that symbols and footprints are made of.
import { clamp, inSteps } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { add, crs, dist, dot, mul, normAng, perp, polar, sub, TAU } from '../../base/vec2';
import { roundPoint } from '../elec/geometry';
import type { Line } from '../elec/types';

/** The arc from `start` through `mid` to `end`, in chords of 22.5° at the most. */
export function arcPts(start: Vec2, mid: Vec2, end: Vec2): Vec2[] {
  const [m, e] = [sub(mid, start), sub(end, start)];
  const turn = 2 * crs(m, e);
  if (Math.abs(turn) < 1e-9) return [start, end];
  const centre = add(start, mul(perp(sub(mul(m, dot(e, e)), mul(e, dot(m, m)))), 1 / turn));
  const [from, to] = [start, end].map(p => Math.atan2(p[1] - centre[1], p[0] - centre[0]));
  const sweep = turn > 0 ? normAng(to - from) : -normAng(from - to);
  return swept(centre, dist(centre, start), from, sweep);
}

const chordsFor = (sweep: number) => clamp(Math.ceil(Math.abs(sweep) / (TAU / 16) - 1e-9), 3, 48);

/** Angles in radians. */
export const swept = (
  centre: Vec2,
  r: number,
  from: number,
  sweep: number,
  chords = chordsFor(sweep),
): Vec2[] => inSteps(chords).map(share => polar(centre, r, from + share * sweep));

export const linesThrough = (points: Vec2[]): Line[] =>
  points.slice(1).map((p, i) => [...roundPoint(points[i]), ...roundPoint(p)]);
