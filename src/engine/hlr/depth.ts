// A square picture of how near the model comes to the viewer, pixel by pixel, filled row by row.
import type { Box2 } from '../../base/box2';
import { dot } from '../../base/vec';
import type { ProjectionBody, ViewFrame } from './types';

/** In pixels' widths. A line on a face lies this little behind the pixels around it, however thin the part. */
const TOLERANCE = 3;

export class DepthImage {
  /** Millimetres. */
  readonly pixel: number;
  readonly left: number;
  readonly bottom: number;
  private readonly near: Float32Array;

  constructor(
    [x0, y0, x1, y1]: Box2,
    readonly res: number,
  ) {
    const half = 0.52 * Math.max(x1 - x0, y1 - y0) + 0.1;
    this.pixel = (2 * half) / res;
    this.left = (x0 + x1) / 2 - half;
    this.bottom = (y0 + y1) / 2 - half;
    this.near = new Float32Array(res * res).fill(-Infinity);
  }

  add({ meshData: { vertices, triangles } }: ProjectionBody, { right, up, dir, center }: ViewFrame): void {
    const at = new Float64Array(vertices.length);
    const rows = [
      { axis: right, from: dot(center, right) + this.left, unit: this.pixel },
      { axis: up, from: dot(center, up) + this.bottom, unit: this.pixel },
      { axis: dir, from: dot(center, dir), unit: 1 },
    ];
    rows.forEach(({ axis: [x, y, z], from, unit }, k) => {
      for (let i = 0; i < at.length; i += 3)
        at[i + k] = (vertices[i] * x + vertices[i + 1] * y + vertices[i + 2] * z - from) / unit;
    });
    for (let t = 0; t < triangles.length; t += 3)
      this.fill(at, 3 * triangles[t], 3 * triangles[t + 1], 3 * triangles[t + 2]);
  }

  /** Pixels have their centres at whole numbers. */
  private fill(at: Float64Array, i: number, j: number, k: number): void {
    const ij = at[i + 1] < at[j + 1];
    const low = ij ? i : j;
    const high = ij ? j : i;
    const a = at[k + 1] < at[low + 1] ? k : low;
    const c = at[k + 1] > at[high + 1] ? k : high;
    const b = i + j + k - a - c;
    const ax = at[a];
    const ay = at[a + 1];
    const bx = at[b] - ax;
    const by = at[b + 1] - ay;
    const cx = at[c] - ax;
    const cy = at[c + 1] - ay;
    const area = bx * cy - by * cx;
    if (Math.abs(area) < 1e-9) return;
    const bz = at[b + 2] - at[a + 2];
    const cz = at[c + 2] - at[a + 2];
    const perX = (bz * cy - cz * by) / area;
    const perY = (cz * bx - bz * cx) / area;
    const { near, res } = this;
    for (let row = Math.ceil(ay); row <= ay + cy; row++) {
      const y = row - ay;
      const long = (cx * y) / cy;
      const short = y < by ? (bx * y) / by : cy > by ? bx + ((cx - bx) * (y - by)) / (cy - by) : bx;
      const first = Math.ceil(ax + Math.min(long, short));
      const last = row * res + Math.floor(ax + Math.max(long, short));
      let z = at[a + 2] + perY * y + perX * (first - ax);
      for (let p = row * res + first; p <= last; p++, z += perX) if (z > near[p]) near[p] = z;
    }
  }

  /** A line on an outline or a crease shows when any of the nine pixels around it lets it. */
  shows(x: number, y: number, z: number): boolean {
    const { near, res, pixel } = this;
    const centre = Math.round((y - this.bottom) / pixel) * res + Math.round((x - this.left) / pixel);
    const reach = z + TOLERANCE * pixel;
    for (let row = centre - res; row <= centre + res; row += res)
      for (let p = row - 1; p <= row + 1; p++) if (!(near[p] > reach)) return true;
    return false;
  }
}
