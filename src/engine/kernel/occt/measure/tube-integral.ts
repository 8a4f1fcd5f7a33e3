// What a row around a cylinder adds to the sums over its face, by formulas in place of points.
import { cross, dot, mid, sub, type Vec3 } from '../../../../base/vec';
import type { KernelShape } from '../../types';
import { tangentPlane } from '../shape';

/** A row from the first parameter 0 to `u`, in the order of the sums of `integrate`. */
export type AddRow = (u: number, v: number, weight: number, sum: Float64Array) => void;

export function tubeRows(face: KernelShape, o: Vec3): AddRow {
  const on = (u: number, v: number) => tangentPlane(face, u, v).o;
  const first = on(0, 0);
  const middle = mid(first, on(Math.PI, 0));
  const [x, y, d] = [sub(first, middle), sub(on(Math.PI / 2, 0), middle), sub(on(0, 1), first)];
  const square = dot(x, x);
  const r = Math.sqrt(square);
  /** The normal is that of the parameters, which a mirrored cylinder has inside. */
  const side = Math.sign(dot(cross(y, d), x));
  const from = sub(middle, o);
  const [fx, fy] = [dot(from, x), dot(from, y)];

  return (u, v, weight, sum) => {
    const sin = Math.sin(u);
    const cos = Math.cos(u);
    // Along the row: the cosine, the sine, and their products.
    const c = sin;
    const s = 1 - cos;
    const cc = (u + sin * cos) / 2;
    const cs = (sin * sin) / 2;
    const ss = (u - sin * cos) / 2;
    const w = side * weight;
    const out = w * (fx * c + fy * s + square * u);
    const outX = w * (fx * cc + fy * cs + square * c);
    const outY = w * (fx * cs + fy * ss + square * s);
    sum[0] += weight * r * u;
    sum[4] += out;
    for (let i = 0; i < 3; i++) {
      sum[1 + i] += w * (c * x[i] + s * y[i]);
      sum[5 + i] += out * (from[i] + v * d[i]) + outX * x[i] + outY * y[i];
    }
  };
}
