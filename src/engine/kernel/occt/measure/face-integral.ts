// Sizes of curved faces, and of what lies between a face and a point. An integral over the face becomes one along its
// outline (Green's theorem): at each place there, the surface is added up from where its first parameter begins.
import type { BRepAdaptor_Curve2d, TopoDS_Shape } from 'replicad-opencascadejs';
import { dot, scale, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import { dist } from '../../../../base/vec2';
import type { KernelShape } from '../../types';
import {
  curveOnFace,
  gaussPoints,
  HALVINGS,
  isRough,
  numbersOf,
  surfaceType,
  visit,
  wiresOf,
} from '../shape';
import { gapsOf } from './edge-gaps';
import { type Keep, oc, scoped } from '../runtime';
import { enough, patchRows, pieceAt } from './patch-rows';
import { inSteps, pointsOfDegree, QUARTER, SMOOTH, type SmoothPatch, smoothPatch } from './smooth-patch';
import { type AddRow, tubeRows } from './tube-integral';

export interface FaceIntegral {
  area: number;
  /** The area as a vector out of the solid. */
  way: Vec3;
  /** The volume between the face and the point, and that times the place of its centre of mass from the point. */
  volume: number;
  moment: Vec3;
}

export const integrate = (face: KernelShape, o: Vec3): FaceIntegral =>
  scoped(keep => {
    const isReversed = face.wrapped.Orientation() === oc().TopAbs_Orientation.TopAbs_REVERSED;
    const sum = new Float64Array(SIZES);
    const addUp = surfaceType(face) === 'CYLINDRE' ? onTube(keep, face, o, sum) : onPatch(keep, face, o, sum);
    for (const wire of wiresOf(face)) {
      const curves: Curve[] = [];
      visit(wire, 'edge', raw => curves.push(...curveOf(keep, raw, face)));
      addUp(curves);
    }
    if (isReversed) sum[0] *= -1;
    for (const { area, way, middle } of gapsOf(face)) {
      const from = sub(middle, o);
      const out = dot(from, way);
      [area, ...way, out, ...scale(from, out)].forEach((part, i) => {
        sum[i] += part;
      });
    }
    const [area, wx, wy, wz, volume, mx, my, mz] = sum;
    return { area, way: [wx, wy, wz], volume: volume / 3, moment: [mx / 4, my / 4, mz / 4] };
  });

const SIZES = 8;

type AddUp = (outline: readonly Curve[]) => void;

function onPatch(keep: Keep, face: KernelShape, o: Vec3, sum: Float64Array): AddUp {
  const patch = smoothPatch(keep, face);
  return curves => {
    const start = startOf(curves, patch);
    const addRow = patchRows(patch, start, o);
    for (const curve of curves) along(keep, curve, patch, addRow, sum);
    closeGaps(curves, addRow, sum);
  };
}

function onTube(keep: Keep, face: KernelShape, o: Vec3, sum: Float64Array): AddUp {
  const addTo = tubeRows(face, o);
  return curves => {
    for (const { curve, sign } of curves) {
      const [at, most] = outlineOf(keep, curve, [SMOOTH, 2]);
      if (!most) continue;
      // The spans of a spline are short.
      const points = Math.min(most, SMOOTH);
      const spans = spansOf(keep, curve);
      const turns = spans.map(t => at(t)[0]);
      for (let i = 1; i < spans.length; i++) {
        const steps = Math.max(1, Math.ceil(Math.abs(turns[i] - turns[i - 1]) / QUARTER));
        const step = (spans[i] - spans[i - 1]) / steps;
        for (let k = 0; k < steps; k++)
          for (const [x, w] of gaussPoints(points)) {
            const [u, v, dv] = at(spans[i - 1] + step * (k + x));
            addTo(u, v, sign * w * step * dv, sum);
          }
      }
    }
    closeGaps(curves, addTo, sum);
  };
}

// ---------- the outline

/** A place on the outline, in the parameters of the surface, and how fast the second one changes there. */
type Outline = (t: number) => [u: number, v: number, dv: number];

interface Curve {
  curve: BRepAdaptor_Curve2d;
  sign: 1 | -1;
}

function curveOf(keep: Keep, raw: TopoDS_Shape, face: KernelShape): Curve[] {
  const { TopAbs_FORWARD, TopAbs_REVERSED } = oc().TopAbs_Orientation;
  const orientation = raw.Orientation();
  if (orientation !== TopAbs_FORWARD && orientation !== TopAbs_REVERSED) return [];
  const curve = curveOnFace(keep, raw, face);
  return [{ curve, sign: orientation === TopAbs_REVERSED ? -1 : 1 }];
}

function placesOn(curve: BRepAdaptor_Curve2d, parts: readonly number[]): Vec2[] {
  const [from, to] = [curve.FirstParameter(), curve.LastParameter()];
  return parts.map(t => {
    const p = curve.EvalD0(from + (to - from) * t);
    const place: Vec2 = [p.X(), p.Y()];
    p.delete();
    return place;
  });
}

/**
 * Edges that meet at a loose corner end beside each other. All of the surface that lies before the gap would be missing,
 * or count twice.
 */
function closeGaps(curves: readonly Curve[], addRow: AddRow, sum: Float64Array): void {
  const ways = curves.map(({ curve, sign }) => placesOn(curve, sign > 0 ? [0, 1] : [1, 0]));
  const starts = ways.map(([start]) => start);
  const size = ways.reduce((most, [a, b]) => Math.max(most, dist(a, b)), 0);
  for (const [i, [, end]] of ways.entries()) {
    // They mostly lie in order.
    if (dist(starts[(i + 1) % starts.length], end) < 1e-9 * size) continue;
    const start = starts.reduce((a, b) => (dist(b, end) < dist(a, end) ? b : a));
    const [u, v] = [start[0] - end[0], start[1] - end[1]];
    // What runs around the surface is not closed in its parameters.
    if (!v || Math.hypot(u, v) > GAP * size) continue;
    for (const [x, w] of gaussPoints(2)) addRow(end[0] + u * x, end[1] + v * x, w * v, sum);
  }
}
/** The widest one, as a part of the longest edge. */
const GAP = 0.05;

/**
 * Where to add the surface up from. Around a closed outline, whatever lies before it cancels out: a letter on a large wall
 * need not count from where the wall begins. One that runs around the surface is not closed in its parameters.
 */
function startOf(curves: readonly Curve[], { us }: SmoothPatch): number {
  let [least, rise, height] = [Infinity, 0, 0];
  for (const { curve, sign } of curves) {
    const places = placesOn(curve, QUARTERS);
    const up = places[places.length - 1][1] - places[0][1];
    least = Math.min(least, ...places.map(([u]) => u));
    rise += sign * up;
    height = Math.max(height, Math.abs(up));
  }
  return Math.abs(rise) > 1e-6 * height ? us[0] : Math.max(us[0], least);
}

const QUARTERS = [0, 0.25, 0.5, 0.75, 1];

/** How much of a smooth piece of the surface a stretch of the outline takes up. */
function partOf({ us, vs }: SmoothPatch, at: Outline, from: number, to: number): number {
  const places = QUARTERS.map(t => at(from + (to - from) * t));
  const parts = [us, vs].map((breaks, axis) => {
    const values = places.map(place => place[axis]);
    const i = pieceAt(breaks, values[2]);
    return (Math.max(...values) - Math.min(...values)) / (breaks[i + 1] - breaks[i]);
  });
  return Math.max(...parts);
}

function along(
  keep: Keep,
  { curve, sign }: Curve,
  patch: SmoothPatch,
  addRow: AddRow,
  sum: Float64Array,
): void {
  const [at, points] = outlineOf(keep, curve, patch.points);
  // Along a line of the surface itself there is nothing to add up.
  if (!points) return;
  const breaks = piecesOf(keep, curve, at, patch);
  const addPiece = (from: number, to: number, halvings: number): void => {
    const before = sum.slice();
    const gauss = gaussPoints(enough(points, partOf(patch, at, from, to)));
    const areas = gauss.map(([x, w]) => {
      const [u, v, dv] = at(from + (to - from) * x);
      const weight = sign * w * (to - from) * dv;
      const area = sum[0];
      if (weight) addRow(u, v, weight, sum);
      return (sum[0] - area) / w;
    });
    if (!halvings || !runsAcross(patch, at, from, to) || !isRough(areas, areas.length)) return;
    sum.set(before);
    const middle = (from + to) / 2;
    addPiece(from, middle, halvings - 1);
    addPiece(middle, to, halvings - 1);
  };
  for (let i = 1; i < breaks.length; i++) addPiece(breaks[i - 1], breaks[i], patch.isFree ? HALVINGS : 0);
}

/** Whether the rows along a stretch of the outline lie far enough apart to hold much. */
function runsAcross({ vs }: SmoothPatch, at: Outline, from: number, to: number): boolean {
  const [low, high] = [at(from)[1], at(to)[1]].sort((a, b) => a - b);
  const i = pieceAt(vs, (low + high) / 2);
  return high - low > 0.1 * (vs[i + 1] - vs[i]);
}

/** Also tells how many Gauss points each piece needs. */
function outlineOf(keep: Keep, curve: BRepAdaptor_Curve2d, [pu, pv]: [number, number]): [Outline, number] {
  const place = keep(new (oc().gp_Pnt2d)(0, 0));
  const way = keep(new (oc().gp_Vec2d)(0, 0));
  const ask: Outline = t => {
    curve.D1(t, place, way);
    return [place.X(), place.Y(), way.Y()];
  };
  const type = curve.GetType();
  const own = type === 'GeomAbs_BSplineCurve' ? pointsOfDegree(curve.Degree()) : SMOOTH;
  if (type !== 'GeomAbs_Line') return [ask, Math.max(SMOOTH, own, pu, pv)];
  const [u, v, dv] = ask(0);
  const du = way.X();
  const straight: Outline = t => [u + t * du, v + t * dv, dv];
  if (Math.abs(dv) < 1e-12 * Math.abs(du)) return [straight, 0];
  return [straight, Math.abs(du) < 1e-12 * Math.abs(dv) ? pv : Math.max(SMOOTH, pu, pv)];
}

/** Between which parameters an outline is smooth, and turns by no more than a quarter. */
function spansOf(keep: Keep, curve: BRepAdaptor_Curve2d): number[] {
  const k = oc();
  const smooth = k.GeomAbs_Shape.GeomAbs_CN;
  const list = keep(new k.NCollection_Array1_double(1, curve.NbIntervals(smooth) + 1));
  curve.Intervals(list, smooth);
  const ends = numbersOf(list);
  return STRAIGHT.has(curve.GetType()) ? ends : inSteps(ends, QUARTER);
}

function piecesOf(keep: Keep, curve: BRepAdaptor_Curve2d, at: Outline, { us, vs }: SmoothPatch): number[] {
  const smoothParts = spansOf(keep, curve);
  const pieces: number[] = [];
  for (let i = 1; i < smoothParts.length; i++) {
    const [from, to] = [smoothParts[i - 1], smoothParts[i]];
    pieces.push(from);
    let last = { t: from, at: at(from) };
    for (let j = 1; j <= LOOKS; j++) {
      const t = from + ((to - from) * j) / LOOKS;
      const next = { t, at: at(t) };
      pieces.push(...[us, vs].flatMap((breaks, axis) => crossings(breaks, axis, last, next, at)));
      last = next;
    }
  }
  const [first, end] = [smoothParts[0], smoothParts[smoothParts.length - 1]];
  pieces.push(end);
  const least = 1e-9 * (end - first);
  return pieces.sort((a, b) => a - b).filter((t, i, all) => !i || t > all[i - 1] + least);
}
const LOOKS = 4;
const STRAIGHT = new Set(['GeomAbs_Line', 'GeomAbs_BSplineCurve', 'GeomAbs_BezierCurve']);

interface Look {
  t: number;
  at: number[];
}

/** Where the outline crosses the breaks of the surface. */
function crossings(breaks: number[], axis: number, a: Look, b: Look, at: Outline): number[] {
  const [low, high] = [a.at[axis], b.at[axis]].sort((x, y) => x - y);
  const room = 1e-9 * (breaks[breaks.length - 1] - breaks[0]);
  return breaks
    .filter(value => value > low + room && value < high + room)
    .map(value => {
      let [from, to] = [a.t, b.t];
      const rises = b.at[axis] > a.at[axis];
      // A straight line is met at once. Along a break, rounding puts the place beyond either end.
      const part = (value - a.at[axis]) / (b.at[axis] - a.at[axis]);
      let t = from + (to - from) * Math.min(1, Math.max(0, part));
      for (let round = 0; round < 40; round++) {
        const off = at(t)[axis] - value;
        if (Math.abs(off) < room) break;
        if (off > 0 === rises) to = t;
        else from = t;
        t = (from + to) / 2;
      }
      return t;
    });
}
