// Smooth cubic curves and faces through evenly spaced points. What two faces have in common depends on its own points
// alone, so they share their border exactly.
import { add, dist, dot, norm, scale, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { bicubicFace } from './patches';
import { pointList, wrap } from '../shape';
import { oc, scoped } from '../runtime';

/** The control points of the cubic spline with a knot at each point. A closed one goes on smoothly from its end. */
export function polesThrough(points: readonly Vec3[], closed: boolean): Vec3[] {
  const last = points.length - 1;
  const [first, end] = endSlopes(points, closed);
  const bends = bendsOf(points, first, end);
  return [
    points[0],
    add(points[0], scale(first, 1 / 3)),
    ...points.slice(1, -1).map((p, i) => sub(p, scale(bends[i + 1], 1 / 6))),
    sub(points[last], scale(end, 1 / 3)),
    points[last],
  ];
}

/** How far a spline through every other point is from the rest. */
export function missedBetween(points: readonly Vec3[], closed: boolean): number {
  const some = points.filter((_, i) => i % 2 === 0);
  const bends = bendsOf(some, ...endSlopes(some, closed));
  return Math.max(
    ...some.slice(1).map((b, i) => {
      const middle = sub(scale(add(some[i], b), 1 / 2), scale(add(bends[i], bends[i + 1]), 1 / 16));
      return dist(middle, points[2 * i + 1]);
    }),
  );
}

const sum = (weights: number[], points: readonly Vec3[]): Vec3 =>
  weights.reduce<Vec3>((total, w, i) => add(total, scale(points[i], w / 12)), [0, 0, 0]);
/** How a line through evenly spaced points begins and ends. */
export const endSlopes = (points: readonly Vec3[], closed: boolean): [Vec3, Vec3] =>
  closed
    ? [slopeOnRing(points), slopeOnRing(points)]
    : [slopeAtStart(points), scale(slopeAtStart(points.toReversed()), -1)];
const slopeAtStart = (points: readonly Vec3[]): Vec3 => sum([-25, 48, -36, 16, -3], points);
const slopeOnRing = (points: readonly Vec3[]): Vec3 => {
  const [before, here] = [points.at(-3)!, points.at(-2)!];
  return sum([1, -8, 8, -1], [before, here, points[1], points[2]]);
};

/** Between and beyond evenly spaced points of a line: `x` counts them. */
export function placeOn(points: readonly Vec3[], x: number): { p: Vec3; way: Vec3 } {
  const last = points.length - 1;
  const end = x < 0 ? 0 : x > last ? last : undefined;
  if (end !== undefined) {
    const slope = endSlopes(points, false)[end ? 1 : 0];
    return { p: add(points[end], scale(slope, x - end)), way: norm(slope) };
  }
  const first = Math.min(Math.max(Math.floor(x) - 1, 0), last - 3);
  const near = points.slice(first, first + 4);
  const at = (t: number) => near.map((p, i) => scale(p, LAGRANGE[i](t - first))).reduce(add);
  return { p: at(x), way: norm(sub(at(x + 0.01), at(x - 0.01))) };
}
/** The cubics that are 1 at one of four points and 0 at the others. */
const LAGRANGE = [0, 1, 2, 3].map(
  i => (t: number) => [0, 1, 2, 3].reduce((w, k) => (k === i ? w : (w * (t - k)) / (i - k)), 1),
);

/** Where a line comes to a plane, looked for from its place `from` on. One that turns away before goes on straight. */
export function foundOn(
  points: readonly Vec3[],
  from: number,
  { n, at }: { n: Vec3; at: number },
): { x: number; p: Vec3 } {
  const slopeAt = (x: number, p: Vec3) => dot(n, sub(placeOn(points, x + 0.01).p, p)) / 0.01;
  const { p: start, way } = placeOn(points, from);
  const far = at - dot(n, start);
  const ahead = far / slopeAt(from, start);
  let x = from + ahead;
  for (let round = 0; round < 12 && Math.abs(x - from) < 2 * Math.abs(ahead) + 1; round++) {
    const { p } = placeOn(points, x);
    const off = at - dot(n, p);
    if (Math.abs(off) < 1e-9) return { x, p };
    x += off / slopeAt(x, p);
  }
  return { x: from + ahead, p: add(start, scale(way, far / dot(n, way))) };
}

/** The second derivatives at the points: a system with three diagonals. */
function bendsOf(points: readonly Vec3[], first: Vec3, end: Vec3): Vec3[] {
  const last = points.length - 1;
  const wanted = points.map((p, i) => {
    if (!i) return sub(sub(points[1], p), first);
    if (i === last) return sub(end, sub(p, points[last - 1]));
    return add(sub(points[i - 1], p), sub(points[i + 1], p));
  });
  const shares: number[] = [];
  const reduced: Vec3[] = [];
  for (const [i, w] of wanted.entries()) {
    const middle = (i && i < last ? 4 : 2) - (shares[i - 1] ?? 0);
    shares.push(1 / middle);
    reduced.push(scale(sub(scale(w, 6), reduced[i - 1] ?? [0, 0, 0]), 1 / middle));
  }
  for (let i = last - 1; i >= 0; i--) reduced[i] = sub(reduced[i], scale(reduced[i + 1], shares[i]));
  return reduced;
}

/** A face through a net of points; `closed` tells whether its rows, its columns, come back to their start. */
export function faceThroughNet(
  net: readonly Vec3[][],
  closed: { rows: boolean; columns: boolean },
): KernelShape {
  const rows = net.map(row => polesThrough(row, closed.rows));
  const columns = rows[0].map((_, j) => polesThrough(rows.map(row => row[j]), closed.columns)); // biome-ignore format: one line
  return bicubicFace(columns[0].map((_, i) => columns.map(column => column[i])));
}

export const edgeThrough = (points: readonly Vec3[], closed: boolean): KernelShape =>
  scoped(keep => {
    const k = oc();
    const spans = points.length - 1;
    const knots = keep(new k.NCollection_Array1_double(1, spans + 1));
    const repeats = keep(new k.NCollection_Array1_int(1, spans + 1));
    for (let i = 0; i <= spans; i++) {
      knots.SetValue(i + 1, i / spans);
      repeats.SetValue(i + 1, i % spans ? 1 : 4);
    }
    const poles = pointList(keep, polesThrough(points, closed));
    const curve = keep(new k.Geom_BSplineCurve(poles, knots, repeats, 3, false));
    return wrap(keep(new k.BRepBuilderAPI_MakeEdge(curve)).Edge());
  });
