// Curves at a distance from others.
import { polyArea } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { add, dist, dot, mid, mul, normAng, perp, sub, TAU, unit } from '../../../base/vec2';
import { arcPts, arcSweep, splineTangents } from '../curves';
import { nid } from '../points';
import type { SketchEntity } from '../types';
import { near, wholeCrossings } from './crossings';
import { nearestOn } from './nearest';
import { clearOutline } from './outline';
import {
  angleOf,
  asPieces,
  type ChainPiece,
  entityOf,
  linePiece,
  type OrderedChain,
  orderChain,
  piecePts,
} from './runs';

const LEAST = 0.001;

export interface OffsetCurve {
  e: SketchEntity;
  /** The curve that it is a copy of; none for the lines that cut off a spike. */
  from?: string;
}

/** A curve, or a run of lines and arcs, at the distance `d`: outwards where there is an outside. */
export function offsetCurves(chain: SketchEntity[], d: number): OffsetCurve[] {
  const pieces = asPieces(chain);
  if (chain.length === 1 && pieces.length < 2)
    return offsetOne(chain[0], d).map(e => ({ e, from: chain[0].id }));
  return offsetRun(orderChain(pieces), d).map(piece => ({ e: entityOf(piece), from: piece.from }));
}

export const offsetEnts = (_ents: SketchEntity[], chain: SketchEntity[], d: number): SketchEntity[] =>
  offsetCurves(chain, d).map(({ e }) => e);

function offsetOne(original: SketchEntity, d: number): SketchEntity[] {
  const e: SketchEntity = { ...structuredClone(original), id: nid() };
  switch (e.t) {
    case 'circle':
    case 'arc':
      e.r = Math.max(LEAST, e.r + d);
      return [e];
    case 'ellipse':
      e.rx = Math.max(LEAST, e.rx + d);
      e.ry = Math.max(LEAST, e.ry + d);
      return [e];
    case 'line': {
      const aside = mul(unit(perp(sub(e.b, e.a))), d);
      e.a = add(e.a, aside);
      e.b = add(e.b, aside);
      return [e];
    }
    case 'spline': {
      const tangents = splineTangents(e.pts, e.closed);
      e.pts = e.pts.map((p, i) => sub(p, mul(perp(unit(tangents[i])), d)));
      return [e];
    }
    default:
      return [];
  }
}

/** Each piece moves aside; an arc grows or shrinks by the way in which it is passed. */
function offsetRun({ segs: run, closed }: OrderedChain, d: number): ChainPiece[] {
  const outline = run.flatMap(piecePts);
  const left = closed && polyArea(outline) > 0 ? -d : d;
  // What shrinks to nothing is left out, the most shrunken first, and its neighbours meet instead.
  let kept = run.filter(({ e, dir }) => e.t === 'line' || e.r - left * dir > LEAST);
  for (;;) {
    const moved = kept.map(piece => moveAside(piece, left));
    const gaps = meet(moved, closed, Math.abs(d));
    const sizes = moved.map((piece, i) => sizeAlong(piece, kept[i]));
    const least = Math.min(...sizes);
    if (least <= 0 && kept.length > 1) {
      const gone = sizes.indexOf(least);
      kept = kept.filter((_, i) => i !== gone);
      continue;
    }
    if (closed) return clearOutline([...moved, ...gaps], run, d);
    if (kept.length === run.length) return [...moved, ...gaps];
    // Where a piece between two others is gone they are both shorter, or have passed each other and nothing is left.
    const passed = kept.some(
      (piece, i) => run[run.indexOf(piece) + 1] !== kept[i + 1] && sizes[i] > 1 && sizes[i + 1] > 1,
    );
    return gaps.length || passed ? [] : moved;
  }
}

function moveAside({ e, p0, p1, dir }: ChainPiece, left: number): ChainPiece {
  if (e.t === 'line') {
    const aside = mul(unit(perp(sub(p1, p0))), left);
    return { ...linePiece(add(p0, aside), add(p1, aside)), from: e.id };
  }
  const moved = { ...e, r: e.r - left * dir };
  const { s, e: end } = arcPts(moved);
  return { e: moved, p0: dir > 0 ? s : end, p1: dir > 0 ? end : s, dir, from: e.id };
}

/** Sharper corners than about one degree would end in a spike: they are cut off this many distances out. */
const SPIKE = 100;
/** An arc of a closed run that would have to curl farther to its neighbour leaves a gap too. */
const CURL = 1.5;

/** Makes each piece end where the next begins, and returns lines for the gaps where they do not meet. */
function meet(pieces: ChainPiece[], closed: boolean, d: number): ChainPiece[] {
  const gaps: ChainPiece[] = [];
  pieces.forEach((piece, i) => {
    const next = pieces[(i + 1) % pieces.length];
    if ((i === pieces.length - 1 && !closed) || near(piece.p1, next.p0)) return;
    const middle = mid(piece.p1, next.p0);
    const away = (p: Vec2) => dist(p, middle);
    const [p] = (wholeCrossings(piece.e, next.e) ?? []).sort((q, r) => away(q) - away(r));
    const curls = closed && (piece.e.t === 'arc' || next.e.t === 'arc');
    const isOn = p && !curls && near(nearestOn(piece.e, p)!, p);
    if (p && (isOn || away(p) <= (curls ? CURL : SPIKE) * d)) piece.p1 = next.p0 = p;
    else gaps.push(linePiece(piece.p1, next.p0));
  });
  return gaps;
}

/** What is left of a piece, as a fraction of the original; negative when it would run backwards. */
function sizeAlong({ e, p0, p1, dir }: ChainPiece, original: ChainPiece): number {
  const was = sub(original.p1, original.p0);
  if (e.t === 'line') return dot(sub(p1, p0), was) / (dot(was, was) || 1);
  const turned = (p: Vec2, from: Vec2) => {
    const angle = normAng(angleOf(e, p) - angleOf(e, from));
    return angle > Math.PI ? angle - TAU : angle;
  };
  return 1 + (dir * (turned(p1, original.p1) - turned(p0, original.p0))) / arcSweep(e);
}
