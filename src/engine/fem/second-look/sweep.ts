// Most round faces run on unchanged: straight along an axis of the mesh, or round one, as at the step of a shaft.
import { dot, type Vec2, type Vec3 } from '../../../base/vec';
import { cornersOf, type TriMesh, triNormal } from '../../meshops/mesh';

/** Places seen from a face that runs on: two across it, and how far along in mm. */
export interface Sweep {
  /** Writes the place of a point. */
  into(x: number, y: number, z: number, out: Vec3): void;
  pointAt(place: Vec3): Vec3;
  /** The directions of the three at a place, which are at right angles. */
  waysAt(along: number): [Vec3, Vec3, Vec3];
  /** Once round; 0 for a face that ends. */
  round: number;
}

/** How far a normal may lean along the way, and one of a facet may miss the axis in parts of the radius. */
const [LEAN, MISS] = [0.02, 0.1];
/** mm, between the ends of an edge that runs round an axis. */
const LEVEL = 1e-4;

function straight(axis: number): Sweep {
  const [u, v] = [(axis + 1) % 3, (axis + 2) % 3];
  const ways = [u, v, axis].map(q => [0, 0, 0].with(q, 1) as Vec3) as [Vec3, Vec3, Vec3];
  return {
    into: (x, y, z, out) => {
      const p = [x, y, z];
      [out[0], out[1], out[2]] = [p[u], p[v], p[axis]];
    },
    pointAt: place => [0, 1, 2].map(q => place[[u, v, axis].indexOf(q)]) as Vec3,
    waysAt: () => ways,
    round: 0,
  };
}

/** `radius` is where a millimetre along is one. */
function turning(axis: number, [cu, cv]: Vec2, radius: number): Sweep {
  const [u, v] = [(axis + 1) % 3, (axis + 2) % 3];
  const vector = (a: number, b: number, c: number) => {
    const out: Vec3 = [0, 0, 0];
    [out[u], out[v], out[axis]] = [a, b, c];
    return out;
  };
  return {
    into: (x, y, z, out) => {
      const p = [x, y, z];
      const [a, b] = [p[u] - cu, p[v] - cv];
      [out[0], out[1], out[2]] = [Math.hypot(a, b), p[axis], -radius * Math.atan2(b, a)];
    },
    pointAt: ([r, high, along]) => {
      const angle = -along / radius;
      return vector(cu + r * Math.cos(angle), cv + r * Math.sin(angle), high);
    },
    waysAt: along => {
      const [c, s] = [Math.cos(-along / radius), Math.sin(-along / radius)];
      return [vector(c, s, 0), vector(0, 0, 1), vector(s, -c, 0)];
    },
    round: 2 * Math.PI * radius,
  };
}

/** Where the axis of a turned face stands: it is as far from both ends of an edge that runs round it. */
function centreOf(corners: Vec3[][], q: number): Vec2 | null {
  const [u, v] = [(q + 1) % 3, (q + 2) % 3];
  let [uu, uv, vv, ru, rv] = [0, 0, 0, 0, 0];
  for (const triangle of corners)
    for (const [k, a] of triangle.entries()) {
      const b = triangle[(k + 1) % 3];
      if (Math.abs(a[q] - b[q]) > LEVEL) continue;
      const [x, y] = [a[u] - b[u], a[v] - b[v]];
      const reach = (a[u] ** 2 + a[v] ** 2 - b[u] ** 2 - b[v] ** 2) / 2;
      uu += x * x;
      uv += x * y;
      vv += y * y;
      ru += x * reach;
      rv += y * reach;
    }
  const size = uu * vv - uv * uv;
  return size > 1e-3 * (uu + vv) ** 2 ? [(ru * vv - rv * uv) / size, (rv * uu - ru * uv) / size] : null;
}

/** How some triangles of a body run on; null where they do neither. */
export function sweepOf(body: TriMesh, triangles: number[]): Sweep | null {
  const normals = triangles.map(t => triNormal(body.pos, body.idx, t));
  const axis = [0, 1, 2].find(q => normals.every(normal => Math.abs(normal[q]) < LEAN));
  if (axis !== undefined) return straight(axis);
  const corners = triangles.map(t => cornersOf(body, t));
  for (const q of [0, 1, 2]) {
    const centre = centreOf(corners, q);
    if (!centre) continue;
    const [u, v] = [(q + 1) % 3, (q + 2) % 3];
    const spokes = corners.map(([a, b, c]) => [u, v].map((p, k) => (a[p] + b[p] + c[p]) / 3 - centre[k]));
    const isTurned = spokes.every(([x, y], n) => Math.abs(normals[n][v] * x - normals[n][u] * y) < MISS * Math.hypot(x, y)); // biome-ignore format: one test
    if (isTurned)
      return turning(q, centre, spokes.reduce((sum, spoke) => sum + Math.hypot(...spoke), 0) / spokes.length);
  }
  return null;
}

/** Whether all of the surface near a face runs on with it, between two places along the way. */
export function runsOn(
  body: TriMesh,
  sweep: Sweep,
  low: number[],
  high: number[],
  [from, to]: number[],
): boolean {
  const place: Vec3 = [0, 0, 0];
  const slack = 1e-3 * (to - from);
  for (let t = 0; t < body.idx.length / 3; t++) {
    const normal = triNormal(body.pos, body.idx, t).slice(0, 3) as Vec3;
    const [least, most] = [[Infinity, Infinity, Infinity], [-Infinity, -Infinity, -Infinity]]; // biome-ignore format: a pair
    const corners = cornersOf(body, t);
    const middle = corners[0].map((p, q) => (p + corners[1][q] + corners[2][q]) / 3);
    sweep.into(middle[0], middle[1], middle[2], place);
    if (Math.abs(dot(normal, sweep.waysAt(place[2])[2])) < 0.1) continue;
    for (const corner of corners) {
      sweep.into(...corner, place);
      for (let q = 0; q < 3; q++) {
        least[q] = Math.min(least[q], place[q]);
        most[q] = Math.max(most[q], place[q]);
      }
    }
    if (low.some((at, q) => most[q] <= at) || high.some((at, q) => least[q] >= at)) continue;
    if (sweep.round || (most[2] > from + slack && least[2] < to - slack)) return false;
  }
  return true;
}
