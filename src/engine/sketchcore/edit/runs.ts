// Lines and arcs that hang together, and the order in which they follow each other.
import type { Vec2 } from '../../../base/vec';
import { polyOf } from '../curves';
import { Joints } from '../joints';
import { nid } from '../points';
import { openSegment, segmentPoints } from '../segments';
import type { ArcEntity, CurveSegment, LineEntity, SketchEntity, SplineEntity } from '../types';
import { near } from './crossings';

/** A curve of a run; `dir` is −1 when the run passes it against its own direction. */
export interface ChainPiece {
  e: LineEntity | ArcEntity;
  p0: Vec2;
  p1: Vec2;
  dir: 1 | -1;
  /** The curve that it was moved aside from. */
  from?: string;
}
export interface OrderedChain {
  segs: ChainPiece[];
  closed: boolean;
}

const isPiece = (e: SketchEntity): e is LineEntity | ArcEntity => e.t === 'line' || e.t === 'arc';

/** A spline from another program, which most often is one piece of an outline. */
const isForeign = (e: SketchEntity): e is SplineEntity => e.t === 'spline2' && !!e.knots;
const isOpenPiece = (e: SketchEntity) => isPiece(e) || (isForeign(e) && !e.closed);

/** Lines and arcs as they are, and short lines in place of splines. */
export const asPieces = (chain: SketchEntity[]): (LineEntity | ArcEntity)[] =>
  chain.flatMap(e => {
    if (isPiece(e)) return [e];
    const pts = isForeign(e) ? polyOf(e) : [];
    return pts.slice(1).map((b, i): LineEntity => ({ id: nid(), t: 'line', a: pts[i], b }));
  });

/** All lines, arcs and pieces of outlines that hang together with `seed`, branches included. */
export function chainFrom(ents: SketchEntity[], seed: SketchEntity): SketchEntity[] {
  if (!isOpenPiece(seed)) return [seed];
  const others = ents.filter(e => e !== seed && isOpenPiece(e) && !e.cons);
  const pieces = others.map(e => openSegment(e) as CurveSegment);
  const joints = new Joints(pieces);
  const touched = new Set<number>();
  const touch = ({ p0, p1 }: CurveSegment) => {
    for (const p of [p0, p1])
      for (const { piece, at } of joints.at(p)) if (near(pieces[piece][at], p)) touched.add(piece);
  };
  touch(openSegment(seed) as CurveSegment);
  const chain = [seed as SketchEntity];
  const taken = new Set<number>();
  for (let before = -1; before < taken.size; ) {
    before = taken.size;
    others.forEach((e, i) => {
      if (!touched.has(i) || taken.has(i)) return;
      taken.add(i);
      chain.push(e);
      touch(pieces[i]);
    });
  }
  return chain;
}

/** Puts curves end to end, beginning with the first. What fits nowhere is left out. */
export function orderChain(list: (LineEntity | ArcEntity)[]): OrderedChain {
  const left = list.map((e): ChainPiece => {
    const { p0, p1 } = openSegment(e) as CurveSegment;
    return { e, p0, p1, dir: 1 };
  });
  const segs = left.splice(0, 1);
  const turned = ({ e, p0, p1 }: ChainPiece): ChainPiece => ({ e, p0: p1, p1: p0, dir: -1 });
  /** Takes the first piece with an end at `p`, turned so that its `side` lies there. */
  const take = (p: Vec2, side: 'p0' | 'p1'): ChainPiece | null => {
    const i = left.findIndex(piece => near(piece.p0, p) || near(piece.p1, p));
    if (i < 0) return null;
    const [piece] = left.splice(i, 1);
    return near(piece[side], p) ? piece : turned(piece);
  };
  while (left.length) {
    const after = take(segs[segs.length - 1].p1, 'p0');
    const before = after ? null : take(segs[0].p0, 'p1');
    if (after) segs.push(after);
    else if (before) segs.unshift(before);
    else break;
  }
  return { segs, closed: segs.length > 1 && near(segs[0].p0, segs[segs.length - 1].p1) };
}

export const linePiece = (a: Vec2, b: Vec2): ChainPiece => ({
  e: { id: '', t: 'line', a, b },
  p0: a,
  p1: b,
  dir: 1,
});

/** The direction in which a point lies from the centre of an arc. */
export const angleOf = ({ c }: { c: Vec2 }, p: Vec2): number => Math.atan2(p[1] - c[1], p[0] - c[0]);

/** A new curve from the start of a piece to its end. */
export function entityOf({ e, p0, p1, dir }: ChainPiece): LineEntity | ArcEntity {
  if (e.t === 'line') return { id: nid(), t: 'line', a: [...p0], b: [...p1] };
  const [a0, a1] = (dir > 0 ? [p0, p1] : [p1, p0]).map(p => angleOf(e, p));
  return { id: nid(), t: 'arc', c: [...e.c], r: e.r, a0, a1 };
}

/** Points along a piece in the direction of the run. */
export function piecePts(piece: ChainPiece): Vec2[] {
  const pts = segmentPoints(openSegment(entityOf(piece)) as CurveSegment);
  return piece.dir > 0 ? pts : pts.reverse();
}
