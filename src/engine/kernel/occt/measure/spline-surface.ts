// Points of spline surfaces and of surfaces beside them, without asking the kernel for each.
import type { Geom_BSplineSurface } from 'replicad-opencascadejs';
import { scale } from '../../../../base/vec';
import { numbersOf, take } from '../shape';
import type { Keep } from '../runtime';

/** Six numbers: a point of the surface, and the cross product of its derivatives there. */
export type Evaluate = (u: number, v: number, into: Float64Array) => void;

/** One direction of a net of control points. */
interface Way {
  degree: number;
  knots: number[];
  count: number;
}

/** Control points, each with its weight, which the point has been multiplied by. */
interface Net {
  u: Way;
  v: Way;
  poles: Float64Array;
}

/** At `offset` from the spline along its normal; null where that is not known here. */
export function splineSurface(keep: Keep, spline: Geom_BSplineSurface, offset: number): Evaluate | null {
  const isRational = spline.IsURational() || spline.IsVRational();
  if (offset && isRational) return null;
  const net = netOf(keep, spline, isRational);
  const [du, dv] = [slopeAlong(net, 'u'), slopeAlong(net, 'v')];
  const [s, su, sv] = [net, du, dv].map(evaluator);
  if (!offset)
    return (u, v, into) => {
      const [p, a, b] = [s(u, v), su(u, v), sv(u, v)];
      const w = p[3];
      for (let i = 0; i < 3; i++) into[i] = p[i] / w;
      if (isRational) for (const d of [a, b]) for (let i = 0; i < 3; i++) d[i] = (d[i] - d[3] * into[i]) / w;
      crossInto(a, b, into, 3);
    };
  const [suu, suv, svv] = [slopeAlong(du, 'u'), slopeAlong(du, 'v'), slopeAlong(dv, 'v')].map(evaluator);
  const [n, nu, nv, part] = Array.from({ length: 4 }, () => new Float64Array(3));
  return (u, v, into) => {
    const [p, a, b] = [s(u, v), su(u, v), sv(u, v)];
    const [aa, ab, bb] = [suu(u, v), suv(u, v), svv(u, v)];
    crossInto(a, b, n);
    const length = Math.hypot(n[0], n[1], n[2]);
    for (const [slope, [one, other]] of [
      [nu, [aa, ab]],
      [nv, [ab, bb]],
    ] as const) {
      crossInto(one, b, slope);
      crossInto(a, other, part);
      for (let i = 0; i < 3; i++) slope[i] += part[i];
    }
    for (let i = 0; i < 3; i++) {
      n[i] /= length;
      into[i] = p[i] + offset * n[i];
    }
    for (const [slope, d] of [
      [nu, a],
      [nv, b],
    ] as const) {
      const along = slope[0] * n[0] + slope[1] * n[1] + slope[2] * n[2];
      for (let i = 0; i < 3; i++) d[i] += (offset * (slope[i] - along * n[i])) / length;
    }
    crossInto(a, b, into, 3);
  };
}

function crossInto(a: Float64Array, b: Float64Array, into: Float64Array, at = 0): void {
  into[at] = a[1] * b[2] - a[2] * b[1];
  into[at + 1] = a[2] * b[0] - a[0] * b[2];
  into[at + 2] = a[0] * b[1] - a[1] * b[0];
}

function netOf(keep: Keep, spline: Geom_BSplineSurface, isRational: boolean): Net {
  const [u, v] = [
    { degree: spline.UDegree(), knots: numbersOf(keep(spline.UKnotSequence())), count: spline.NbUPoles() },
    { degree: spline.VDegree(), knots: numbersOf(keep(spline.VKnotSequence())), count: spline.NbVPoles() },
  ];
  const poles = new Float64Array(4 * u.count * v.count);
  for (let i = 0; i < u.count; i++)
    for (let j = 0; j < v.count; j++) {
      const w = isRational ? spline.Weight(i + 1, j + 1) : 1;
      poles.set([...scale(take(spline.Pole(i + 1, j + 1)), w), w], 4 * (i * v.count + j));
    }
  return { u, v, poles };
}

/** How the points of a net change along one of its directions: a net of one degree less. */
function slopeAlong(net: Net, along: 'u' | 'v'): Net {
  const { degree, knots, count } = net[along];
  const less = { degree: degree - 1, knots: knots.slice(1, -1), count: count - 1 };
  const next = { ...net, [along]: less };
  if (!degree) return { ...net, poles: new Float64Array(net.poles.length) };
  const poles = new Float64Array(4 * next.u.count * next.v.count);
  const step = along === 'u' ? 4 * net.v.count : 4;
  for (let i = 0; i < next.u.count; i++)
    for (let j = 0; j < next.v.count; j++) {
      const k = along === 'u' ? i : j;
      const room = knots[k + degree + 1] - knots[k + 1];
      const [from, to] = [4 * (i * net.v.count + j), 4 * (i * next.v.count + j)];
      for (let c = 0; c < 4 && room; c++)
        poles[to + c] = (degree * (net.poles[from + step + c] - net.poles[from + c])) / room;
    }
  return { ...next, poles };
}

/** Each row across the surface is a curve, whose control points are worked out once, and only where they are needed. */
function evaluator({ u, v, poles }: Net): (s: number, t: number) => Float64Array {
  const row = new Float64Array(4 * u.count);
  const rowAt = new Float64Array(u.count).fill(Number.NaN);
  const [bu, bv, point] = [
    new Float64Array(u.degree + 1),
    new Float64Array(v.degree + 1),
    new Float64Array(4),
  ];
  let [at, firstV] = [Number.NaN, 0];
  return (s, t) => {
    if (t !== at) [at, firstV] = [t, spanBasis(v, t, bv)];
    const first = spanBasis(u, s, bu);
    point.fill(0);
    for (let i = 0; i <= u.degree; i++) {
      const k = first + i;
      if (rowAt[k] !== t) {
        rowAt[k] = t;
        for (let c = 0; c < 4; c++) {
          let sum = 0;
          for (let j = 0; j <= v.degree; j++) sum += bv[j] * poles[4 * (k * v.count + firstV + j) + c];
          row[4 * k + c] = sum;
        }
      }
      for (let c = 0; c < 4; c++) point[c] += bu[i] * row[4 * k + c];
    }
    return point;
  };
}

/** The basis functions that are not zero at `t` (Cox-de Boor); tells the first one's control point. */
function spanBasis({ degree, knots, count }: Way, t: number, into: Float64Array): number {
  let [k, end] = [degree, count - 1];
  while (k < end) {
    const middle = (k + end + 1) >> 1;
    if (t >= knots[middle]) k = middle;
    else end = middle - 1;
  }
  into[0] = 1;
  for (let d = 1; d <= degree; d++) {
    let carried = 0;
    for (let i = 0; i < d; i++) {
      const [from, to] = [knots[k - d + 1 + i], knots[k + 1 + i]];
      const part = into[i] / (to - from);
      into[i] = carried + (to - t) * part;
      carried = (t - from) * part;
    }
    into[d] = carried;
  }
  return k - degree;
}
