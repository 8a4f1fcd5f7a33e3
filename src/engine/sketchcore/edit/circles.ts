// Circles through points and touching lines.
import { isInReach } from '../../../base/space';
import type { Vec2 } from '../../../base/vec';
import { add, areParallel, crs, dist, dot, len, mul, normAng, perp, sub, unit } from '../../../base/vec2';
import type { ArcEntity, LineEntity } from '../types';

export interface CircleResult {
  c: Vec2;
  r: number;
}

export type NewArc = Pick<ArcEntity, 't' | 'c' | 'r' | 'a0' | 'a1'>;

/** A line as the points x with n·x = k. */
function normalForm({ a, b }: Pick<LineEntity, 'a' | 'b'>): { n: Vec2; k: number } {
  const n = perp(unit(sub(b, a)));
  return { n, k: dot(n, a) };
}

/** The point with n1·x = k1 and n2·x = k2. */
const solve2 = (n1: Vec2, k1: number, n2: Vec2, k2: number): Vec2 =>
  mul([k1 * n2[1] - k2 * n1[1], n1[0] * k2 - n2[0] * k1], 1 / crs(n1, n2));

/** The circle that touches two lines on the side of the pick, and passes through the pick if it can. */
export function tangentCircle2(l1: LineEntity, l2: LineEntity, q: Vec2, radius = 0): CircleResult | null {
  const [{ n: n1, k: k1 }, { n: n2, k: k2 }] = [normalForm(l1), normalForm(l2)];
  if (areParallel(n1, n2)) {
    const other = dot(n1, n2) < 0 ? -k2 : k2;
    const r = Math.abs(other - k1) / 2;
    return r < 1e-9 ? null : { c: add(q, mul(n1, (k1 + other) / 2 - dot(n1, q))), r };
  }
  const off1 = dot(n1, q) - k1;
  const off2 = dot(n2, q) - k2;
  const corner = solve2(n1, k1, n2, k2);
  // Centres at the distance r from both lines are corner + outward · r.
  const outward = solve2(n1, off1 < 0 ? -1 : 1, n2, off2 < 0 ? -1 : 1);
  const r =
    radius > 0 ? radius : (throughPoint(sub(corner, q), outward) ?? Math.min(Math.abs(off1), Math.abs(off2)));
  return r > 0 ? { c: add(corner, mul(outward, r)), r } : null;
}

/** The smallest r above 0 with |w + v·r| = r. */
function throughPoint(w: Vec2, v: Vec2): number | undefined {
  const a = dot(v, v) - 1;
  const b = 2 * dot(w, v);
  const c = dot(w, w);
  if (Math.abs(a) < 1e-9) return [-c / b].find(r => r > 1e-9);
  const root = Math.sqrt(b * b - 4 * a * c);
  return [(-b - root) / (2 * a), (-b + root) / (2 * a)].sort((r, s) => r - s).find(r => r > 1e-9);
}

/** Of the circles that touch three lines, the one whose centre is nearest to the pick; `d` away from it. */
export function tangentCircle3(lines: LineEntity[], q: Vec2): (CircleResult & { d: number }) | null {
  const [l1, l2, l3] = lines.map(normalForm);
  const row = ({ n, k }: typeof l1, side: number) => [n[0], n[1], -side, k];
  let best: (CircleResult & { d: number }) | null = null;
  for (const s1 of [1, -1])
    for (const s2 of [1, -1])
      for (const s3 of [1, -1]) {
        const found = solve3([row(l1, s1), row(l2, s2), row(l3, s3)]);
        if (!found || !(found[2] > 1e-9)) continue;
        const c: Vec2 = [found[0], found[1]];
        const d = dist(c, q);
        if (!best || d < best.d) best = { c, r: found[2], d };
      }
  return best;
}

/** The unknowns of three equations, each with its right-hand side behind; null when they have no one answer. */
export function solve3(equations: number[][]): number[] | null {
  const m = equations.map(row => [...row]);
  for (let k = 0; k < 3; k++) {
    let pivot = k;
    for (let r = k + 1; r < 3; r++) if (Math.abs(m[r][k]) > Math.abs(m[pivot][k])) pivot = r;
    if (!(Math.abs(m[pivot][k]) >= 1e-12)) return null;
    [m[k], m[pivot]] = [m[pivot], m[k]];
    for (let r = 0; r < 3; r++) {
      const factor = m[r][k] / m[k][k];
      if (r !== k) for (let c = k; c < 4; c++) m[r][c] -= factor * m[k][c];
    }
  }
  return m.map((row, k) => row[3] / row[k]);
}

export function circle3(a: Vec2, b: Vec2, c: Vec2): CircleResult | null {
  // Measured from the first point, far from the origin nothing is lost.
  const [u, v] = [sub(b, a), sub(c, a)];
  if (areParallel(u, v)) return null;
  const twice = 2 * crs(u, v);
  const [uu, vv] = [dot(u, u), dot(v, v)];
  const out: Vec2 = [(v[1] * uu - u[1] * vv) / twice, (u[0] * vv - v[0] * uu) / twice];
  const centre = add(a, out);
  return isInReach(centre) ? { c: centre, r: len(out) } : null;
}

/** The arc between two points through a third. It has no id yet. */
export function arc3(start: Vec2, middle: Vec2, end: Vec2): NewArc | null {
  const circle = circle3(start, middle, end);
  if (!circle) return null;
  const { c, r } = circle;
  const [a0, am, a1] = [start, middle, end].map(p => Math.atan2(p[1] - c[1], p[0] - c[0]));
  const swap = normAng(am - a0) > normAng(a1 - a0);
  return { t: 'arc', c, r, a0: swap ? a1 : a0, a1: swap ? a0 : a1 };
}
