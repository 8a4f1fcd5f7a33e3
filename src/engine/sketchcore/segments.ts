// The pieces that loops and chains are made of.
import type { Vec2 } from '../../base/vec';
import { polar } from '../../base/vec2';
import { arcPts, arcSweep, type BezierSpan, bez, bsplinePoly, conicPoly, spansOf } from './curves';
import type { CurveSegment, SketchEntity } from './types';

export type ArcSegment = Extract<CurveSegment, { t: 'arc' }>;

/** Points along an arc piece in its direction of travel, both ends included. */
function arcSegPts({ e, rev }: Pick<ArcSegment, 'e' | 'rev'>, n = 24): Vec2[] {
  const sweep = arcSweep(e);
  return Array.from({ length: n + 1 }, (_, i) => polar(e.c, e.r, e.a0 + sweep * (rev ? 1 - i / n : i / n)));
}

export const arcMid = (seg: Pick<ArcSegment, 'e' | 'rev'>): Vec2 => arcSegPts(seg, 2)[1];

/** An open curve as a piece; null when it has no length to join. */
export function openSegment(e: SketchEntity): CurveSegment | null {
  switch (e.t) {
    case 'line':
      return { t: 'line', p0: [...e.a], p1: [...e.b], id: e.id };
    case 'arc': {
      const { s, e: end } = arcPts(e);
      return { t: 'arc', p0: s, p1: end, e, id: e.id };
    }
    case 'spline':
    case 'spline2': {
      if (e.closed || e.pts.length < 2) return null;
      const spans = spansOf(e);
      if (!spans) return polySegment(bsplinePoly(e.pts), e.id);
      return { t: 'spl', p0: [...spans[0][0]], p1: [...spans[spans.length - 1][3]], spans, id: e.id };
    }
    case 'conic':
      return polySegment(conicPoly(e), e.id);
    default:
      return null;
  }
}

const polySegment = (pts: Vec2[], id: string): CurveSegment => ({
  t: 'poly',
  p0: pts[0],
  p1: pts[pts.length - 1],
  pts,
  id,
});

export function reverseSegment(seg: CurveSegment): CurveSegment {
  const ends = { p0: seg.p1, p1: seg.p0 };
  switch (seg.t) {
    case 'arc':
      return { ...seg, ...ends, rev: !seg.rev };
    case 'bez':
      return { ...seg, ...ends, c1: seg.c2, c2: seg.c1 };
    case 'poly':
      return { ...seg, ...ends, pts: [...seg.pts].reverse() };
    case 'spl':
      return { ...seg, ...ends, spans: seg.spans.map(s => [...s].reverse() as BezierSpan).reverse() };
    default:
      return { ...seg, ...ends };
  }
}

/** Points along a piece in its direction of travel, both ends included. */
export function segmentPoints(seg: CurveSegment): Vec2[] {
  switch (seg.t) {
    case 'line':
      return [seg.p0, seg.p1];
    case 'arc':
      return arcSegPts(seg);
    case 'bez':
      return bezierPoints([[seg.p0, seg.c1, seg.c2, seg.p1]]);
    case 'spl':
      return bezierPoints(seg.spans);
    case 'poly':
      return seg.pts;
  }
}

function bezierPoints(spans: BezierSpan[]): Vec2[] {
  const pts = [spans[0][0]];
  for (const span of spans) for (let i = 1; i <= 16; i++) pts.push(bez(...span, i / 16));
  return pts;
}
