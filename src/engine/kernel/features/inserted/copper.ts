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
import { drilledOnce } from './drills';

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
  const drills = drilledOnce(board.holes ?? []).map(({ x, y, d }) => disc([x, y], d / 2));
  const areas = areasOf(pieces, drills);
  const drawings = (areas ?? pieces.flatMap(piece => areasOf([piece], drills) ?? [])).map(regionDrawing);
  if (!drawings.length) return null;
  const flat = scaled(compound(drawings), 1 / LARGER, [0, 0, 0]);
  const copper = translated(extrude(flat, [0, 0, COPPER]), [0, 0, z]);
  return areas ? markApart(copper) : copper;
}

/** The areas that pieces cover together and no drill takes away, if the drawing has them all. */
function areasOf(pieces: readonly Piece[], drills: readonly Piece[]): ProfileRegion[] | null {
  const drawing = arrange([...pieces, ...drills].flatMap(piece => piece.curves));
  const isCovered = (at: Vec2) => {
    const p = mul(at, 1 / LARGER);
    return pieces.some(piece => piece.has(p)) && !drills.some(drill => drill.has(p));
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

const piecesOf = ({ copper, pads }: Board3d, side: Side): Piece[] => [
  ...eachOnce(copper?.[side] ?? []).map(({ a, b, w }) => strip(a, b, w, true)),
  ...(pads?.[side] ?? []).map(landOf),
];

/** A way may have been laid there and back. */
const eachOnce = (traces: readonly Trace[]): Trace[] => {
  const ends = ({ a, b }: Trace) => [a, b].map(p => p.map(v => v.toFixed(5)).join()).sort();
  return [...new Map(traces.map(trace => [[...ends(trace), trace.w].join(), trace])).values()];
};

const disc = (c: Vec2, r: number): Piece => ({
  curves: [{ id: '', t: 'circle', c: larger(c), r: LARGER * r }],
  has: p => dist(p, c) < r,
});

/** A strip as wide as `w` from one point to another. */
function strip(a: Vec2, b: Vec2, w: number, isRound = false): Piece {
  if (isRound && dist(a, b) <= 1e-6) return disc(a, w / 2);
  const along = unit(sub(b, a));
  const [aside, r] = [mul(perp(along), w / 2), w / 2];
  const line = (p: Vec2, q: Vec2): SketchEntity => ({ id: '', t: 'line', a: larger(p), b: larger(q) });
  const side = Math.atan2(aside[1], aside[0]);
  const end = (c: Vec2, from: Vec2, a0: number): SketchEntity =>
    isRound
      ? { id: '', t: 'arc', c: larger(c), r: LARGER * r, a0, a1: a0 + Math.PI }
      : line(add(c, from), sub(c, from));
  return {
    curves: [
      line(sub(a, aside), sub(b, aside)),
      end(b, mul(aside, -1), side - Math.PI),
      line(add(b, aside), add(a, aside)),
      end(a, aside, side),
    ],
    has: p => {
      const at = dot(sub(p, a), along);
      if (at > 0 && at < dist(a, b)) return Math.abs(dot(sub(p, a), perp(along))) < r;
      return isRound && dist(p, at > 0 ? b : a) < r;
    },
  };
}

function landOf({ x, y, w, h, rot = 0, shape }: Pad): Piece {
  if (shape === 'round') return disc([x, y], Math.max(w, h) / 2);
  const angle = toRadians(rot);
  const half: Vec2 = [(Math.cos(angle) * w) / 2, (Math.sin(angle) * w) / 2];
  return strip(sub([x, y], half), add([x, y], half), h);
}
