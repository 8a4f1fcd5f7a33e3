// The shape of each curve kind, and its polyline.
import { clamp } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { add, crs, len, mul, normAng, perp, polar, sub, TAU, unit } from '../../base/vec2';
import { textPolys } from './text';
import type {
  ArcEntity,
  CircleEntity,
  ConicEntity,
  PolygonEntity,
  RectEntity,
  SketchEntity,
  SketchPointRef,
  SplineEntity,
} from './types';

export const isRound = (e: SketchEntity): e is CircleEntity | ArcEntity => e.t === 'circle' || e.t === 'arc';

export type BezierSpan = [Vec2, Vec2, Vec2, Vec2];

export const lineDir = (line: { a: Vec2; b: Vec2 }): Vec2 => sub(line.b, line.a);

/** Signed distance from the infinite line, positive on the left of its direction. */
export function distPtLine(p: Vec2, line: { a: Vec2; b: Vec2 }): number {
  const along = sub(line.b, line.a);
  return crs(along, sub(p, line.a)) / (len(along) || 1e-9);
}

/** The direction in which a line or an arc leaves one of its ends; null for other curves and points. */
export function endDirection(e: SketchEntity, key: SketchPointRef['k']): Vec2 | null {
  if (e.t === 'line') return key === 'b' ? unit(lineDir(e)) : unit(sub(e.a, e.b));
  if (e.t !== 'arc' || (key !== 's' && key !== 'e')) return null;
  const forward = perp(polar([0, 0], 1, key === 'e' ? e.a1 : e.a0));
  return key === 'e' ? forward : mul(forward, -1);
}

/** The angle an arc runs through, in (0, 2π]. */
export function arcSweep(arc: Pick<ArcEntity, 'a0' | 'a1'>): number {
  const sweep = normAng(arc.a1 - arc.a0);
  return sweep < 1e-9 ? TAU : sweep;
}

export const arcPts = (arc: Pick<ArcEntity, 'c' | 'r' | 'a0' | 'a1'>): { s: Vec2; e: Vec2 } => ({
  s: polar(arc.c, arc.r, arc.a0),
  e: polar(arc.c, arc.r, arc.a1),
});

export const rectCorners = ({ a, b }: Pick<RectEntity, 'a' | 'b'>): Vec2[] => [
  [a[0], a[1]],
  [b[0], a[1]],
  [b[0], b[1]],
  [a[0], b[1]],
];

export const polyCorners = (e: Pick<PolygonEntity, 'c' | 'r' | 'n' | 'rot'>): Vec2[] =>
  Array.from({ length: e.n }, (_, i) => polar(e.c, e.r, (e.rot || 0) + (i * TAU) / e.n));

export function bez(p0: Vec2, p1: Vec2, p2: Vec2, p3: Vec2, t: number): Vec2 {
  const u = 1 - t;
  const b0 = u * u * u;
  const b1 = 3 * u * u * t;
  const b2 = 3 * u * t * t;
  const b3 = t * t * t;
  return [
    b0 * p0[0] + b1 * p1[0] + b2 * p2[0] + b3 * p3[0],
    b0 * p0[1] + b1 * p1[1] + b2 * p2[1] + b3 * p3[1],
  ];
}

/** Half the difference of a point's neighbours; the whole difference at an open end. */
export function splineTangents(pts: Vec2[], closed?: boolean): Vec2[] {
  const n = pts.length;
  return pts.map((p, i) => {
    if (!closed && i === 0) return n > 1 ? sub(pts[1], p) : [0, 0];
    if (!closed && i === n - 1) return sub(p, pts[i - 1]);
    return mul(sub(pts[(i + 1) % n], pts[(i + n - 1) % n]), 0.5);
  });
}

/** The Bezier spans of either kind of spline; null for control points without knots, which are drawn as a polyline. */
export function spansOf(e: SplineEntity): BezierSpan[] | null {
  if (e.t === 'spline') return splineSpans(e);
  return e.knots ? bsplineSpans(e.pts, e.knots) : null;
}

/** The Bezier spans of a spline through its points. */
export function splineSpans({ pts, closed }: Pick<SplineEntity, 'pts' | 'closed'>): BezierSpan[] {
  const tangents = splineTangents(pts, closed);
  const spans: BezierSpan[] = [];
  for (let i = 0; i < (closed ? pts.length : pts.length - 1); i++) {
    const j = (i + 1) % pts.length;
    spans.push([
      [...pts[i]],
      add(pts[i], mul(tangents[i], 1 / 3)),
      sub(pts[j], mul(tangents[j], 1 / 3)),
      [...pts[j]],
    ]);
  }
  return spans;
}

/** Null for knots that make no curve of at most the third degree. */
function bsplineSpans(pts: Vec2[], knots: number[]): BezierSpan[] | null {
  const degree = knots.length - pts.length - 1;
  if (degree < 1 || degree > 3 || pts.length <= degree) return null;
  /** The value of the span's polar form, which gives its Bezier points. */
  const blossom = (k: number, at: number[]): Vec2 => {
    const d = pts.slice(k - degree, k + 1);
    at.forEach((u, r) => {
      for (let j = degree; j > r; j--) {
        const i = j + k - degree;
        const share = (u - knots[i]) / (knots[i + degree - r] - knots[i]);
        d[j] = add(mul(d[j - 1], 1 - share), mul(d[j], share));
      }
    });
    return d[degree];
  };
  const spans: BezierSpan[] = [];
  for (let k = degree; k < pts.length; k++) {
    const [from, to] = [knots[k], knots[k + 1]];
    if (!(to > from)) continue;
    let points = Array.from({ length: degree + 1 }, (_, n) =>
      blossom(
        k,
        Array.from({ length: degree }, (_, i) => (i < degree - n ? from : to)),
      ),
    );
    while (points.length < 4) points = raised(points);
    spans.push(points as BezierSpan);
  }
  return spans.length ? spans : null;
}

/** The same Bezier curve with one control point more. */
const raised = (points: Vec2[]): Vec2[] =>
  Array.from({ length: points.length + 1 }, (_, i) => {
    const share = i / points.length;
    return add(mul(points[i - 1] ?? [0, 0], share), mul(points[i] ?? [0, 0], 1 - share));
  });

/** A uniform cubic B-spline, `per` points a span; open ends reach the end control points. */
export function bsplinePoly(pts: Vec2[], closed = false, per = 12): Vec2[] {
  const n = pts.length;
  if (n < 2) return pts.map(p => [...p]);
  const ctrl = closed ? pts : [pts[0], pts[0], ...pts, pts[n - 1], pts[n - 1]];
  const spans = closed ? n : ctrl.length - 3;
  const out: Vec2[] = [];
  for (let i = 0; i < spans; i++) {
    const [p0, p1, p2, p3] = [0, 1, 2, 3].map(k => ctrl[(i + k) % ctrl.length]);
    for (let k = 0; k < per; k++) {
      const t = k / per;
      const w0 = (1 - t) ** 3 / 6;
      const w1 = (4 - 6 * t * t + 3 * t ** 3) / 6;
      const w2 = (1 + 3 * t + 3 * t * t - 3 * t ** 3) / 6;
      const w3 = t ** 3 / 6;
      out.push([
        w0 * p0[0] + w1 * p1[0] + w2 * p2[0] + w3 * p3[0],
        w0 * p0[1] + w1 * p1[1] + w2 * p2[1] + w3 * p3[1],
      ]);
    }
  }
  if (!closed) out[0] = [...pts[0]]; // the weights sum to 1 only within rounding
  out.push(closed ? [...out[0]] : [...pts[n - 1]]);
  return out;
}

export function conicPoly({ a, b, apex, rho }: ConicEntity, n = 48): Vec2[] {
  const r = clamp(rho ?? 0.5, 0.001, 0.999);
  const w = r / (1 - r);
  return Array.from({ length: n + 1 }, (_, i) => {
    const t = i / n;
    const wa = (1 - t) ** 2;
    const wm = 2 * t * (1 - t) * w;
    const wb = t * t;
    const sum = wa + wm + wb;
    return [(wa * a[0] + wm * apex[0] + wb * b[0]) / sum, (wa * a[1] + wm * apex[1] + wb * b[1]) / sum];
  });
}

const closeRing = (pts: Vec2[]): Vec2[] => (pts.length ? [...pts, [...pts[0]]] : []);

/** The points of a Bezier span after its first. */
const spanPoints = (span: BezierSpan, n: number): Vec2[] =>
  Array.from({ length: n }, (_, i) => bez(...span, (i + 1) / n));

/** Any curve as a polyline. `fine` multiplies the number of points. */
export function polyOf(e: SketchEntity, fine = 1): Vec2[] {
  switch (e.t) {
    case 'line':
      return [[...e.a], [...e.b]];
    case 'circle':
      return Array.from({ length: 72 * fine + 1 }, (_, i) => polar(e.c, e.r, (i * TAU) / (72 * fine)));
    case 'arc': {
      const sweep = arcSweep(e);
      const n = Math.max(8, Math.ceil((sweep / TAU) * 72 * fine));
      return Array.from({ length: n + 1 }, (_, i) => polar(e.c, e.r, e.a0 + (sweep * i) / n));
    }
    case 'ellipse': {
      const cos = Math.cos(e.rot || 0);
      const sin = Math.sin(e.rot || 0);
      return Array.from({ length: 72 * fine + 1 }, (_, i) => {
        const x = e.rx * Math.cos((i * TAU) / (72 * fine));
        const y = e.ry * Math.sin((i * TAU) / (72 * fine));
        return [e.c[0] + x * cos - y * sin, e.c[1] + x * sin + y * cos];
      });
    }
    case 'point':
      return [[...e.p]];
    case 'spline':
    case 'spline2': {
      const spans = spansOf(e);
      if (!spans) return bsplinePoly(e.pts, e.closed, 12 * fine);
      const [start] = spans[0] ?? e.pts;
      return start ? [[...start], ...spans.flatMap(span => spanPoints(span, 16 * fine))] : [];
    }
    case 'conic':
      return conicPoly(e, 48 * fine);
    case 'text':
      return polylinesOf(e).flat();
    case 'rect':
      return closeRing(rectCorners(e));
    case 'polygon':
      return closeRing(polyCorners(e));
    case 'curve3':
      return e.pts as unknown as Vec2[];
    default:
      return [];
  }
}

/** The same without lines between the outlines of a text. */
export const polylinesOf = (e: SketchEntity, fine = 1): Vec2[][] =>
  e.t === 'text' ? textPolys(e).map(closeRing) : [polyOf(e, fine)];

/** Brings `pathPts` of every text on a curve up to date. */
export function refreshTextPaths(ents: SketchEntity[]): void {
  for (const e of ents) {
    if (e.t !== 'text' || !e.path) continue;
    const path = ents.find(other => other.id === e.path);
    e.pathPts = path ? polyOf(path, 2) : null;
  }
}
