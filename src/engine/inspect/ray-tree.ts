// Rays against triangles, through a tree of boxes over their Morton order. It is built in a fraction of the
// time that casting one ray from each triangle takes.
import { cross, dot, norm, type Vec3 } from '../../base/vec';

/** Triangles as the view holds them: corners need not be shared. */
export interface Triangles {
  pos: ArrayLike<number>;
  idx: ArrayLike<number>;
}

export const countOf = (mesh: Triangles): number => mesh.idx.length / 3;

const LEAF = 4;
/** A ray along the side between two triangles must not slip through. */
const SIDE = 1e-7;
/** A key holds 30 bits of place above the number of its triangle, and stays a whole double. */
const NUMBERS = 2 ** 23;

/** The ten bits of a number, each followed by two zeros. */
function spread(v: number): number {
  let x = (v | (v << 16)) & 0x030000ff;
  x = (x | (x << 8)) & 0x0300f00f;
  x = (x | (x << 4)) & 0x030c30c3;
  return (x | (x << 2)) & 0x09249249;
}

function mortonKeys({ pos, idx }: Triangles): Float64Array {
  const low = [Infinity, Infinity, Infinity];
  for (let i = 0; i < pos.length; i++) low[i % 3] = Math.min(low[i % 3], pos[i]);
  let size = 1e-9;
  for (let i = 0; i < pos.length; i++) size = Math.max(size, pos[i] - low[i % 3]);
  const keys = new Float64Array(idx.length / 3);
  for (let t = 0; t < keys.length; t++) {
    let code = 0;
    for (let k = 0; k < 3; k++) {
      const middle =
        (pos[3 * idx[3 * t] + k] + pos[3 * idx[3 * t + 1] + k] + pos[3 * idx[3 * t + 2] + k]) / 3;
      code |= spread(Math.floor(((middle - low[k]) / size) * 1023)) << k;
    }
    keys[t] = code * NUMBERS + t;
  }
  return keys.sort();
}

export class RayTree {
  /** A corner and the two sides from it, for each triangle in the order of the leaves. */
  private sides: Float64Array;
  private codes: Uint32Array;
  private boxes: Float32Array;
  /** Of a leaf its first triangle, else its second child; the first follows the node itself. */
  private next: Uint32Array;
  private counts: Uint8Array;
  private nodes = 0;
  private stack = new Uint32Array(128);
  private entries = new Float64Array(128);
  /** The triangle that the last cast ended on. */
  private last = -1;

  constructor(mesh: Triangles) {
    const { pos, idx } = mesh;
    const keys = mortonKeys(mesh);
    const n = keys.length;
    this.codes = new Uint32Array(n);
    this.sides = new Float64Array(9 * n);
    for (let i = 0; i < n; i++) {
      this.codes[i] = keys[i] / NUMBERS;
      const t = 3 * (keys[i] - this.codes[i] * NUMBERS);
      for (let k = 0; k < 3; k++) {
        const a = pos[3 * idx[t] + k];
        this.sides[9 * i + k] = a;
        this.sides[9 * i + 3 + k] = pos[3 * idx[t + 1] + k] - a;
        this.sides[9 * i + 6 + k] = pos[3 * idx[t + 2] + k] - a;
      }
    }
    this.boxes = new Float32Array(12 * n);
    this.next = new Uint32Array(2 * n);
    this.counts = new Uint8Array(2 * n);
    if (n) this.grow(0, n);
  }

  private grow(from: number, to: number): number {
    const { boxes, sides } = this;
    const node = this.nodes++;
    const at = 6 * node;
    if (to - from > LEAF) {
      const cut = this.cutBetween(from, to);
      const left = 6 * this.grow(from, cut);
      const right = 6 * (this.next[node] = this.grow(cut, to));
      for (let k = 0; k < 3; k++) {
        boxes[at + k] = Math.min(boxes[left + k], boxes[right + k]);
        boxes[at + 3 + k] = Math.max(boxes[left + 3 + k], boxes[right + 3 + k]);
      }
      return node;
    }
    this.next[node] = from;
    this.counts[node] = to - from;
    for (let k = 0; k < 3; k++) {
      let [low, high] = [Infinity, -Infinity];
      for (let i = 9 * from + k; i < 9 * to; i += 9) {
        low = Math.min(low, sides[i] + Math.min(0, sides[i + 3], sides[i + 6]));
        high = Math.max(high, sides[i] + Math.max(0, sides[i + 3], sides[i + 6]));
      }
      // Wider by what single precision may lose.
      const slack = 1e-6 * (1 + Math.max(-low, high));
      boxes[at + k] = low - slack;
      boxes[at + 3 + k] = high + slack;
    }
    return node;
  }

  /** Where the highest bit changes in which the codes of a run differ. */
  private cutBetween(from: number, to: number): number {
    const { codes } = this;
    if (codes[from] === codes[to - 1]) return (from + to) >> 1;
    const bit = 1 << (31 - Math.clz32(codes[from] ^ codes[to - 1]));
    let [low, high] = [from, to - 1];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (codes[middle] & bit) high = middle;
      else low = middle + 1;
    }
    return low;
  }

  /** Whether `meets` holds for a triangle; it is asked of all that lie within `reach` of the ray, and some more. */
  someNear(o: Vec3, d: Vec3, reach: number, meets: (corners: Vec3[]) => boolean): boolean {
    const { boxes, sides, stack, next, counts } = this;
    let top = this.nodes ? 1 : 0;
    stack[0] = 0;
    while (top--) {
      const node = stack[top];
      let enter = 0;
      let leave = Infinity;
      for (let k = 0; k < 3; k++) {
        // How far a disc square to the ray reaches along this axis.
        const wider = reach * Math.sqrt(Math.max(0, 1 - d[k] * d[k]));
        const low = (boxes[6 * node + k] - wider - o[k]) / (d[k] || 1e-30);
        const high = (boxes[6 * node + 3 + k] + wider - o[k]) / (d[k] || 1e-30);
        enter = Math.max(enter, Math.min(low, high));
        leave = Math.min(leave, Math.max(low, high));
      }
      if (enter > leave) continue;
      if (!counts[node]) {
        stack[top++] = node + 1;
        stack[top++] = next[node];
      }
      for (let i = 9 * next[node], end = i + 9 * counts[node]; i < end; i += 9) {
        const a: Vec3 = [sides[i], sides[i + 1], sides[i + 2]];
        const corner = (k: number): Vec3 => [a[0] + sides[k], a[1] + sides[k + 1], a[2] + sides[k + 2]];
        if (meets([a, corner(i + 3), corner(i + 6)])) return true;
      }
    }
    return false;
  }

  /**
   * How far along the unit vector `d` the first triangle lies between `near` and `far`; infinite when there
   * is none. With `each`, every one is told instead, and whether the ray enters the solid there.
   */
  cast(
    o: Vec3,
    d: Vec3,
    near: number,
    far: number,
    each?: (distance: number, enters: boolean) => void,
  ): number {
    const { boxes, sides, stack, entries, next, counts } = this;
    const [ox, oy, oz] = o;
    const [dx, dy, dz] = d;
    const [ix, iy, iz] = [1 / (dx || 1e-30), 1 / (dy || 1e-30), 1 / (dz || 1e-30)];
    const [sx, sy, sz] = [ix < 0 ? 3 : 0, iy < 0 ? 3 : 0, iz < 0 ? 3 : 0];
    let best = far;
    this.last = -1;
    const entry = (node: number): number => {
      const at = 6 * node;
      let enter = (boxes[at + sx] - ox) * ix;
      let leave = (boxes[at + 3 - sx] - ox) * ix;
      const y0 = (boxes[at + 1 + sy] - oy) * iy;
      const y1 = (boxes[at + 4 - sy] - oy) * iy;
      const z0 = (boxes[at + 2 + sz] - oz) * iz;
      const z1 = (boxes[at + 5 - sz] - oz) * iz;
      if (y0 > enter) enter = y0;
      if (z0 > enter) enter = z0;
      if (y1 < leave) leave = y1;
      if (z1 < leave) leave = z1;
      return enter <= leave && leave >= near ? enter : Infinity;
    };

    let top = this.nodes ? 1 : 0;
    stack[0] = entries[0] = 0;
    while (top--) {
      if (entries[top] > best) continue;
      const node = stack[top];
      if (!counts[node]) {
        const first = entry(node + 1);
        const second = entry(next[node]);
        // The nearer child goes on top.
        const isSecond = second < first;
        stack[top] = isSecond ? node + 1 : next[node];
        entries[top++] = isSecond ? first : second;
        stack[top] = isSecond ? next[node] : node + 1;
        entries[top++] = isSecond ? second : first;
        continue;
      }
      // Möller and Trumbore's test.
      for (let i = 9 * next[node], end = i + 9 * counts[node]; i < end; i += 9) {
        const px = dy * sides[i + 8] - dz * sides[i + 7];
        const py = dz * sides[i + 6] - dx * sides[i + 8];
        const pz = dx * sides[i + 7] - dy * sides[i + 6];
        const det = sides[i + 3] * px + sides[i + 4] * py + sides[i + 5] * pz;
        if (Math.abs(det) < 1e-14) continue;
        const tx = ox - sides[i];
        const ty = oy - sides[i + 1];
        const tz = oz - sides[i + 2];
        const u = (tx * px + ty * py + tz * pz) / det;
        if (u < -SIDE || u > 1 + SIDE) continue;
        const qx = ty * sides[i + 5] - tz * sides[i + 4];
        const qy = tz * sides[i + 3] - tx * sides[i + 5];
        const qz = tx * sides[i + 4] - ty * sides[i + 3];
        const v = (dx * qx + dy * qy + dz * qz) / det;
        if (v < -SIDE || u + v > 1 + SIDE) continue;
        const distance = (sides[i + 6] * qx + sides[i + 7] * qy + sides[i + 8] * qz) / det;
        if (distance <= near || distance >= best) continue;
        if (each) each(distance, det > 0);
        else {
          best = distance;
          this.last = i;
        }
      }
    }
    return best < far ? best : Infinity;
  }

  /** How squarely the last cast along `d` met its triangle: 1 head-on, 0 along its surface. */
  squareness(d: Vec3): number {
    const { sides, last } = this;
    if (last < 0) return 0;
    const side = (k: number): Vec3 => [sides[last + k], sides[last + k + 1], sides[last + k + 2]];
    return Math.abs(dot(norm(cross(side(3), side(6))), d));
  }
}
