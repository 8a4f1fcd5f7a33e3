// The drop-cutter for a part that turns about X: how near to the axis an end mill comes, at any place and
// angle, before it touches the part's triangles.
import { clamp } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { TAU } from '../../../base/vec2';
import type { TriMesh } from '../../meshops/mesh';
import { type MillShape, riseAt } from '../tools';
import type { Box } from '../types';
import { restsOn, STRIDE as TURNED } from './drop-cutter';
import { triangleNormal } from './outlines';
import { segmentDistance } from './regions';

/** Three corners and the normal, with Y and Z from the axis; a ball round all of it; and how far it is from the axis. */
const STRIDE = 17;
const [BALL, FAR] = [12, 16];
/** A triangle that stands more upright than this is touched by the edges that it shares. */
const UPRIGHT = 1e-5;

export class TurnedCutter {
  private readonly data: Float64Array;
  private readonly bins: number[][];
  private readonly size: number;
  private readonly sectors: number;
  /** The triangle of the last contact is likely that of the next, and rules most others out. */
  private last = 0;
  /** A triangle as it lies when an angle is up. */
  private readonly turned = new Float64Array(TURNED);

  constructor(
    meshes: TriMesh[],
    private readonly box: Box,
    centre: Vec2,
    private readonly shape: MillShape,
  ) {
    const count = meshes.reduce((sum, { idx }) => sum + idx.length / 3, 0);
    const data = new Float64Array(STRIDE * count);
    let end = 0;
    for (const mesh of meshes)
      for (let t = 0; t < mesh.idx.length / 3; t++, end += STRIDE) writeTriangle(data, end, mesh, t, centre);
    this.data = data;
    const order = Uint32Array.from({ length: count }, (_, t) => STRIDE * t);
    order.sort((a, b) => data[b + FAR] - data[a + FAR]);
    const length = box.max[0] - box.min[0];
    this.size = Math.max(shape.radius / 2, length / 500);
    this.sectors = clamp(Math.round((TAU * data[order[0] + FAR]) / shape.radius), 8, 120);
    const slices = Math.floor(length / this.size) + 1;
    this.bins = Array.from({ length: slices * this.sectors }, () => []);
    for (const t of order) this.file(t);
  }

  /** The distance of the tip from the axis; 0 where the tool touches nothing. */
  at(x: number, angle: number): number {
    const { data, shape } = this;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    let tip = this.rests(this.last, x, cos, sin, 0);
    for (const t of this.bins[this.slice(x) * this.sectors + this.sector(angle)]) {
      if (data[t + FAR] <= tip) break;
      const [y, z, round] = [data[t + BALL + 1], data[t + BALL + 2], data[t + BALL + 3]];
      const top = y * cos + z * sin + round;
      if (top <= tip) continue;
      const along = data[t + BALL] - x;
      const aside = y * sin - z * cos;
      const off = along * along + aside * aside;
      if (off > (shape.radius + round) ** 2) continue;
      if (top - riseAt(shape, Math.sqrt(off) - round) <= tip) continue;
      const higher = this.rests(t, x, cos, sin, tip);
      if (higher > tip) [tip, this.last] = [higher, t];
    }
    return tip;
  }

  private slice(x: number): number {
    const [from, to] = [this.box.min[0], this.box.max[0]];
    return Math.floor((clamp(x, from, to) - from) / this.size);
  }

  private sector(angle: number): number {
    const k = Math.floor((angle / TAU) * this.sectors) % this.sectors;
    return k < 0 ? k + this.sectors : k;
  }

  /** Into every bin from which the tool can reach it; the farthest come first. */
  private file(t: number): void {
    const { data: d, sectors } = this;
    const r = this.shape.radius;
    const [from, reach] = anglesOf(d, t, r);
    const first = this.sector(from);
    const count = Math.min(sectors, Math.floor((reach / TAU) * sectors) + 2);
    const last = this.slice(Math.max(d[t], d[t + 3], d[t + 6]) + r);
    for (let slice = this.slice(Math.min(d[t], d[t + 3], d[t + 6]) - r); slice <= last; slice++)
      for (let k = 0; k < count; k++) this.bins[slice * sectors + ((first + k) % sectors)].push(t);
  }

  private rests(t: number, x: number, cos: number, sin: number, tip: number): number {
    const { data, turned: d } = this;
    // The normal is turned as the corners are.
    for (let k = 0; k < 12; k += 3) {
      const [y, z] = [data[t + k + 1], data[t + k + 2]];
      d[k] = data[t + k];
      d[k + 1] = y * sin - z * cos;
      d[k + 2] = y * cos + z * sin;
    }
    if (Math.abs(d[11]) < UPRIGHT) return tip;
    if (d[11] < 0) for (let k = 9; k < 12; k++) d[k] = -d[k];
    d[12] = Math.min(d[0], d[3], d[6]);
    d[13] = Math.min(d[1], d[4], d[7]);
    d[14] = Math.max(d[0], d[3], d[6]);
    d[15] = Math.max(d[1], d[4], d[7]);
    d[16] = Math.max(d[2], d[5], d[8]);
    return restsOn(d, 0, this.shape, x, 0, tip);
  }
}

function writeTriangle(d: Float64Array, at: number, mesh: TriMesh, t: number, [cy, cz]: Vec2): void {
  const { pos, idx } = mesh;
  const ball = at + BALL;
  for (let k = 0; k < 3; k++) {
    const [v, corner] = [3 * idx[3 * t + k], at + 3 * k];
    d[corner] = pos[v];
    d[corner + 1] = pos[v + 1] - cy;
    d[corner + 2] = pos[v + 2] - cz;
    for (let i = 0; i < 3; i++) d[ball + i] += d[corner + i] / 3;
    d[at + FAR] = Math.max(d[at + FAR], Math.sqrt(d[corner + 1] ** 2 + d[corner + 2] ** 2));
  }
  for (let corner = at; corner < at + 9; corner += 3) {
    const [x, y, z] = [d[corner] - d[ball], d[corner + 1] - d[ball + 1], d[corner + 2] - d[ball + 2]];
    d[ball + 3] = Math.max(d[ball + 3], Math.sqrt(x * x + y * y + z * z));
  }
  d.set(triangleNormal(mesh, t), at + 9);
}

/** The first angle at which a tool can touch a triangle, and how far it can turn from there. */
function anglesOf(d: Float64Array, t: number, r: number): [from: number, reach: number] {
  const corners = [t, t + 3, t + 6].map((k): Vec2 => [d[k + 1], d[k + 2]]);
  const near = Math.min(...corners.map((p, k) => segmentDistance(0, 0, p, corners[(k + 1) % 3])));
  const first = Math.atan2(corners[0][1], corners[0][0]);
  const angles = corners.map(([y, z]) => {
    const off = Math.atan2(z, y) - first;
    return off - TAU * Math.round(off / TAU);
  });
  const [from, to] = [Math.min(...angles), Math.max(...angles)];
  // One that the axis goes through is seen from everywhere.
  if (near <= r || to - from >= TAU / 2) return [0, TAU];
  const beside = Math.asin(r / near);
  return [first + from - beside, to - from + 2 * beside];
}
