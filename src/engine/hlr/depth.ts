// A square picture of how near the model comes to the viewer, pixel by pixel, filled row by row.
import type { Box2 } from '../../base/box2';
import { clamp } from '../../base/numbers';
import { dot, type Vec2 } from '../../base/vec';
import type { ProjectionBody, ViewFrame } from './types';

/** In pixels' widths. A line on a face lies this little behind the pixels around it, however thin the part. */
const TOLERANCE = 3;
/** Millimetres. A line that lies deeper behind a flat face is not on it. */
const ON_FACE = 0.1;
/** In pixels' widths: how far a face that hides a line reaches beyond it on both sides. */
const BESIDE = 0.5;
/** Millimetres. The triangles of a round face may miss it by so much, also where a pixel is finer. */
const ROUND = 0.1;
/** In heights per width. Steeper faces are seen edge-on, and say nothing about what lies behind. */
const STEEP = 100;

const AROUND = [-1, 0, 1].flatMap(row => [-1, 0, 1].map((column): Vec2 => [column, row]));

/** What covers a place. */
interface Face {
  flat: boolean;
  corners: number[];
}

/** The triangles of one body. */
interface Skin {
  /** The number of its first triangle; those of all bodies are counted on. */
  first: number;
  triangles: ArrayLike<number>;
  /** The corners: in pixels, and in millimetres towards the viewer. */
  at: Float64Array;
  isFlat(triangle: number): boolean;
}

/** Fresh memory takes the browser longer than all the rest, so one view after the other is drawn in this. */
let paper = { near: new Float32Array(), nearest: new Int32Array() };

/** There is one at a time: the next one takes its memory. */
export class DepthImage {
  /** Millimetres. */
  readonly pixel: number;
  readonly left: number;
  readonly bottom: number;
  private readonly near: Float32Array;
  /** The number of the triangle that comes so near, or 0. */
  private readonly nearest: Int32Array;
  private readonly skins: Skin[] = [];
  private count = 1;

  constructor(
    [x0, y0, x1, y1]: Box2,
    readonly res: number,
  ) {
    const half = 0.52 * Math.max(x1 - x0, y1 - y0) + 0.1;
    this.pixel = (2 * half) / res;
    this.left = (x0 + x1) / 2 - half;
    this.bottom = (y0 + y1) / 2 - half;
    if (paper.near.length !== res * res)
      paper = { near: new Float32Array(res * res), nearest: new Int32Array(res * res) };
    this.near = paper.near.fill(-Infinity);
    this.nearest = paper.nearest.fill(0);
  }

  add({ meshData, surfaces, flat }: ProjectionBody, { right, up, dir, center }: ViewFrame): void {
    const { vertices, triangles } = meshData;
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
    const first = this.count;
    this.skins.push({ first, at, triangles, isFlat: t => !!surfaces && !!flat?.[surfaces[t]] });
    for (let t = 0; t < triangles.length; t += 3)
      this.fill(at, 3 * triangles[t], 3 * triangles[t + 1], 3 * triangles[t + 2], this.count++);
  }

  /** Pixels have their centres at whole numbers. */
  private fill(at: Float64Array, i: number, j: number, k: number, triangle: number): void {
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
    const { near, nearest, res } = this;
    for (let row = Math.ceil(ay); row <= ay + cy; row++) {
      const y = row - ay;
      const long = (cx * y) / cy;
      const short = y < by ? (bx * y) / by : cy > by ? bx + ((cx - bx) * (y - by)) / (cy - by) : bx;
      const first = Math.ceil(ax + Math.min(long, short));
      const last = row * res + Math.floor(ax + Math.max(long, short));
      let z = at[a + 2] + perY * y + perX * (first - ax);
      for (let p = row * res + first; p <= last; p++, z += perX)
        if (z > near[p]) {
          near[p] = z;
          nearest[p] = triangle;
        }
    }
  }

  /**
   * A line on an outline or a crease shows when any of the nine pixels around it lets it. `along` is its way
   * in the view. In a large view a pixel is wider than a wall is thick: then the wall itself has the last word.
   */
  shows(x: number, y: number, z: number, along: Vec2): boolean {
    const { near, res, pixel } = this;
    const column = (x - this.left) / pixel;
    const row = (y - this.bottom) / pixel;
    const centre = Math.round(row) * res + Math.round(column);
    const onFace = z + Math.min(ON_FACE, TOLERANCE * pixel);
    if (!(near[centre] > onFace)) return true;
    const reach = z + TOLERANCE * pixel;
    for (let start = centre - res - 1; start <= centre + res; start += res)
      for (let p = start; p < start + 3; p++)
        if (!(near[p] > reach)) return !this.isCovered(column, row, onFace, centre, along);
    return false;
  }

  /** Whether the faces of the nine pixels pass before the place, and go on to both sides of the line. */
  private isCovered(x: number, y: number, z: number, centre: number, [dx, dy]: Vec2): boolean {
    const { nearest, res } = this;
    // Most lines lie on a face that rises beside them.
    const over = this.before(nearest[centre], x, y, z);
    if (!over) return false;
    const found = new Map<number, Face | null>([[0, null], [nearest[centre], over]]); // biome-ignore format: short
    const faceAt = (column: number, row: number) => {
      const triangle = nearest[centre + row * res + column];
      if (!found.has(triangle)) found.set(triangle, this.before(triangle, x, y, z));
      return found.get(triangle)!;
    };
    const faces = AROUND.map(([column, row]) => faceAt(column, row));
    const step = BESIDE / Math.hypot(dx, dy);
    return [step, -step].every(by => {
      const [qx, qy] = [x - dy * by, y + dx * by];
      if (faces.some(face => face && holds(face.corners, qx, qy))) return true;
      // The triangles of a flat face may be narrower than a pixel: it is there if it is at the four around.
      const [column, row] = [Math.floor(qx) - Math.round(x), Math.floor(qy) - Math.round(y)];
      return [0, 1].every(i =>
        [0, 1].every(j => faceAt(clamp(column + i, -1, 1), clamp(row + j, -1, 1))?.flat),
      );
    });
  }

  private skinOf(triangle: number): Skin {
    let [low, high] = [0, this.skins.length];
    while (high - low > 1) {
      const middle = (low + high) >> 1;
      if (this.skins[middle].first <= triangle) low = middle;
      else high = middle;
    }
    return this.skins[low];
  }

  /** The triangle, if its plane passes before the place. */
  private before(triangle: number, x: number, y: number, z: number): Face | null {
    const { first, triangles, at, isFlat } = this.skinOf(triangle);
    const t = triangle - first;
    const [a, b, c] = [0, 1, 2].map(i => 3 * triangles[3 * t + i]);
    const [bx, by, bz] = [at[b] - at[a], at[b + 1] - at[a + 1], at[b + 2] - at[a + 2]];
    const [cx, cy, cz] = [at[c] - at[a], at[c + 1] - at[a + 1], at[c + 2] - at[a + 2]];
    const area = bx * cy - by * cx;
    const [perX, perY] = [(bz * cy - cz * by) / area, (cz * bx - bz * cx) / area];
    const slope = Math.hypot(perX, perY) / this.pixel;
    if (!(slope < STEEP)) return null;
    const flat = isFlat(t);
    const off = flat ? 0 : (1 + slope) * Math.max(this.pixel, ROUND);
    const height = at[a + 2] + perX * (x - at[a]) + perY * (y - at[a + 1]);
    if (!(height > z + off)) return null;
    return { flat, corners: [at[a], at[a + 1], at[b], at[b + 1], at[c], at[c + 1]] };
  }
}

function holds([ax, ay, bx, by, cx, cy]: number[], x: number, y: number): boolean {
  const a = (bx - x) * (cy - y) - (by - y) * (cx - x);
  const b = (cx - x) * (ay - y) - (cy - y) * (ax - x);
  const c = (ax - x) * (by - y) - (ay - y) * (bx - x);
  return (a >= 0 && b >= 0 && c >= 0) || (a <= 0 && b <= 0 && c <= 0);
}
