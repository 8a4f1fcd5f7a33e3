// Closed boundaries: whole closed curves, and open curves joined end to end.
import { polyArea } from '../../base/polygon';
import type { Vec2 } from '../../base/vec';
import { bsplinePoly, polyCorners, polyOf, rectCorners, spansOf } from './curves';
import { Joints, near } from './joints';
import { openSegment, reverseSegment, segmentPoints } from './segments';
import { textPolys } from './text';
import type { CurveSegment, SketchEntity, SketchLoop } from './types';

type Unsampled<T> = T extends unknown ? Omit<T, 'pts' | 'area'> : never;
type Outline = Unsampled<SketchLoop>;

export function buildLoops(ents: SketchEntity[]): SketchLoop[] {
  const outlines: Outline[] = [];
  const open: CurveSegment[] = [];
  for (const e of ents) {
    if (e.cons) continue;
    outlines.push(...closedOutlines(e));
    const seg = openSegment(e);
    if (seg) open.push(seg);
  }
  for (const segs of joinLoops(open)) outlines.push({ kind: 'path', segs });
  return outlines
    .map(outline => {
      const pts = loopSample(outline);
      return { ...outline, pts, area: Math.abs(polyArea(pts)) } as SketchLoop;
    })
    .filter(loop => loop.area > 1e-8);
}

/** The points of a loop, the first not repeated at the end. */
function loopSample(loop: Outline): Vec2[] {
  switch (loop.kind) {
    case 'circle':
      return polyOf({ id: '', t: 'circle', c: loop.c, r: loop.r }).slice(0, -1);
    case 'ellipse':
      return polyOf(loop.e).slice(0, -1);
    case 'path':
      return loop.segs.flatMap(seg => segmentPoints(seg).slice(0, -1));
  }
}

function closedOutlines(e: SketchEntity): Outline[] {
  switch (e.t) {
    case 'circle':
      return [{ kind: 'circle', c: [...e.c], r: e.r }];
    case 'ellipse':
      return [{ kind: 'ellipse', e }];
    case 'rect':
      return [polygonPath(rectCorners(e))];
    case 'polygon':
      return [polygonPath(polyCorners(e))];
    case 'text':
      return textPolys(e)
        .filter(poly => poly.length > 2)
        .map(polygonPath);
    case 'spline':
    case 'spline2': {
      if (!e.closed || e.pts.length < 2) return [];
      const spans = spansOf(e);
      if (!spans) return [polygonPath(bsplinePoly(e.pts, true).slice(0, -1))];
      return [{ kind: 'path', segs: spans.map(([p0, c1, c2, p1]) => ({ t: 'bez', p0, p1, c1, c2 })) }];
    }
    default:
      return [];
  }
}

const polygonPath = (pts: Vec2[]): Outline => ({
  kind: 'path',
  segs: pts.map((p0, i) => ({ t: 'line', p0, p1: pts[(i + 1) % pts.length] })),
});

function joinLoops(pieces: CurveSegment[]): CurveSegment[][] {
  const joints = new Joints(pieces);
  const used = new Set<number>();
  const hopeless = new Set<number>();
  const loops: CurveSegment[][] = [];
  for (let first = 0; first < pieces.length; first++) {
    if (used.has(first) || hopeless.has(first)) continue;
    const { segs, steps, isClosed } = runFrom(first, pieces, joints, used);
    if (isClosed) {
      loops.push(segs);
      for (const { piece } of steps) used.add(piece);
      continue;
    }
    // Where there was never a choice, a later start on the same run ends at the same loose end.
    for (const step of steps.reverse()) {
      if (!step.forced) break;
      if (step.own) hopeless.add(step.piece);
    }
  }
  return loops;
}

interface Step {
  piece: number;
  /** It is run through the way it was drawn. */
  own: boolean;
  /** Nothing else could have followed on it. */
  forced: boolean;
}

/** Goes on from piece to piece until it is back, or at a loose end. */
function runFrom(first: number, pieces: CurveSegment[], joints: Joints, used: Set<number>) {
  const segs = [pieces[first]];
  const steps: Step[] = [{ piece: first, own: true, forced: false }];
  const taken = new Set([first]);
  for (;;) {
    const end = segs.at(-1)!.p1;
    if (near(end, segs[0].p0) && (segs.length > 1 || segs[0].t === 'arc'))
      return { segs, steps, isClosed: true };
    const ends = joints.at(end);
    steps.at(-1)!.forced = ends.length < 3;
    const next = ends.find(({ piece }) => !used.has(piece) && !taken.has(piece));
    if (!next) return { segs, steps, isClosed: false };
    const own = next.at === 'p0';
    segs.push(own ? pieces[next.piece] : reverseSegment(pieces[next.piece]));
    taken.add(next.piece);
    steps.push({ piece: next.piece, own, forced: false });
  }
}
