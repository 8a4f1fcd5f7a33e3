// The box element with 27 nodes, quadratic along each axis. Its nodes are numbered along x first, then y, then z.
import type { Vec2, Vec3 } from '../../../base/vec';

export const NODES = 27;
/** Values at the nodes of a cell. */
export const ENTRIES = 81;
/** The rows of matrices end with a zero, so that they can be read in pairs. */
export const ROW = 82;

/** Gauss points and weights between -1 and 1. */
export const GAUSS_3 = [
  [-Math.sqrt(0.6), 5 / 9],
  [0, 8 / 9],
  [Math.sqrt(0.6), 5 / 9],
];
/** Of the five points at which cut cells are measured. */
export const POINTS = [-0.906179845938664, -0.5384693101056831, 0, 0.5384693101056831, 0.906179845938664];

export const WEIGHTS = [
  0.2369268850561891, 0.4786286704993665, 0.5688888888888889, 0.4786286704993665, 0.2369268850561891,
];

const shapes = (t: number) => [(t * (t - 1)) / 2, 1 - t * t, (t * (t + 1)) / 2];
const slopes = (t: number) => [t - 0.5, -2 * t, t + 0.5];

/** The shape functions at a point of the cell, each coordinate from -1 to 1. */
export function shapes27(x: number, y: number, z: number, out: Float64Array): void {
  const [a, b, c] = [shapes(x), shapes(y), shapes(z)];
  for (let k = 0, n = 0; k < 3; k++)
    for (let j = 0; j < 3; j++) for (let i = 0; i < 3; i++) out[n++] = a[i] * b[j] * c[k];
}

/** Their derivatives along x, y and z, for a cell of these sides. */
export function gradients27(
  [x, y, z]: Vec3,
  [hx, hy, hz]: Vec3,
  out: Float64Array = new Float64Array(ROW),
): Float64Array {
  const [a, b, c] = [shapes(x), shapes(y), shapes(z)];
  const [da, db, dc] = [slopes(x), slopes(y), slopes(z)];
  for (let k = 0, n = 0; k < 3; k++)
    for (let j = 0; j < 3; j++)
      for (let i = 0; i < 3; i++) {
        out[n++] = (2 / hx) * da[i] * b[j] * c[k];
        out[n++] = (2 / hy) * a[i] * db[j] * c[k];
        out[n++] = (2 / hz) * a[i] * b[j] * dc[k];
      }
  return out;
}

/** The same in two dimensions, with nine nodes. */
export function shapes9(x: number, y: number, out: Float64Array): void {
  const [a, b] = [shapes(x), shapes(y)];
  for (let j = 0, n = 0; j < 3; j++) for (let i = 0; i < 3; i++) out[n++] = a[i] * b[j];
}

export function slopes9(x: number, y: number, [hx, hy]: Vec2): [dx: number[], dy: number[]] {
  const [a, b, da, db] = [shapes(x), shapes(y), slopes(x), slopes(y)];
  return [
    b.flatMap(own => da.map(slope => (2 / hx) * slope * own)),
    db.flatMap(slope => a.map(own => (2 / hy) * own * slope)),
  ];
}

/** The polynomials that are 1 at one of `POINTS` and 0 at the others. */
export function lagrange(t: number, out: Float64Array): void {
  for (let p = 0; p < 5; p++) {
    let value = 1;
    for (let j = 0; j < 5; j++) if (j !== p) value *= (t - POINTS[j]) / (POINTS[p] - POINTS[j]);
    out[p] = value;
  }
}
