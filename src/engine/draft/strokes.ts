// Any entity as lists of points, and what follows from them: boxes, extents, nearest points.
import { type Box2, boxOf } from '../../base/box2';
import { inPoly } from '../../base/polygon';
import type { Vec2 } from '../../base/vec';
import { crs, dist, onSegment, sub } from '../../base/vec2';
import {
  arcAt,
  arcPoly,
  asArc,
  ellipsePoly,
  least,
  loopPoly,
  nearestOnPiece,
  plinePoly,
  plineSegs,
  quadrantsOf,
  rectangle,
  splinePoly,
  xy,
} from './curves';
import { pictureOf } from './dimensions';
import { blockOf, layerOf } from './document';
import { isSolid } from './hatch';
import { applyM, insertMatrix } from './matrix';
import { textBox } from './text';
import type { Arc, Draft, DraftPrimitive, Line, Shape } from './types';

/**
 * Repeats the first point at the end. `slice` leaves an empty list empty, where `pts[0]` would add
 * an undefined point.
 */
const ring = (pts: Vec2[]) => [...pts, ...pts.slice(0, 1)];
/** Of blocks in blocks. */
const DEEPEST = 6;

/**
 * Consecutive points of a stroke are joined by straight segments; `tol` steers how finely arcs are
 * divided. The depth counts inserts inside inserts.
 */
export function strokes(e: Shape | DraftPrimitive, D: Draft, tol = 0.02, depth = 0): Vec2[][] {
  switch (e.t) {
    case 'line':
      return [[e.a, e.b]];
    case 'circle':
    case 'arc':
      return [arcPoly(asArc(e), tol)];
    case 'pline':
      return [plinePoly(e, tol)];
    case 'ellipse':
      return [ellipsePoly(e)];
    case 'spline':
      return [splinePoly(e)];
    case 'point':
      // Two equal points make a segment of no length, so a point entity still yields a box and a
      // nearest point.
      return [[e.p, e.p]];
    case 'poly':
      return [e.fill ? ring(e.pts) : e.pts];
    case 'text':
    case 'mtext':
      return [ring(textBox(e))];
    case 'hatch':
      return e.loops.map(loop => ring(loopPoly(loop, tol)));
    case 'dim':
    case 'leader':
      return pictureOf(e, D).flatMap(prim => strokes(prim, D));
    case 'insert': {
      // A block that contains itself stops here: past the limit it counts as missing, and the
      // insert shrinks to its own point.
      const block = depth > DEEPEST ? undefined : blockOf(D, e.name);
      const inner = block?.ents.flatMap(child => strokes(child, D, tol, depth + 1));
      if (!inner?.length) return [[e.p, e.p]];
      const M = insertMatrix(e, block!);
      // The children are worked out in block coordinates and mapped here, so nested inserts are
      // put together from the inside out.
      return inner.map(stroke => stroke.map(p => applyM(M, p)));
    }
  }
}

/** The lines and true arcs of the kinds that are made of nothing else. */
function exactPieces(e: Shape): (Line | Arc)[] | null {
  if (e.t === 'circle' || e.t === 'arc') return [asArc(e)];
  return e.t === 'pline' ? plineSegs(e) : null;
}

/**
 * The ends alone would cut off the top of an arc: from 45° to 135° with radius 1 they reach y
 * 0.707, but the arc reaches 1. The quadrant points supply that.
 */
const outermost = (e: Line | Arc) =>
  e.t === 'line' ? [e.a, e.b] : [arcAt(e, 0), arcAt(e, 1), ...quadrantsOf(e)];

/** Infinite for an entity without points. */
export function bbox(e: Shape, D: Draft): Box2 {
  if (e.t === 'line') return boxOf([e.a, e.b]);
  if (e.t === 'circle') return boxOf([e.c], e.r);
  // Curves without exact pieces are boxed through their strokes, at a coarse tolerance of 0.5 in
  // drawing units.
  return boxOf(exactPieces(e)?.flatMap(outermost) ?? strokes(e, D, 0.5).flat());
}

/** Of what is shown, construction lines aside. */
export function extents(D: Draft, ents: Shape[] = D.ents, boxFor = (e: Shape) => bbox(e, D)): Box2 {
  const corners: Vec2[] = [];
  for (const e of ents) {
    // An infinite line would stretch the box at will, and entities on a layer that is off are not
    // shown.
    if ((e.t === 'line' && e.inf) || !layerOf(D, e).on) continue;
    const box = boxFor(e);
    // One box that is not finite, as from an entity without points, would spoil the total, so it
    // is skipped.
    if (box.every(Number.isFinite)) corners.push([box[0], box[1]], [box[2], box[3]]);
  }
  // With nothing to measure, a square of 100 units stands in, so callers get a finite box.
  return corners.length ? boxOf(corners) : [0, 0, 100, 100];
}

export const sizeOf = ([x0, y0, x1, y1]: Box2): Vec2 => [x1 - x0, y1 - y0];
export const inBox = (box: Box2, [x, y]: readonly number[]): boolean =>
  x >= box[0] && x <= box[2] && y >= box[1] && y <= box[3];
/**
 * A box lists its lower corner first, so `inBox` reads that from `inner` directly and the upper
 * corner from the slice. Shared edges count as held.
 */
export const boxHolds = (outer: Box2, inner: Box2): boolean =>
  inBox(outer, inner) && inBox(outer, inner.slice(2));

export function nearestOn(e: Shape, p: Vec2, D: Draft, tol = 0.01): Vec2 | null {
  // Lines and arcs give exact points; the rest is measured against the segments of its strokes.
  // Strokes without a segment give no candidate, and the result is null.
  const candidates =
    exactPieces(e)?.map(piece => nearestOnPiece(piece, p)) ??
    strokes(e, D, tol).flatMap(pts => pts.slice(1).map((q, i) => onSegment(p, pts[i], q)));
  return least(candidates, q => dist(p, q)) ?? null;
}

/** 0 inside a text or a solid fill. */
export function distTo(e: Shape, p: Vec2, D: Draft): number {
  const filled = e.t === 'text' || e.t === 'mtext' || (e.t === 'hatch' && isSolid(e));
  // An odd number of enclosing loops means inside. In the hole of a hatch there are two, so the
  // distance to the outline is measured instead.
  if (filled && strokes(e, D, 0.1).filter(loop => inPoly(p, loop)).length % 2) return 0;
  const nearest = nearestOn(e, p, D, 0.05);
  return nearest ? dist(p, nearest) : Infinity;
}

/**
 * True when p and q lie strictly on opposite sides of the line through a and b. A point on the
 * line makes the product 0, which does not count.
 */
const parts = (a: Vec2, b: Vec2, p: Vec2, q: Vec2) =>
  crs(sub(b, a), sub(p, a)) * crs(sub(b, a), sub(q, a)) < 0;

/** Whether the strokes enter the box. */
export function touches(e: Shape, box: Box2, D: Draft): boolean {
  const corners = rectangle(xy(box), xy(box.slice(2))).pts.map(xy);
  // Both tests are needed: each segment must separate the ends of the other, or they cross only
  // when extended.
  const crosses = (p: Vec2, q: Vec2) =>
    corners.some((a, i) => parts(a, corners[(i + 1) % 4], p, q) && parts(p, q, a, corners[(i + 1) % 4]));
  // The crossing test catches a stroke that passes right through with no vertex inside. A stroke
  // that surrounds the box without meeting it does not count.
  return strokes(e, D, 0.05).some(pts =>
    pts.some((p, i) => inBox(box, p) || (i > 0 && crosses(pts[i - 1], p))),
  );
}
