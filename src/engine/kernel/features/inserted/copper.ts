// The copper of a board, drawn flat before it gets a thickness: traces and pads lie in each other, and solids that
// do so spoil whatever is built, weighed or compared with them.
import { toRadians } from '../../../../base/numbers';
import { polyLength } from '../../../../base/polygon';
import type { Vec2 } from '../../../../base/vec';
import { add, dist, dot, mid, mul, perp, sub, unit } from '../../../../base/vec2';
import { arrange, type HalfEdge, mergeFaces, type ProfileRegion } from '../../../arrange';
import type { SketchEntity } from '../../../sketchcore/types';
import { compound, extrude, markApart, scaled, translated } from '../../occt';
import { regionDrawing } from '../../profiles';
import type { KernelShape } from '../../types';
import type { Board3d, Pad, Side, Trace } from './board';
import { LEAST_DRILL } from './drills';

export const COPPER = 0.035;

/** A flat piece of copper: its outline, and what lies in it. */
interface Piece {
  curves: SketchEntity[];
  has(p: Vec2): boolean;
}

/** Curves are drawn so many times as large: a drawing takes what lies nearer than 0.1 µm for one point. */
const LARGER = 100;
const larger = (p: Vec2): Vec2 => mul(p, LARGER);

/** All the copper of one side as one shape that stands on `z`, if there is any. It leaves the holes of the board open. */
export function copperOf(board: Board3d, side: Side, z: number): KernelShape | null {
  const pieces = piecesOf(board, side);
  if (!pieces.length) return null;
  const areas = areasOf(pieces);
  const drawings = (areas ?? pieces.flatMap(piece => areasOf([piece]) ?? [])).map(regionDrawing);
  const flat = scaled(compound(drawings), 1 / LARGER, [0, 0, 0]);
  const copper = translated(extrude(flat, [0, 0, COPPER]), [0, 0, z]);
  return areas ? markApart(copper) : copper;
}

/** The areas that pieces cover together, if the drawing has them all. */
function areasOf(pieces: readonly Piece[]): ProfileRegion[] | null {
  const drawing = arrange(pieces.flatMap(piece => piece.curves));
  const isCovered = (at: Vec2) => {
    const p = mul(at, 1 / LARGER);
    return pieces.some(piece => piece.has(p));
  };
  // Areas without a size to speak of are left out on purpose.
  const isMissing = ({ pts }: HalfEdge, h: number) =>
    drawing.hFace[h] < 0 && polyLength(pts) > 0.01 && isCovered(leftOf(pts));
  if (drawing.H.some(isMissing)) return null;
  return mergeFaces(
    drawing,
    drawing.regions.flatMap(({ pt }, i) => (pt && isCovered(pt) ? [i] : [])),
  );
}

/** A point just beside a curve, which has more than two points where it is an arc. */
function leftOf(pts: readonly Vec2[]): Vec2 {
  const [a, b] = [pts[0], pts[Math.min(2, pts.length - 1)]];
  return add(pts.length > 2 ? pts[1] : mid(a, b), mul(perp(unit(sub(b, a))), 5e-4));
}

function piecesOf(board: Board3d, side: Side): Piece[] {
  const traces = eachOnce(board.copper?.[side] ?? []).flatMap(trace => traceOf(trace, board));
  return [...traces, ...padsOf(board, side)];
}

/** A way may have been laid there and back. */
const eachOnce = (traces: readonly Trace[]): Trace[] => {
  const ends = ({ a, b }: Trace) => [a, b].map(p => p.map(v => v.toFixed(5)).join()).sort();
  return [...new Map(traces.map(trace => [[...ends(trace), trace.w].join(), trace])).values()];
};

const disc = (c: Vec2, r: number): Piece => ({
  curves: [{ id: '', t: 'circle', c: larger(c), r: LARGER * r }],
  has: p => dist(p, c) < r,
});

/** A strip as wide as `w` from one point to another, with a round end where it is not cut off. */
function strip(a: Vec2, b: Vec2, w: number, isRound = [false, false]): Piece {
  const along = unit(sub(b, a));
  const [aside, r] = [mul(perp(along), w / 2), w / 2];
  const line = (p: Vec2, q: Vec2): SketchEntity => ({ id: '', t: 'line', a: larger(p), b: larger(q) });
  const side = Math.atan2(aside[1], aside[0]);
  const end = (c: Vec2, from: Vec2, a0: number, round: boolean): SketchEntity =>
    round
      ? { id: '', t: 'arc', c: larger(c), r: LARGER * r, a0, a1: a0 + Math.PI }
      : line(add(c, from), sub(c, from));
  return {
    curves: [
      line(sub(a, aside), sub(b, aside)),
      end(b, mul(aside, -1), side - Math.PI, isRound[1]),
      line(add(b, aside), add(a, aside)),
      end(a, aside, side, isRound[0]),
    ],
    has: p => {
      const at = dot(sub(p, a), along);
      if (at > 0 && at < dist(a, b)) return Math.abs(dot(sub(p, a), perp(along))) < r;
      return isRound[at > 0 ? 1 : 0] && dist(p, at > 0 ? b : a) < r;
    },
  };
}

const holeAt = ({ holes }: Board3d, p: Vec2) =>
  holes?.find(({ x, y, d }) => d > LEAST_DRILL && dist(p, [x, y]) < d / 2);

/** With round ends, but for those in a hole: there it begins at the rim. */
function traceOf({ a, b, w }: Trace, board: Board3d): Piece[] {
  const [first, last] = [holeAt(board, a), holeAt(board, b)];
  if (dist(a, b) <= 1e-6) return first ? [] : [disc(a, w / 2)];
  const way = unit(sub(b, a));
  const at = (along: number) => add(a, mul(way, along));
  const rim = ({ x, y }: { x: number; y: number }) => dot(sub([x, y], a), way);
  const from = first ? rim(first) + first.d / 2 : 0;
  const to = last ? rim(last) - last.d / 2 : dist(a, b);
  if (to - from > 1e-6) return [strip(at(from), at(to), w, [!first, !last])];
  return [first ? [] : disc(a, w / 2), last ? [] : disc(b, w / 2)].flat();
}

const padsOf = (board: Board3d, side: Side): Piece[] =>
  (board.pads?.[side] ?? []).flatMap(pad => {
    const drill = holeAt(board, [pad.x, pad.y])?.d ?? 0;
    if (drill >= Math.max(pad.w, pad.h)) return [];
    const [land, hole] = [landOf(pad), disc([pad.x, pad.y], drill / 2)];
    return drill ? { curves: [...land.curves, ...hole.curves], has: p => land.has(p) && !hole.has(p) } : land;
  });

function landOf({ x, y, w, h, rot = 0, shape }: Pad): Piece {
  if (shape === 'round') return disc([x, y], Math.max(w, h) / 2);
  const angle = toRadians(rot);
  const half: Vec2 = [(Math.cos(angle) * w) / 2, (Math.sin(angle) * w) / 2];
  return strip(sub([x, y], half), add([x, y], half), h);
}
