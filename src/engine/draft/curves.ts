// Arcs, bulged polylines, ellipses and rational B-splines: from their defining data to points.
import { clamp, inSteps } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import {
  add,
  crs,
  dist,
  dot,
  len,
  mid,
  mul,
  normAng,
  onSegment,
  perp,
  polar,
  sub,
  TAU,
  unit,
} from '../../base/vec2';
import type { Arc, Circle, Ellipse, Line, Pline, Spline, Vertex } from './types';

export const xy = (p: readonly number[]): Vec2 => [p[0], p[1]];
export const straight = (p: Vec2): Vertex => [p[0], p[1], 0];
export const heading = (angle: number): Vec2 => [Math.cos(angle), Math.sin(angle)];
export const angleOf = (v: Vec2): number => Math.atan2(v[1], v[0]);
export const ang = (from: Vec2, to: Vec2): number => angleOf(sub(to, from));
export const along = (p: Vec2, direction: Vec2, length: number): Vec2 => add(p, mul(direction, length));
export const line = (a: Vec2, b: Vec2): Line => ({ t: 'line', a, b });
export const polygon = (pts: Vec2[]): Pline => ({ t: 'pline', pts: pts.map(straight), closed: true });
export const rectangle = (a: Vec2, b: Vec2): Pline => polygon([a, [b[0], a[1]], b, [a[0], b[1]]]);

// ---------- arcs

export function sweep({ a0, a1 }: Pick<Arc, 'a0' | 'a1'>): number {
  const turn = normAng(a1 - a0);
  return turn < 1e-9 ? TAU : turn;
}
export const asArc = (e: Arc | Circle): Arc => (e.t === 'arc' ? e : { ...e, t: 'arc', a0: 0, a1: TAU });
/** `part` runs from 0 at the start to 1 at the end. */
export const arcAt = (e: Arc, part: number): Vec2 => polar(e.c, e.r, e.a0 + sweep(e) * part);
const inSweep = (e: Arc, angle: number): boolean => normAng(angle - e.a0) <= sweep(e) + 1e-9;

export const QUADRANTS = [0, 1, 2, 3].map(i => (i * Math.PI) / 2);
export const quadrantsOf = (e: Arc): Vec2[] =>
  QUADRANTS.filter(a => inSweep(e, a)).map(a => polar(e.c, e.r, a));

/** Of the radius. By the tolerance alone, a small circle in a drawing in metres would be a hexagon. */
const COARSEST = 0.002;

export function arcPoly(e: Arc, tol = 0.02): Vec2[] {
  const step = 2 * Math.acos(1 - Math.min(COARSEST, tol / Math.max(e.r, 1e-9)));
  return inSteps(clamp(Math.ceil(sweep(e) / step) || 6, 6, 360)).map(part => arcAt(e, part));
}

/** The same circle as two bulged vertices. */
export const circleLoop = ({ c, r }: Pick<Circle, 'c' | 'r'>): Vertex[] => [
  [c[0] - r, c[1], 1],
  [c[0] + r, c[1], 1],
];

// ---------- polylines

/** `ccw` false: the polyline runs it from `a1` to `a0`. */
export type BulgeArc = Arc & { ccw: boolean };
/** `i` is the vertex that it leaves. */
export type Segment = (Line | BulgeArc) & { from: Vec2; to: Vec2; i: number };

function bulgeArc(p: Vec2, q: Vec2, bulge: number): BulgeArc | null {
  const chord = dist(p, q);
  if (chord < 1e-12 || !(Math.abs(bulge) >= 1e-12)) return null;
  const r = (chord * (1 + bulge * bulge)) / (4 * bulge);
  const c = along(mid(p, q), perp(unit(sub(q, p))), r - (bulge * chord) / 2);
  const ccw = bulge > 0;
  return { t: 'arc', c, r: Math.abs(r), a0: ang(c, ccw ? p : q), a1: ang(c, ccw ? q : p), ccw };
}

export function plineSegs({ pts, closed }: Pick<Pline, 'pts' | 'closed'>): Segment[] {
  if (pts.length < 2) return [];
  return (closed ? pts : pts.slice(0, -1)).map((vertex, i) => {
    const [from, to] = [xy(vertex), xy(pts[(i + 1) % pts.length])];
    return { ...(bulgeArc(from, to, vertex[2]) ?? line(from, to)), from, to, i };
  });
}

/** A closed polyline ends on its first point. */
export function plinePoly(e: Pick<Pline, 'pts' | 'closed'>, tol = 0.02): Vec2[] {
  const pts = e.pts.slice(0, 1).map(xy);
  for (const seg of plineSegs(e)) {
    if (seg.t === 'arc') {
      const between = arcPoly(seg, tol).slice(1, -1);
      pts.push(...(seg.ccw ? between : between.reverse()));
    }
    pts.push(seg.to);
  }
  return pts;
}

export const loopPoly = (loop: Vertex[], tol = 0.02): Vec2[] =>
  plinePoly({ pts: loop, closed: true }, tol).slice(0, -1);

/** A vertex on the one before it goes and hands on its bulge; so does the last of a ring on the first. */
export function withoutRepeats(pts: Vertex[], closed: boolean): Vertex[] {
  const same = (a: Vertex, b: Vertex) => dist(xy(a), xy(b)) <= 1e-9;
  const kept: Vertex[] = [];
  for (const vertex of pts) {
    const last = kept.at(-1);
    if (last && same(last, vertex)) last[2] = vertex[2];
    else kept.push([...vertex]);
  }
  if (closed && kept.length > 2 && same(kept[0], kept.at(-1)!)) kept.pop();
  return kept;
}

export function nearestOnPiece(e: Line | Arc, p: Vec2): Vec2 {
  if (e.t === 'line') return onSegment(p, e.a, e.b);
  if (inSweep(e, ang(e.c, p))) return polar(e.c, e.r, ang(e.c, p));
  const [start, end] = [arcAt(e, 0), arcAt(e, 1)];
  return dist(p, end) < dist(p, start) ? end : start;
}

/** The first one with the smallest score. */
export function least<T>(items: T[], score: (item: T) => number): T | undefined {
  let [best, lowest]: [T | undefined, number] = [undefined, Infinity];
  for (const item of items) {
    const value = score(item);
    if (value < lowest) [best, lowest] = [item, value];
  }
  return best;
}

export const nearestPiece = <T extends Line | Arc>(pieces: T[], p: Vec2): T | undefined =>
  least(pieces, piece => dist(p, nearestOnPiece(piece, p)));

/** The direction in which a polyline leaves its last vertex. */
export function endDir(pts: Vertex[]): Vec2 {
  if (pts.length < 2) return [1, 0];
  const [from, to] = pts.slice(-2);
  return heading(ang(xy(from), xy(to)) + 2 * Math.atan(from[2]));
}

export function tangentBulge(from: Vec2, tangent: Vec2, to: Vec2): number {
  const chord = sub(to, from);
  const turn = Math.atan2(crs(tangent, chord), dot(tangent, chord));
  // No circle leads straight back.
  return len(chord) < 1e-12 || Math.abs(turn) > Math.PI - 1e-9 ? 0 : Math.tan(turn / 2);
}

// ---------- ellipses

export const minorAxis = (e: Ellipse): Vec2 => mul(perp(e.mx), e.ratio);
export const ellipsePt = (e: Ellipse, t: number): Vec2 =>
  along(along(e.c, e.mx, Math.cos(t)), minorAxis(e), Math.sin(t));

export function ellipseSpan({ a0 = 0, a1 = TAU }: Ellipse): [start: number, span: number] {
  return [a0, a1 - a0 <= 1e-9 || a1 - a0 > TAU ? TAU : a1 - a0];
}
export const isFullEllipse = (e: Ellipse): boolean => ellipseSpan(e)[1] >= TAU - 1e-9;

export function ellipsePoly(e: Ellipse, perTurn = 96): Vec2[] {
  const [start, span] = ellipseSpan(e);
  return inSteps(Math.max(8, Math.ceil((perTurn * span) / TAU - 1e-9))).map(t =>
    ellipsePt(e, start + span * t),
  );
}

// ---------- splines

/** Degree and knots as they are used: knots that do not fit give way to clamped uniform ones. */
export function splineBasis({ ctrl, deg, knots }: Spline): { degree: number; knots: number[] } {
  const degree = clamp(deg || 3, 1, ctrl.length - 1);
  const count = ctrl.length + degree + 1;
  if (knots?.length === count) return { degree, knots };
  const uniform = (_: unknown, i: number) => clamp((i - degree) / (ctrl.length - degree), 0, 1);
  return { degree, knots: Array.from({ length: count }, uniform) };
}

/** De Boor's algorithm in homogeneous coordinates, in span `k`. */
function deBoor(points: number[][], p: number, U: number[], k: number, u: number): Vec2 {
  const d = points.slice(k - p, k + 1);
  for (let r = 1; r <= p; r++)
    for (let j = p; j >= r; j--) {
      const i = j + k - p;
      const width = U[i + p - r + 1] - U[i];
      const a = width ? (u - U[i]) / width : 0;
      d[j] = d[j].map((value, axis) => (1 - a) * d[j - 1][axis] + a * value);
    }
  return [d[p][0] / d[p][2], d[p][1] / d[p][2]];
}

export function splinePoly(e: Spline, perSpan = 16): Vec2[] {
  const { ctrl } = e;
  if (ctrl.length < 2) return e.fit ?? ctrl;
  const { degree, knots } = splineBasis(e);
  const weights = e.w?.length === ctrl.length ? e.w : ctrl.map(() => 1);
  const points = ctrl.map(([x, y], i) => [x * weights[i], y * weights[i], weights[i]]);
  const [first, last] = [knots[degree], knots[ctrl.length]];
  let k = degree;
  return inSteps(Math.max(8, (ctrl.length - degree) * perSpan)).map(part => {
    const u = first + (last - first) * part;
    while (k < ctrl.length - 1 && u >= knots[k + 1] && knots[k + 1] < last) k++;
    return deBoor(points, degree, knots, k, u);
  });
}

/** A Catmull-Rom spline through the points, as cubic Bézier spans. */
export function fitSpline(pts: Vec2[]): Spline | Line | null {
  const n = pts.length;
  if (n < 3) return n === 2 ? line(pts[0], pts[1]) : null;
  const handle = (i: number) => mul(sub(pts[Math.min(i + 1, n - 1)], pts[Math.max(i - 1, 0)]), 1 / 6);
  const spans = pts.slice(1).flatMap((p, i) => [add(pts[i], handle(i)), sub(p, handle(i + 1)), p]);
  const knots = [0, ...pts.flatMap((_, i) => [i, i, i]), n - 1];
  return { t: 'spline', deg: 3, ctrl: [pts[0], ...spans], knots, fit: pts.map(xy) };
}
