// The drop-cutter: the height at which an end mill, lowered at any point, first touches the part's
// triangles. A grid of heights misses walls that stand between its points; this does not.
import type { TriMesh } from '../../meshops/mesh';
import { triangleNormal } from './outlines';
import { segmentDistance } from './regions';
import { type MillShape, riseAt } from '../tools';
import type { Box } from '../types';

/** Three corners, the upward normal, and the box: x0, y0, x1, y1, top. */
export const STRIDE = 17;

export class DropCutter {
  private readonly data: Float64Array;
  private readonly bins: number[][];
  private readonly size: number;
  private readonly nx: number;
  private readonly ny: number;
  private readonly x0: number;
  private readonly y0: number;
  /** The triangle of the last contact is likely that of the next, and rules most others out. */
  private last = -1;

  constructor(
    meshes: TriMesh[],
    { min, max }: Box,
    private readonly shape: MillShape,
  ) {
    const r = shape.radius;
    this.size = Math.max(r / 2, Math.max(max[0] - min[0], max[1] - min[1]) / 200, 0.1);
    [this.x0, this.y0] = [min[0] - r, min[1] - r];
    [this.nx, this.ny] = [0, 1].map(i => Math.floor((max[i] - min[i] + 2 * r) / this.size) + 1);
    this.bins = Array.from({ length: this.nx * this.ny }, () => []);
    const triangles = meshes.flatMap(lyingTriangles).sort((a, b) => b[16] - a[16]);
    this.data = new Float64Array(STRIDE * triangles.length);
    triangles.forEach((triangle, t) => {
      this.data.set(triangle, STRIDE * t);
      this.file(triangle, STRIDE * t);
    });
  }

  /** The height of the tip; `least` where the tool touches nothing above that. */
  at(x: number, y: number, least = -Infinity): number {
    const i = Math.floor((x - this.x0) / this.size);
    const j = Math.floor((y - this.y0) / this.size);
    if (i < 0 || j < 0 || i >= this.nx || j >= this.ny) return least;
    const { data, shape, last } = this;
    let best = last < 0 ? least : restsOn(data, last, shape, x, y, least);
    for (const t of this.bins[j * this.nx + i]) {
      if (data[t + 16] <= best) break;
      const z = t === last ? best : restsOn(data, t, shape, x, y, best);
      if (z > best) {
        best = z;
        this.last = t;
      }
    }
    return best;
  }

  /** Into every bin from which the tool can reach it; the highest come first. */
  private file(d: number[], t: number): void {
    const { size, x0, y0 } = this;
    const r = this.shape.radius;
    const corners = [0, 3, 6].map((k): [number, number] => [d[k], d[k + 1]]);
    const large = Math.max(d[14] - d[12], d[15] - d[13]) > 2 * size;
    const near = (x: number, y: number) =>
      covers(d, 0, x, y) ||
      corners.some((a, k) => segmentDistance(x, y, a, corners[(k + 1) % 3]) <= r + 0.71 * size);
    const [i0, j0] = [d[12] - x0, d[13] - y0].map(from => Math.max(0, Math.floor((from - r) / size)));
    const i1 = Math.min(this.nx - 1, (d[14] - x0 + r) / size);
    const j1 = Math.min(this.ny - 1, (d[15] - y0 + r) / size);
    for (let j = j0; j <= j1; j++)
      for (let i = i0; i <= i1; i++)
        if (!large || near(x0 + (i + 0.5) * size, y0 + (j + 0.5) * size)) this.bins[j * this.nx + i].push(t);
  }
}

/** The height of the tip where the tool rests on the triangle at `t`; `best` where that is higher. */
export function restsOn(
  d: Float64Array,
  t: number,
  shape: MillShape,
  x: number,
  y: number,
  best: number,
): number {
  const dx = Math.max(d[t + 12] - x, 0, x - d[t + 14]);
  const dy = Math.max(d[t + 13] - y, 0, y - d[t + 15]);
  const away = Math.sqrt(dx * dx + dy * dy);
  if (away > shape.radius || d[t + 16] - riseAt(shape, away) <= best) return best;

  // Where the tool would touch the triangle's plane: no part of the triangle holds it higher.
  const nx = d[t + 9];
  const ny = d[t + 10];
  const nz = d[t + 11];
  const lean = Math.sqrt(nx * nx + ny * ny);
  const out = shape.corner + (lean > 1e-9 ? (shape.radius - shape.corner) / lean : 0);
  const px = x - out * nx;
  const py = y - out * ny;
  const onPlane = d[t + 2] - (nx * (px - d[t]) + ny * (py - d[t + 1])) / nz - shape.corner * (1 - nz);
  if (onPlane <= best) return best;
  if (covers(d, t, px, py)) return onPlane;
  return Math.max(
    best,
    restsOnEdge(d, t, t + 3, shape, x, y, best),
    restsOnEdge(d, t + 3, t + 6, shape, x, y, best),
    restsOnEdge(d, t + 6, t, shape, x, y, best),
  );
}

function restsOnEdge(
  d: Float64Array,
  a: number,
  b: number,
  shape: MillShape,
  x: number,
  y: number,
  best: number,
): number {
  const { radius, corner } = shape;
  const ux = d[b] - d[a];
  const uy = d[b + 1] - d[a + 1];
  const length = Math.sqrt(ux * ux + uy * uy);
  const aside = Math.abs((x - d[a]) * uy - (y - d[a + 1]) * ux) / length;
  if (!(aside <= radius) || Math.max(d[a + 2], d[b + 2]) - riseAt(shape, aside) <= best) return best;
  // Places on the edge count from the one nearest to the tool's axis.
  const foot = ((x - d[a]) * ux + (y - d[a + 1]) * uy) / length;
  const half = Math.sqrt(radius * radius - aside * aside);
  let from = Math.max(-half, -foot);
  let to = Math.min(half, length - foot);
  if (from > to) return best;
  const slope = (d[b + 2] - d[a + 2]) / length;
  let s = slope > 0 ? to : from;
  if (corner === radius) s = Math.max(from, Math.min(to, (half * slope) / Math.sqrt(1 + slope * slope)));
  else if (corner > 0)
    // The tip's height is concave along the edge: bisection on its derivative.
    for (let i = 0; i < 24; i++) {
      s = (from + to) / 2;
      const far = Math.sqrt(aside * aside + s * s);
      const out = far - radius + corner;
      const rising =
        out <= 0 ? 0 : ((out / Math.sqrt(Math.max(1e-18, corner * corner - out * out))) * s) / far;
      if (slope > rising) from = s;
      else to = s;
    }
  return d[a + 2] + slope * (foot + s) - riseAt(shape, Math.sqrt(aside * aside + s * s));
}

function covers(d: ArrayLike<number>, t: number, x: number, y: number): boolean {
  const a = (d[t + 3] - d[t]) * (y - d[t + 1]) - (d[t + 4] - d[t + 1]) * (x - d[t]);
  const b = (d[t + 6] - d[t + 3]) * (y - d[t + 4]) - (d[t + 7] - d[t + 4]) * (x - d[t + 3]);
  const c = (d[t] - d[t + 6]) * (y - d[t + 7]) - (d[t + 1] - d[t + 7]) * (x - d[t + 6]);
  return (a >= 0 && b >= 0 && c >= 0) || (a <= 0 && b <= 0 && c <= 0);
}

/** The top edge of an upright triangle belongs to a lying one too. */
function lyingTriangles(mesh: TriMesh): number[][] {
  const triangles: number[][] = [];
  const { pos, idx } = mesh;
  for (let t = 0; t < idx.length / 3; t++) {
    const [u, v, w] = triangleNormal(mesh, t);
    if (Math.abs(w) < 1e-5) continue;
    const up = Math.sign(w);
    const [a, b, c] = [3 * idx[3 * t], 3 * idx[3 * t + 1], 3 * idx[3 * t + 2]];
    const [ax, ay, az] = [pos[a], pos[a + 1], pos[a + 2]];
    const [bx, by, bz] = [pos[b], pos[b + 1], pos[b + 2]];
    const [cx, cy, cz] = [pos[c], pos[c + 1], pos[c + 2]];
    const [x0, y0] = [Math.min(ax, bx, cx), Math.min(ay, by, cy)];
    const [x1, y1, top] = [Math.max(ax, bx, cx), Math.max(ay, by, cy), Math.max(az, bz, cz)];
    triangles.push([ax, ay, az, bx, by, bz, cx, cy, cz, up * u, up * v, up * w, x0, y0, x1, y1, top]);
  }
  return triangles;
}
