// The curves of a sketch as the arrangement sees them: straight segments, arcs and polylines, each
// with a parameter along it by which it is cut.
import { SAME_IN_SKETCHES } from '../../../base/same-point';
import { type Box2, boxOf } from '../../../base/box2';
import { clamp } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { dist, TAU } from '../../../base/vec2';
import {
  arcSweep,
  type BezierSpan,
  bez,
  polyCorners,
  polyOf,
  rectCorners,
  spansOf,
} from '../../sketchcore/curves';
import { outlinesIn } from '../../sketchcore/letters';
import { textPolys } from '../../sketchcore/text';
import type { EllipseEntity, KnownText, SketchEntity } from '../../sketchcore/types';

/** Points closer than this are one. */
export const TOL = SAME_IN_SKETCHES;

interface SourceBase {
  id: string;
  /** Of a shape that is several curves: which one. */
  side?: number;
  /** Of a text: which outline of its letters, and what that letter is called, whatever the text reads now. */
  letter?: number;
  called?: string;
  /** Parameter length: 1 for segments and arcs, the number of segments of a polyline. */
  T: number;
  closed: boolean;
  /** Grown by `TOL`; of an arc always that of the whole circle. */
  box: Box2;
}
export interface SegmentSource extends SourceBase {
  k: 'L';
  a: Vec2;
  b: Vec2;
}
export interface ArcSource extends SourceBase {
  k: 'A';
  c: Vec2;
  r: number;
  a0: number;
  /** Counter-clockwise. */
  sw: number;
}
export interface PolylineSource extends SourceBase {
  k: 'P';
  pts: Vec2[];
  /** Boxes of runs of `BLOCK` segments, so that long polylines need not be searched whole. */
  blocks: Box2[];
  src: { t: 'ellipse'; e: EllipseEntity } | { t: 'bez'; b: BezierSpan } | { t: 'poly'; text?: true };
}
export type ArrangementSource = SegmentSource | ArcSource | PolylineSource;

export const BLOCK = 16;

const segment = (id: string, a: Vec2, b: Vec2, side?: number): ArrangementSource[] =>
  dist(b, a) > TOL ? [{ k: 'L', id, side, a, b, T: 1, closed: false, box: boxOf([a, b], TOL) }] : [];

const ring = (id: string, corners: Vec2[]): ArrangementSource[] =>
  corners.flatMap((corner, i) => segment(id, corner, corners[(i + 1) % corners.length], i));

function arc(id: string, c: Vec2, r: number, a0: number, sw: number): ArrangementSource[] {
  if (!(r > TOL)) return [];
  const reach = r + TOL;
  const box: Box2 = [c[0] - reach, c[1] - reach, c[0] + reach, c[1] + reach];
  return [{ k: 'A', id, c, r, a0, sw, T: 1, closed: sw > TAU - 1e-9, box }];
}

export function polyline(
  id: string,
  raw: Vec2[],
  closed: boolean,
  src: PolylineSource['src'],
): ArrangementSource[] {
  const apart = (p: Vec2, q: Vec2) => dist(p, q) > 1e-9;
  const pts = raw.filter((p, i) => i === 0 || apart(p, raw[i - 1]));
  if (pts.length < 2) return [];
  if (closed && apart(pts[pts.length - 1], pts[0])) pts.push([...pts[0]]);
  const T = pts.length - 1;
  const blocks: Box2[] = [];
  for (let i = 0; i < T; i += BLOCK) blocks.push(boxOf(pts, TOL, i, Math.min(T, i + BLOCK)));
  return [{ k: 'P', id, pts, T, closed, src, blocks, box: boxOf(pts, TOL) }];
}

/** A spline span, sampled. */
const span = (id: string, b: BezierSpan): ArrangementSource[] =>
  polyline(
    id,
    Array.from({ length: 33 }, (_, i) => bez(...b, i / 32)),
    false,
    { t: 'bez', b },
  );

function sourcesOf(e: SketchEntity, known: ReturnType<typeof outlinesIn> = []): ArrangementSource[] {
  switch (e.t) {
    case 'line':
      return segment(e.id, e.a, e.b);
    case 'rect':
      return ring(e.id, rectCorners(e));
    case 'polygon':
      return ring(e.id, polyCorners(e));
    case 'circle':
      return arc(e.id, e.c, e.r, 0, TAU);
    case 'arc':
      return arc(e.id, e.c, e.r, e.a0, arcSweep(e));
    case 'ellipse':
      return polyline(e.id, polyOf(e, 2), true, { t: 'ellipse', e });
    case 'spline':
    case 'spline2': {
      const spans = spansOf(e);
      if (!spans) return polyline(e.id, polyOf(e, 2), !!e.closed, { t: 'poly' });
      return spans.flatMap((b, side) => span(e.id, b).map(s => ({ ...s, side })));
    }
    case 'conic':
      return polyline(e.id, polyOf(e), false, { t: 'poly' });
    case 'text':
      return textPolys(e)
        .filter(poly => poly.length > 2)
        .flatMap((poly, i) => {
          const { letter, called } = known[i] ?? { letter: i };
          return polyline(e.id, poly, true, { t: 'poly', text: true }).map(s => ({ ...s, letter, called }));
        });
    default:
      return [];
  }
}

/** Every curve of a sketch that can bound an area. Texts that are known keep the numbers of their outlines. */
export function sources(entities: SketchEntity[], texts: readonly KnownText[] = []): ArrangementSource[] {
  const known = new Map(texts.map(text => [text.id, outlinesIn(text)]));
  return entities.filter(e => !e.cons).flatMap(e => sourcesOf(e, known.get(e.id)));
}

/** The point at parameter `t`. */
export function pointAt(s: ArrangementSource, t: number): Vec2 {
  if (s.k === 'L') return [s.a[0] + (s.b[0] - s.a[0]) * t, s.a[1] + (s.b[1] - s.a[1]) * t];
  if (s.k === 'A') {
    const angle = s.a0 + s.sw * t;
    return [s.c[0] + s.r * Math.cos(angle), s.c[1] + s.r * Math.sin(angle)];
  }
  const at = s.closed ? ((t % s.T) + s.T) % s.T : clamp(t, 0, s.T);
  const i = Math.min(s.T - 1, Math.floor(at));
  const [p, q] = [s.pts[i], s.pts[i + 1]];
  return [p[0] + (q[0] - p[0]) * (at - i), p[1] + (q[1] - p[1]) * (at - i)];
}

/** Steps for an arc: chords stay within 0.005 mm of the curve at middling radii. */
function arcSteps(r: number, sweep: number): number {
  const perTurn = clamp(10 * Math.PI * Math.sqrt(r), 72, 400);
  return Math.max(2, Math.ceil((sweep / TAU) * perTurn));
}

/** The piece from `t0` to `t1` as points. */
export function piecePts(s: ArrangementSource, t0: number, t1: number): Vec2[] {
  if (s.k === 'L') return [pointAt(s, t0), pointAt(s, t1)];
  if (s.k === 'A') {
    const n = arcSteps(s.r, s.sw * (t1 - t0));
    return Array.from({ length: n + 1 }, (_, i) => pointAt(s, t0 + ((t1 - t0) * i) / n));
  }
  const pts = [pointAt(s, t0)];
  for (let i = Math.floor(t0 + 1e-9) + 1; i < t1 - 1e-9; i++) pts.push(s.pts[i % s.T]);
  pts.push(pointAt(s, t1));
  return pts;
}
