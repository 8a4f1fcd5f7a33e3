// Which points lie in a solid, told by its triangles: for thousands of points, which the kernel would
// take seconds for. `holdsPoint` asks it of a single one.
import { cross, dot, len, scale, sub, type Vec3 } from '../../../../base/vec';
import type { TriMesh } from '../../../meshops';

// Looked at a little askew, so that no upright wall and no edge on a round place is in the way.
const LEAN = [0.0371, 0.0523];

/** So many points a gap between triangles may put on the wrong side. */
export const STRAYS = 2;

export class Skin {
  private readonly cells: number[][];
  private readonly low: [number, number];
  private readonly step: [number, number];
  private readonly side: number;
  private readonly flat: Float64Array;

  constructor(private readonly mesh: TriMesh) {
    const { pos, idx } = mesh;
    this.flat = new Float64Array((pos.length / 3) * 2);
    const [low, high] = [
      [Infinity, Infinity],
      [-Infinity, -Infinity],
    ];
    for (let v = 0; 3 * v < pos.length; v++)
      for (const i of [0, 1]) {
        const at = pos[3 * v + i] + LEAN[i] * pos[3 * v + 2];
        this.flat[2 * v + i] = at;
        low[i] = Math.min(low[i], at);
        high[i] = Math.max(high[i], at);
      }
    this.side = Math.max(1, Math.min(64, Math.round(Math.sqrt(idx.length / 6))));
    this.low = [low[0], low[1]];
    this.step = [0, 1].map(i => (high[i] - low[i]) / this.side || 1) as [number, number];
    this.cells = Array.from({ length: this.side ** 2 }, () => []);
    for (let t = 0; t < idx.length; t += 3) this.enter(t);
  }

  private enter(t: number): void {
    const [from, to] = [Math.min, Math.max].map(pick =>
      [0, 1].map(i => this.column(pick(...[0, 1, 2].map(k => this.flat[2 * this.mesh.idx[t + k] + i])), i)),
    );
    for (let x = from[0]; x <= to[0]; x++)
      for (let y = from[1]; y <= to[1]; y++) this.cells[x * this.side + y].push(t);
  }

  private column(at: number, i: number): number {
    const n = Math.floor((at - this.low[i]) / this.step[i]);
    return Math.max(0, Math.min(this.side - 1, n));
  }

  has(p: Vec3): boolean {
    return this.turnsAround(p) % 2 !== 0;
  }

  /**
   * How often the skin closes around a point: once inside a sound solid, else it runs through itself there. Seen from
   * below it is as often the other way round, unless a triangle is missing.
   */
  turnsAround([x, y, z]: Vec3, fromBelow = false): number {
    const [u, v] = [x + LEAN[0] * z, y + LEAN[1] * z];
    const [i, j] = [(u - this.low[0]) / this.step[0], (v - this.low[1]) / this.step[1]];
    if (!(i >= 0 && j >= 0 && i <= this.side && j <= this.side)) return 0;
    const { flat } = this;
    const { pos, idx } = this.mesh;
    let turns = 0;
    for (const t of this.cells[this.column(u, 0) * this.side + this.column(v, 1)]) {
      // Written out, as it runs millions of times.
      const a = idx[t];
      const b = idx[t + 1];
      const c = idx[t + 2];
      const ax = flat[2 * a] - u;
      const ay = flat[2 * a + 1] - v;
      const bx = flat[2 * b] - u;
      const by = flat[2 * b + 1] - v;
      const wc = ax * by - ay * bx;
      const cx = flat[2 * c] - u;
      const cy = flat[2 * c + 1] - v;
      const wa = bx * cy - by * cx;
      const isLeft = wc > 0 || (wc === 0 && isPast(ax, ay, bx, by));
      if (isLeft !== (wa > 0 || (wa === 0 && isPast(bx, by, cx, cy)))) continue;
      const wb = cx * ay - cy * ax;
      if (isLeft !== (wb > 0 || (wb === 0 && isPast(cx, cy, ax, ay)))) continue;
      const height = (wa * pos[3 * a + 2] + wb * pos[3 * b + 2] + wc * pos[3 * c + 2]) / (wa + wb + wc);
      if (height > z !== fromBelow) turns += isLeft ? 1 : -1;
    }
    return turns;
  }

  /**
   * Whether a point lies where two solids still lie in each other, as one, or in a part that is inside out: the kernel
   * calls what two share inside, and what is inside out outside.
   */
  isAskew(p: Vec3): boolean {
    const turns = this.turnsAround(p);
    return turns > 1 || (turns < 0 && turns === -this.turnsAround(p, true));
  }

  /** Whether a point lies nearer to the skin than `reach`. */
  isNear(p: Vec3, reach: number): boolean {
    const at = [0, 1].map(i => p[i] + LEAN[i] * p[2]);
    // Leaning lines are a little farther apart than they are square to themselves.
    const [from, to] = [-1.01, 1.01].map(side => at.map((v, i) => this.column(v + side * reach, i)));
    for (let x = from[0]; x <= to[0]; x++)
      for (let y = from[1]; y <= to[1]; y++)
        for (const t of this.cells[x * this.side + y])
          if (distanceTo(p, this.corner(t), this.corner(t + 1), this.corner(t + 2), reach) < reach)
            return true;
    return false;
  }

  private corner(i: number): Vec3 {
    const { pos, idx } = this.mesh;
    const at = 3 * idx[i];
    return [pos[at], pos[at + 1], pos[at + 2]];
  }

  /** About so many points, spread evenly over the skin, with its normals. */
  points(count: number): { p: Vec3; n: Vec3 }[] {
    const sides = Array.from({ length: this.mesh.idx.length / 3 }, (_, i) => {
      const a = this.corner(3 * i);
      const [u, v] = [sub(this.corner(3 * i + 1), a), sub(this.corner(3 * i + 2), a)];
      const normal = cross(u, v);
      return { a, u, v, normal, twice: len(normal) };
    }).filter(({ twice }) => twice > 0);
    const each = sides.reduce((sum, { twice }) => sum + twice, 0) / count;
    const points: { p: Vec3; n: Vec3 }[] = [];
    let [owed, s, r] = [0.5, 0.5, 0.5];
    for (const { a, u, v, normal, twice } of sides)
      for (owed += twice / each; owed >= 1; owed--) {
        [s, r] = [(s + 0.7548776662) % 1, (r + 0.569840291) % 1];
        const [along, across] = s + r > 1 ? [1 - s, 1 - r] : [s, r];
        const p = a.map((at, i) => at + along * u[i] + across * v[i]) as Vec3;
        points.push({ p, n: scale(normal, 1 / twice) });
      }
    return points;
  }
}

/**
 * On which side of an edge a point counts that lies just on it: as if it lay a trifle farther on. Of the triangles that
 * meet there, their common edge running to and fro, it is then in one.
 */
const isPast = (ax: number, ay: number, bx: number, by: number) => (ay === by ? bx > ax : ay > by);

/** From a point to a triangle; anything above `reach` when it is farther than that. */
function distanceTo(p: Vec3, a: Vec3, b: Vec3, c: Vec3, reach: number): number {
  for (let i = 0; i < 3; i++)
    if (p[i] < Math.min(a[i], b[i], c[i]) - reach || p[i] > Math.max(a[i], b[i], c[i]) + reach)
      return Infinity;
  const n = cross(sub(b, a), sub(c, a));
  const corners = [a, b, c];
  const beside = corners.some((q, i) => dot(cross(sub(corners[(i + 1) % 3], q), sub(p, q)), n) < 0);
  if (!beside) return Math.abs(dot(sub(p, a), n)) / (len(n) || 1);
  return Math.min(...corners.map((q, i) => toSegment(p, q, corners[(i + 1) % 3])));
}

function toSegment(p: Vec3, a: Vec3, b: Vec3): number {
  const [way, to] = [sub(b, a), sub(p, a)];
  const t = Math.max(0, Math.min(1, dot(to, way) / (dot(way, way) || 1)));
  return len(sub(to, scale(way, t)));
}
