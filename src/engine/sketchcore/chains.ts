// Runs of curves joined end to end, open or closed; every curve is part of exactly one.
import { polyLength } from '../../base/polygon';
import type { Vec2 } from '../../base/vec';
import { polyOf } from './curves';
import { Joints, near } from './joints';
import { openSegment, reverseSegment, segmentPoints } from './segments';
import type { CurveSegment, SketchChain, SketchEntity } from './types';

/**
 * Each unused piece starts a chain that grows forward from its `p1` until it closes or nothing
 * fits, then, if still open, backward from its `p0`. `used` keeps a piece out of a second chain.
 */
export function buildChains(ents: SketchEntity[]): SketchChain[] {
  const pieces = ents.filter(e => !e.cons).flatMap(e => wholeSegment(e) ?? openSegment(e) ?? []);
  const joints = new Joints(pieces);
  const used = new Set<number>();
  const chains: SketchChain[] = [];

  /** Takes the first free piece that ends at `p`, turned so that its `side` lies there. */
  const take = (p: Vec2, side: 'p0' | 'p1'): CurveSegment | null => {
    const ends = joints.at(p).filter(({ piece }) => !used.has(piece) && !isWhole(pieces[piece]));
    if (!ends.length) return null;
    const { piece } = ends[0];
    used.add(piece);
    // A piece can have both ends at `p`; it then keeps its drawn direction, since one of them is
    // the wanted side.
    const asDrawn = ends.some(end => end.piece === piece && end.at === side);
    return asDrawn ? pieces[piece] : reverseSegment(pieces[piece]);
  };

  pieces.forEach((first, i) => {
    if (used.has(i)) return;
    used.add(i);
    const after = [first];
    const isClosed = () => {
      const last = after[after.length - 1];
      // A single piece closes here only as an arc; a line so short that its ends are near each
      // other stays open.
      return near(last.p1, first.p0) && (after.length > 1 || first.t === 'arc');
    };
    let closed = isWhole(first);
    while (!closed) {
      // Tested before the next take, so a finished loop picks up no branch at its start. The four
      // sides of a square close on the fourth pass.
      closed = isClosed();
      const next = closed ? null : take(after[after.length - 1].p1, 'p0');
      if (!next) break;
      after.push(next);
    }
    const before: CurveSegment[] = [];
    while (!closed) {
      const next = take((before[before.length - 1] ?? first).p0, 'p1');
      if (!next) break;
      before.push(next);
    }
    // `before` was collected walking away from `first`, so it is reversed to lead up to it.
    chains.push(makeChain([...before.reverse(), ...after], closed));
  });
  return chains;
}

const isWhole = (seg: CurveSegment): boolean => seg.t === 'poly' && !!seg.whole;

/** A curve that is closed by itself. */
function wholeSegment(e: SketchEntity): CurveSegment | null {
  const closedSpline = (e.t === 'spline' || e.t === 'spline2') && e.closed && e.pts.length > 1;
  if (!closedSpline && !['circle', 'ellipse', 'rect', 'polygon'].includes(e.t)) return null;
  const pts = polyOf(e, 2);
  return { t: 'poly', p0: pts[0], p1: pts[pts.length - 1], pts, id: e.id, whole: e };
}

function makeChain(segs: CurveSegment[], closed: boolean): SketchChain {
  // Neighbours share a joint, so each later segment drops its first point: two lines give three
  // points.
  const pts = segs.flatMap((seg, i) => segmentPoints(seg).slice(i ? 1 : 0));
  return { segs, closed, pts, length: polyLength(pts), ids: segs.map(seg => seg.id) };
}
