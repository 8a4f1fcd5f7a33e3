// The points of an entity that the cursor snaps to, and those by which it is dragged and stretched.
import type { Box2 } from '../../base/box2';
import { clamp } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { add, dist, len, mid, normAng, sub } from '../../base/vec2';
import {
  ang,
  arcAt,
  asArc,
  ellipsePt,
  ellipseSpan,
  isFullEllipse,
  minorAxis,
  plineSegs,
  QUADRANTS,
  quadrantsOf,
  splinePoly,
  xy,
} from './curves';
import { blockOf, dimensionOf, present } from './document';
import { applyM, insertMatrix, moveM } from './matrix';
import { bbox, boxHolds, inBox } from './strokes';
import { mapDimPoints, transform } from './transform';
import type { Draft, Ellipse, Insert, Shape } from './types';

export type SnapKind = 'end' | 'mid' | 'cen' | 'quad' | 'int' | 'perp' | 'node' | 'ins' | 'nea';
export interface Snap {
  p: Vec2;
  k: SnapKind;
}
/** `k` says what dragging it changes. */
export interface Grip {
  p: Vec2;
  k: string;
}

/**
 * Leaves out undefined points, so callers can pass optional fields as they are.
 */
const marked = <K extends string>(k: K, pts: (Vec2 | undefined)[]) => pts.flatMap(p => (p ? [{ p, k }] : []));

/**
 * A quadrant counts only if the arc passes it: from 1 over a span of 1, π/2 lies 0.57 on and
 * stays, while π lies 2.14 on and goes. The small allowance keeps a quadrant that falls on the
 * end.
 */
function ellipseSnaps(e: Ellipse): Snap[] {
  const [start, span] = ellipseSpan(e);
  const at = (t: number) => ellipsePt(e, t);
  return [
    { p: e.c, k: 'cen' },
    ...marked('end', isFullEllipse(e) ? [] : [at(start), at(start + span)]),
    ...marked('quad', QUADRANTS.filter(t => normAng(t - start) <= span + 1e-9).map(at)),
  ];
}

function blockSnaps(e: Insert, D: Draft, depth: number): Snap[] {
  const block = blockOf(D, e.name);
  // Bounds the work for each cursor move and ends blocks that contain themselves: three levels are
  // opened, and none with 400 entities or more.
  if (!block || depth >= 3 || block.ents.length >= 400) return [];
  const M = insertMatrix(e, block);
  const inner = block.ents.flatMap(child => snapPoints(child, D, depth + 1));
  // Insertion points inside the block are dropped; only that of the outermost insert is offered.
  return inner.filter(({ k }) => k !== 'ins').map(({ p, k }) => ({ p: applyM(M, p), k }));
}

export function snapPoints(e: Shape, D: Draft, depth = 0): Snap[] {
  switch (e.t) {
    case 'line':
      return [...marked('end', [e.a, e.b]), { p: mid(e.a, e.b), k: 'mid' }];
    case 'circle':
      return [{ p: e.c, k: 'cen' }, ...marked('quad', quadrantsOf(asArc(e)))];
    case 'arc': {
      const ends = marked('end', [arcAt(e, 0), arcAt(e, 1)]);
      return [
        { p: e.c, k: 'cen' },
        ...ends,
        { p: arcAt(e, 0.5), k: 'mid' },
        ...marked('quad', quadrantsOf(e)),
      ];
    }
    case 'pline': {
      // The segments give only middles and centres. Ends come from the vertices, so that a joint
      // of two segments is not offered twice.
      const inner = plineSegs(e).flatMap(seg => snapPoints(seg, D));
      return [...marked('end', e.pts.map(xy)), ...inner.filter(({ k }) => k === 'mid' || k === 'cen')];
    }
    case 'ellipse':
      return ellipseSnaps(e);
    case 'spline': {
      // Taken from the curve, which need not begin or end at a control point.
      const pts = splinePoly(e, 8);
      return marked('end', [pts[0], pts.at(-1)]);
    }
    case 'point':
      return [{ p: e.p, k: 'node' }];
    case 'text':
    case 'mtext':
      return [{ p: e.p, k: 'ins' }];
    case 'insert':
      return [...marked('ins', e.isDim ? [] : [e.p]), ...blockSnaps(e, D, depth)];
    case 'dim':
      return marked('node', [e.p1, e.p2, e.c]);
    case 'leader':
      return marked('end', e.pts);
    case 'hatch':
      return [];
  }
}

export function grips(e: Shape): Grip[] {
  // The key becomes `k`, and `moveGrip` writes the point to the field of that name for lines and
  // dimensions, so the keys must match the fields.
  const named = (points: Record<string, Vec2 | undefined>) =>
    Object.entries(points).flatMap(([k, p]) => marked(k, [p]));
  // `v2` or `c2` is the third point; `moveGrip` reads the index back from behind the letter.
  const numbered = (letter: string, pts: number[][]) => pts.map((p, i) => ({ p: xy(p), k: letter + i }));
  switch (e.t) {
    case 'line':
      return named({ a: e.a, b: e.b, move: mid(e.a, e.b) });
    case 'circle':
      return [{ p: e.c, k: 'move' }, ...marked('r', quadrantsOf(asArc(e)))];
    case 'arc':
      return named({ move: e.c, a0: arcAt(e, 0), a1: arcAt(e, 1), r: arcAt(e, 0.5) });
    case 'pline':
    case 'leader':
      return numbered('v', e.pts);
    case 'ellipse':
      return named({ move: e.c, mx: add(e.c, e.mx), my: add(e.c, minorAxis(e)) });
    case 'spline':
      return numbered('c', e.ctrl);
    case 'dim':
      return named({ p1: e.p1, p2: e.p2, loc: e.loc, c: e.c });
    case 'hatch':
      return [];
    case 'insert': {
      const dim = dimensionOf(e);
      return dim ? grips(dim) : named({ move: e.p });
    }
    default:
      return named({ move: e.p });
  }
}

/**
 * `from` is where the drag began; only `move` needs it, as the other grips go to `p` itself.
 */
export function moveGrip(e: Shape, k: string, p: Vec2, from: Vec2): Shape {
  if (k === 'move') return transform(e, moveM(sub(p, from)), true);
  const i = Number(k.slice(1));
  switch (e.t) {
    case 'line':
    case 'dim':
      return { ...e, [k]: p };
    case 'circle':
    case 'arc':
      // The radius stays above zero. Dragging an end of an arc changes only its angle, so the end
      // slides along the circle and need not reach the cursor.
      return { ...e, [k]: k === 'r' ? Math.max(1e-9, dist(p, e.c)) : ang(e.c, p) };
    case 'pline':
      // The bulge is kept, so an arc beside the vertex keeps its angle and changes its radius.
      return { ...e, pts: e.pts.with(i, [p[0], p[1], e.pts[i][2]]) };
    case 'leader':
      return { ...e, pts: e.pts.with(i, p) };
    case 'ellipse':
      // Dragging the major axis keeps the minor one: with lengths 4 and 2, a drag to 5 gives ratio
      // 2 / 5 = 0.4. A drag to 1 would give 2, is held at 1, and so shrinks the minor axis too.
      return k === 'mx'
        ? { ...e, mx: sub(p, e.c), ratio: Math.min(1, (len(e.mx) * e.ratio) / dist(p, e.c) || 1) }
        : { ...e, ratio: clamp(dist(p, e.c) / len(e.mx) || 1, 1e-6, 1) };
    case 'spline':
      // The fit points go, since the curve no longer passes through them.
      return present({ ...e, ctrl: e.ctrl.with(i, p), fit: undefined });
    case 'insert':
      // An insert that stands for a dimension is answered as that dimension, with the dragged
      // point changed.
      return { ...(dimensionOf(e) ?? e), [k]: p } as Shape;
    default:
      return e;
  }
}

/** The points inside the box moved by `by`; null when the entity stays as it is. */
export function stretch(e: Shape, box: Box2, by: Vec2, D: Draft): Shape | null {
  const inside = (p: readonly number[]) => inBox(box, p);
  const pull = (p: Vec2) => (inside(p) ? add(p, by) : p);
  const wholeIf = (...pts: Vec2[]) => (pts.every(inside) ? transform(e, moveM(by), true) : null);
  // With no points to test, `every` is true, so an entity wholly in the box moves as a whole,
  // whatever its type.
  if (boxHolds(box, bbox(e, D))) return wholeIf();
  switch (e.t) {
    case 'line':
      return [e.a, e.b].some(inside) ? { ...e, a: pull(e.a), b: pull(e.b) } : null;
    case 'pline':
      return e.pts.some(inside) ? { ...e, pts: e.pts.map(vertex => [...pull(xy(vertex)), vertex[2]]) } : null;
    case 'leader':
      return e.pts.some(inside) ? { ...e, pts: e.pts.map(pull) } : null;
    case 'dim':
      // Any grip in the box is enough, but only the points inside it move.
      return grips(e).some(({ p }) => inside(p)) ? mapDimPoints(e, pull) : null;
    case 'insert': {
      const dim = dimensionOf(e);
      if (dim) return stretch(dim, box, by, D);
      // A dimension that exists only as a picture has no points to pull, so it stays unless the
      // box holds all of it.
      return e.isDim ? null : wholeIf(e.p);
    }
    case 'spline':
      return e.ctrl.some(inside) ? present({ ...e, ctrl: e.ctrl.map(pull), fit: undefined }) : null;
    case 'arc':
      // An arc is not bent: it moves if both ends are inside, else it stays.
      return wholeIf(arcAt(e, 0), arcAt(e, 1));
    case 'hatch':
      return null;
    default:
      // Circles and ellipses go by their centre, the rest by their insertion point.
      return wholeIf('c' in e ? e.c : e.p);
  }
}
