// An outline that was moved aside can cross itself. This finds what it still encloses.
import { inPoly } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { crs, dist, dot, sub, unit } from '../../../base/vec2';
import { arrange, mergeFaces } from '../../arrange';
import type { SketchLoop } from '../types';
import { near, SAME } from './crossings';
import { nearestOn } from './nearest';
import { type ChainPiece, entityOf, linePiece, piecePts } from './runs';

/** The pieces around what lies at the distance `d` from the original outline, or nothing when it is too small. */
export function clearOutline(moved: ChainPiece[], original: ChainPiece[], d: number): ChainPiece[] {
  const drawn = moved.map(entityOf);
  const from = new Map(drawn.map(({ id }, i) => [id, moved[i].from]));
  const cut = arrange(drawn);
  const before = original.flatMap(piecePts);
  const around = moved.map(piecePts);
  const belongs = (p: Vec2): boolean =>
    d > 0
      ? windings(around, p) !== 0
      : inPoly(p, before) && original.every(({ e }) => dist(nearestOn(e, p)!, p) > -d);
  const inside = cut.regions.flatMap(({ pt }, i) => (pt && belongs(pt) ? [i] : []));
  const merged = mergeFaces(cut, inside).flatMap(({ outer, holes }) =>
    [outer, ...holes].map(loop => loopPieces(loop, from)),
  );
  return merged.length === 1 && merged[0].length === moved.length ? moved : merged.flat();
}

/** How often some curves run around a point, counter-clockwise. */
function windings(curves: Vec2[][], [x, y]: Vec2): number {
  let count = 0;
  for (const pts of curves)
    for (let i = 1; i < pts.length; i++) {
      const [[ax, ay], [bx, by]] = [pts[i - 1], pts[i]];
      if (ay > y === by > y) continue;
      const right = ax + ((y - ay) * (bx - ax)) / (by - ay) > x;
      if (right) count += by > ay ? 1 : -1;
    }
  return count;
}

/** The pieces of a loop, those in one joined that were cut where something fell away. */
function loopPieces(loop: SketchLoop, from: Map<string, string | undefined>): ChainPiece[] {
  if (loop.kind !== 'path') return [];
  const out: ChainPiece[] = [];
  for (const seg of loop.segs) {
    const piece = { ...segmentPiece(seg), from: from.get(seg.id ?? '') };
    const last = out[out.length - 1];
    if (last && continues(last, piece)) last.p1 = piece.p1;
    else out.push(piece);
  }
  if (out.length > 2 && continues(out[out.length - 1], out[0])) out[0].p0 = out.pop()!.p0;
  return out;
}

function segmentPiece(seg: Extract<SketchLoop, { kind: 'path' }>['segs'][number]): ChainPiece {
  if (seg.t !== 'arc') return linePiece(seg.p0, seg.p1);
  return { e: { id: '', t: 'arc', ...seg.e }, p0: seg.p0, p1: seg.p1, dir: seg.rev ? -1 : 1 };
}

function continues(p: ChainPiece, q: ChainPiece): boolean {
  if (p.e.t === 'arc' && q.e.t === 'arc')
    return near(p.e.c, q.e.c) && Math.abs(p.e.r - q.e.r) < SAME && p.dir === q.dir;
  if (p.e.t !== 'line' || q.e.t !== 'line') return false;
  const [u, v] = [unit(sub(p.p1, p.p0)), unit(sub(q.p1, q.p0))];
  return Math.abs(crs(u, v)) < 1e-9 && dot(u, v) > 0;
}
