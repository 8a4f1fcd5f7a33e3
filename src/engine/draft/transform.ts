// An entity under an affine map: moved, turned, scaled, mirrored or sheared.
import { toDegrees } from '../../base/numbers';
import type { Vec2 } from '../../base/vec';
import { crs, dot, len, mul, TAU } from '../../base/vec2';
import {
  along,
  ang,
  angleOf,
  arcAt,
  asArc,
  ellipseSpan,
  heading,
  minorAxis,
  plinePoly,
  straight,
  sweep,
} from './curves';
import { upsideDown } from './dimensions';
import { dimensionOf, nid, present } from './document';
import { turnFamilies } from './hatch';
import { applyM, detM, isRigid, isUniform, lengthFactor, type Matrix, rotationOf, turnM } from './matrix';
import { columnOf, rowOf } from './text';
import type { Arc, Circle, DimPoints, Ellipse, Hatch, Insert, MText, Shape, Text, Vertex } from './types';

/** From any two conjugate semi-axes to the principal ones, and the parameters that go with them. */
function fitEllipse(c: Vec2, u: Vec2, v: Vec2, start: number, span: number): Ellipse {
  // This angle gives the longer axis.
  const shift = Math.atan2(2 * dot(u, v), dot(u, u) - dot(v, v)) / 2;
  // The curve is u·cos t + v·sin t, and the longer axis is its point at t = `shift`. For u (1,0)
  // and v (0,2) the shift is π/2, the major axis (0,2) and the minor (-1,0).
  const major = along(mul(u, Math.cos(shift)), v, Math.sin(shift));
  const minor = along(mul(u, -Math.sin(shift)), v, Math.cos(shift));
  // Parameters now count from the new major axis. If the minor axis lies to its right, the curve
  // runs the other way and the old end becomes the start: from 0 over π/2 with no shift gives -π/2
  // to 0.
  const a0 = span >= TAU - 1e-9 ? 0 : crs(major, minor) >= 0 ? start - shift : shift - start - span;
  // Rounding could push the ratio of a near circle past 1, hence the cap; an axis of no length is
  // divided by 1 instead of 0.
  return {
    t: 'ellipse',
    c,
    mx: major,
    ratio: Math.min(1, len(minor) / (len(major) || 1)),
    a0,
    a1: a0 + span,
  };
}

const mirrors = (M: Matrix) => detM(M) < 0;
/**
 * Sends the direction itself through the map, without the shift, so it also holds for uneven
 * scaling.
 */
const turned = (M: Matrix, angle = 0) => angleOf(turnM(M, heading(angle)));

function round(e: Circle | Arc, M: Matrix): Shape {
  const [c, arc] = [applyM(M, e.c), asArc(e)];
  if (!isUniform(M)) {
    // `r` is taken out because an ellipse has none. The spread of the fit comes last and replaces
    // the kind and centre of the source.
    const { r, ...rest } = e;
    return { ...rest, ...fitEllipse(c, turnM(M, [r, 0]), turnM(M, [0, r]), arc.a0, sweep(arc)) };
  }
  const r = e.r * lengthFactor(M);
  if (e.t === 'circle') return { ...e, c, r };
  // Arcs run counterclockwise, so a mirrored one must start at the image of its old end. Mirrored
  // in the y axis, an arc from 0° to 90° becomes 90° to 180°.
  const a0 = ang(c, applyM(M, arcAt(e, mirrors(M) ? 1 : 0)));
  return { ...e, c, r, a0, a1: a0 + sweep(e) };
}

function vertices(pts: Vertex[], closed: boolean | undefined, M: Matrix): Vertex[] {
  // An even map keeps arcs circular, so their bulges survive, with the sign turned when mirrored.
  // Straight sides stay straight under any of these maps.
  if (isUniform(M) || !pts.some(([, , bulge]) => bulge))
    return pts.map(vertex => [...applyM(M, vertex), vertex[2] && (mirrors(M) ? -vertex[2] : vertex[2])]);
  // Under an uneven map arcs are no longer circular and a bulge cannot describe them, so they are
  // divided into short lines first.
  const flat = plinePoly({ pts, closed }, 0.01);
  // The flattened outline of a closed polyline ends on its first point again; that repeat is
  // dropped because `closed` already implies it.
  return (closed ? flat.slice(0, -1) : flat).map(p => straight(applyM(M, p)));
}

/** A mirrored text fills the mirrored box, but is never mirrored itself and never stands on its head. */
function text(e: Text | MText, M: Matrix): Shape {
  const k = lengthFactor(M);
  const rot = turned(M, e.rot);
  // Under an uneven map the height follows the image of the y axis: scaled by 1 and 3, a level
  // text of height 2 becomes 6 high.
  const moved = { ...e, p: applyM(M, e.p), h: e.h * (isUniform(M) ? k : Math.hypot(M[2], M[3])), rot };
  if (moved.t === 'mtext' && moved.w) moved.w *= k;
  if (!mirrors(M)) return moved;
  // If half a turn would put the text on its head, the angle is kept and the box is flipped top to
  // bottom: `va` 0 becomes 3, and `at` 1 becomes 7.
  if (upsideDown(rot + Math.PI))
    return moved.t === 'text'
      ? { ...moved, va: [3, 3, 2, 0][moved.va ?? 0] }
      : { ...moved, at: 7 - 3 * rowOf(moved) + columnOf(moved) };
  // Otherwise the text is turned by half a turn and its sides are exchanged: `ha` 0 becomes 2, and
  // `at` 1 becomes 3.
  moved.rot = rot > 0 ? rot - Math.PI : rot + Math.PI;
  return moved.t === 'text'
    ? { ...moved, ha: 2 - (moved.ha ?? 0) }
    : { ...moved, at: 3 * rowOf(moved) + 3 - columnOf(moved) };
}

function hatch(e: Hatch, M: Matrix): Hatch {
  // Hatch angles are in degrees, unlike the radians of texts and inserts, so the rotation is
  // converted once for both the angle and the line families.
  const [k, degrees] = [lengthFactor(M), toDegrees(rotationOf(M))];
  return {
    ...e,
    loops: e.loops.map(loop => vertices(loop, true, M)),
    sc: (e.sc || 1) * k,
    ang: (e.ang ?? 0) + degrees,
    ...(e.fam && { fam: turnFamilies(e.fam, degrees, k) }),
  };
}

/** The dimension with each of its points put through `map`. */
export const mapDimPoints = <T extends DimPoints>(e: T, map: (p: Vec2) => Vec2): T =>
  present({ ...e, p1: map(e.p1), loc: map(e.loc), p2: e.p2 && map(e.p2), c: e.c && map(e.c) });

/**
 * The points carry their own direction through the map; for `lin` and `ord` the stored angle must
 * be turned as well.
 */
const dimension = <T extends DimPoints>(e: T, M: Matrix): T => ({
  ...mapDimPoints(e, p => applyM(M, p)),
  ...((e.k === 'lin' || e.k === 'ord') && { ang: turned(M, e.ang) }),
});

function insert(e: Insert, M: Matrix): Shape {
  // The number in a picture would stay what it was.
  const measuring = !isRigid(M) && dimensionOf(e);
  if (measuring) return dimension(measuring, M);
  const { sx = 1, sy = sx } = e;
  const u = turnM(M, heading(e.rot ?? 0));
  // Dividing the determinant by the stretch along u leaves the stretch across it, sign included.
  // Mirrored in the y axis, the insert gets rotation π, `sx` 1 and `sy` -1.
  const placed = { p: applyM(M, e.p), rot: angleOf(u), sx: sx * len(u), sy: (sy * detM(M)) / (len(u) || 1) };
  return { ...e, ...placed, ...(e.dim && { dim: dimension(e.dim, M) }) };
}

function mapped(e: Shape, M: Matrix): Shape {
  const at = (p: Vec2) => applyM(M, p);
  switch (e.t) {
    case 'line':
      return { ...e, a: at(e.a), b: at(e.b) };
    case 'point':
      return { ...e, p: at(e.p) };
    case 'leader':
      return { ...e, pts: e.pts.map(at) };
    case 'circle':
    case 'arc':
      return round(e, M);
    case 'pline':
      return { ...e, pts: vertices(e.pts, e.closed, M) };
    case 'ellipse':
      // The images of the two axes need not be perpendicular, but they remain conjugate, which is
      // what `fitEllipse` takes.
      return { ...e, ...fitEllipse(at(e.c), turnM(M, e.mx), turnM(M, minorAxis(e)), ...ellipseSpan(e)) };
    case 'spline':
      // An affine map of the control points maps the whole curve, so knots and weights stay
      // unchanged.
      return { ...e, ctrl: e.ctrl.map(at), ...(e.fit && { fit: e.fit.map(at) }) };
    case 'text':
    case 'mtext':
      return text(e, M);
    case 'hatch':
      return hatch(e, M);
    case 'dim':
      return dimension(e, M);
    case 'insert':
      return insert(e, M);
  }
}

export function transform(e: Shape, M: Matrix, keepId = false): Shape {
  const copy = mapped(e, M);
  // Every branch of `mapped` builds a new object, so setting the id here leaves the source entity
  // alone.
  if (!keepId) copy.id = nid();
  return copy;
}
