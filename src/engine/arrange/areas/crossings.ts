// Where two curves meet, as parameters on each. Results go into flat lists [t, u, t, u, …], because
// the sketch editor asks for thousands of them at every redraw.
import { type Box2, boxesMeet } from '../../../base/box2';
import { clamp } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { TAU } from '../../../base/vec2';
import { type ArcSource, type ArrangementSource, BLOCK, type PolylineSource, TOL } from './sources';

/** The parameter of a point on a curve, or -1 when it does not lie on it. */
export function paramOn(s: ArrangementSource, p: Vec2): number {
  const { box } = s;
  if (p[0] < box[0] || p[0] > box[2] || p[1] < box[1] || p[1] > box[3]) return -1;
  if (s.k === 'L') return nearestOn(s.a, s.b, p, TOL).t;
  if (s.k === 'A') return arcParam(s, p[0], p[1]);
  let best = TOL;
  let found = -1;
  s.blocks.forEach((block, k) => {
    if (p[0] < block[0] || p[0] > block[2] || p[1] < block[1] || p[1] > block[3]) return;
    for (let i = k * BLOCK; i < Math.min(s.T, (k + 1) * BLOCK); i++) {
      const hit = nearestOn(s.pts[i], s.pts[i + 1], p, best);
      if (hit.t < 0) continue;
      best = hit.d;
      found = i + hit.t;
    }
  });
  return found;
}

function nearestOn(a: Vec2, b: Vec2, p: Vec2, within: number): { t: number; d: number } {
  const dx = b[0] - a[0];
  const dy = b[1] - a[1];
  const t = clamp(((p[0] - a[0]) * dx + (p[1] - a[1]) * dy) / (dx * dx + dy * dy), 0, 1);
  const d = Math.hypot(a[0] + dx * t - p[0], a[1] + dy * t - p[1]);
  return { t: d < within ? t : -1, d };
}

function arcParam(s: ArcSource, x: number, y: number): number {
  if (Math.abs(Math.hypot(x - s.c[0], y - s.c[1]) - s.r) > TOL) return -1;
  let angle = (Math.atan2(y - s.c[1], x - s.c[0]) - s.a0) % TAU;
  if (angle < 0) angle += TAU;
  const slack = TOL / s.r;
  if (angle > s.sw + slack) return angle > TAU - slack ? 0 : -1;
  return Math.min(1, angle / s.sw);
}

function segSeg(a: Vec2, b: Vec2, c: Vec2, d: Vec2, at: number, bt: number, out: number[]): void {
  const rx = b[0] - a[0];
  const ry = b[1] - a[1];
  const sx = d[0] - c[0];
  const sy = d[1] - c[1];
  const cross = rx * sy - ry * sx;
  const r = Math.sqrt(rx * rx + ry * ry);
  const s = Math.sqrt(sx * sx + sy * sy);
  if (Math.abs(cross) < 1e-12 * (r * s + 1e-30)) return;
  const qx = c[0] - a[0];
  const qy = c[1] - a[1];
  const t = (qx * sy - qy * sx) / cross;
  const u = (qx * ry - qy * rx) / cross;
  if (t < -TOL / r || t > 1 + TOL / r || u < -TOL / s || u > 1 + TOL / s) return;
  out.push(at + clamp(t, 0, 1), bt + clamp(u, 0, 1));
}

function segArc(a: Vec2, b: Vec2, arc: ArcSource, at: number, out: number[]): void {
  const dx = b[0] - a[0];
  const dy = b[1] - a[1];
  const fx = a[0] - arc.c[0];
  const fy = a[1] - arc.c[1];
  const qa = dx * dx + dy * dy;
  const qb = 2 * (fx * dx + fy * dy);
  const disc = qb * qb - 4 * qa * (fx * fx + fy * fy - arc.r * arc.r);
  const touching = 8 * qa * arc.r * TOL;
  if (disc < -touching) return;
  const root = disc < touching ? 0 : Math.sqrt(disc);
  const slack = TOL / Math.sqrt(qa);
  for (const sign of root ? [-1, 1] : [0]) {
    const t = (-qb + sign * root) / (2 * qa);
    if (t < -slack || t > 1 + slack) continue;
    const at1 = clamp(t, 0, 1);
    const u = sweepParam(arc, a[0] + dx * at1, a[1] + dy * at1);
    if (u >= 0) out.push(at + at1, u);
  }
}

/** As `arcParam`, for a point that is known to belong to the circle. */
function sweepParam(arc: ArcSource, x: number, y: number): number {
  const d = Math.hypot(x - arc.c[0], y - arc.c[1]) || 1;
  const f = arc.r / d;
  return arcParam(arc, arc.c[0] + (x - arc.c[0]) * f, arc.c[1] + (y - arc.c[1]) * f);
}

function arcArc(a: ArcSource, b: ArcSource, out: number[]): void {
  const dx = b.c[0] - a.c[0];
  const dy = b.c[1] - a.c[1];
  const d = Math.hypot(dx, dy);
  if (d < 1e-9 || d > a.r + b.r + TOL || d < Math.abs(a.r - b.r) - TOL) return;
  const along = (a.r * a.r - b.r * b.r + d * d) / (2 * d);
  const touching = Math.abs(d - a.r - b.r) < TOL || Math.abs(d - Math.abs(a.r - b.r)) < TOL;
  const h = touching ? 0 : Math.sqrt(Math.max(0, a.r * a.r - along * along));
  for (const side of h ? [h, -h] : [0]) {
    const x = a.c[0] + (along * dx - side * dy) / d;
    const y = a.c[1] + (along * dy + side * dx) / d;
    const t = sweepParam(a, x, y);
    const u = sweepParam(b, x, y);
    if (t >= 0 && u >= 0) out.push(t, u);
  }
}

const swapped = (pairs: number[]): number[] => {
  for (let i = 0; i < pairs.length; i += 2) [pairs[i], pairs[i + 1]] = [pairs[i + 1], pairs[i]];
  return pairs;
};

/** All crossings of two curves whose boxes meet. */
export function crossings(a: ArrangementSource, b: ArrangementSource): number[] {
  const out: number[] = [];
  if (a.k === 'L' && b.k === 'L') segSeg(a.a, a.b, b.a, b.b, 0, 0, out);
  else if (a.k === 'A' && b.k === 'A') arcArc(a, b, out);
  else if (a.k === 'L' && b.k === 'A') segArc(a.a, a.b, b, 0, out);
  else if (a.k === 'P') polylineCrossings(a, b, out);
  else return swapped(crossings(b, a));
  return out;
}

function polylineCrossings(a: PolylineSource, b: ArrangementSource, out: number[]): void {
  eachSegment(a, b.box, (i, box) => {
    const [p, q] = [a.pts[i], a.pts[i + 1]];
    if (b.k === 'L') segSeg(p, q, b.a, b.b, i, 0, out);
    else if (b.k === 'A') segArc(p, q, b, i, out);
    else eachSegment(b, box, j => segSeg(p, q, b.pts[j], b.pts[j + 1], i, j, out));
  });
}

/** Calls `visit` for each segment of a polyline that reaches into the box. */
function eachSegment(s: PolylineSource, into: Box2, visit: (i: number, box: Box2) => void): void {
  for (let k = 0; k < s.blocks.length; k++) {
    if (!boxesMeet(s.blocks[k], into)) continue;
    for (let i = k * BLOCK; i < Math.min(s.T, (k + 1) * BLOCK); i++) {
      const [p, q] = [s.pts[i], s.pts[i + 1]];
      const box: Box2 = [
        Math.min(p[0], q[0]) - TOL,
        Math.min(p[1], q[1]) - TOL,
        Math.max(p[0], q[0]) + TOL,
        Math.max(p[1], q[1]) + TOL,
      ];
      if (boxesMeet(box, into)) visit(i, box);
    }
  }
}
