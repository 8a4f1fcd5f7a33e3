// The drop-cutter for a part that turns about X: how near to the axis a ball comes, at any place and angle,
// before it or its shank touches the part's triangles.
import { clamp } from '../../../base/numbers';
import type { Vec2 } from '../../../base/vec';
import { TAU } from '../../../base/vec2';
import { cornersOf, type TriMesh } from '../../meshops/mesh';
import type { MillShape } from '../tools';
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
  private readonly shape: MillShape;
  /** The triangle of the last contact is likely that of the next, and rules most others out. */
  private last = 0;
  /** A triangle as it lies when an angle is up. */
  private readonly turned = new Float64Array(TURNED);

  constructor(
    meshes: TriMesh[],
    private readonly box: Box,
    centre: Vec2,
    private readonly r: number,
  ) {
    this.shape = { radius: r, corner: r };
    const triangles = meshes.flatMap(mesh => trianglesAbout(mesh, centre)).sort((a, b) => b[FAR] - a[FAR]);
    const length = box.max[0] - box.min[0];
    this.size = Math.max(r / 2, length / 500);
    this.sectors = clamp(Math.round((TAU * triangles[0][FAR]) / r), 8, 120);
    const slices = Math.floor(length / this.size) + 1;
    this.bins = Array.from({ length: slices * this.sectors }, () => []);
    this.data = new Float64Array(STRIDE * triangles.length);
    triangles.forEach((triangle, t) => {
      this.data.set(triangle, STRIDE * t);
      this.file(triangle, STRIDE * t);
    });
  }

  /** The distance of the ball's centre from the axis; the ball's radius where it touches nothing. */
  at(x: number, angle: number): number {
    const { data, r } = this;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    let tip = this.rests(this.last, x, cos, sin, 0);
    for (const t of this.bins[this.slice(x) * this.sectors + this.sector(angle)]) {
      if (data[t + FAR] <= tip) break;
      const round = data[t + BALL + 3];
      const along = data[t + BALL] - x;
      const aside = data[t + BALL + 1] * sin - data[t + BALL + 2] * cos;
      const off = Math.max(0, Math.sqrt(along * along + aside * aside) - round);
      const top = data[t + BALL + 1] * cos + data[t + BALL + 2] * sin + round;
      if (off > r || top - (off * off) / (2 * r) <= tip) continue;
      const higher = this.rests(t, x, cos, sin, tip);
      if (higher > tip) [tip, this.last] = [higher, t];
    }
    return tip + r;
  }

  private slice(x: number): number {
    const [from, to] = [this.box.min[0], this.box.max[0]];
    return Math.floor((clamp(x, from, to) - from) / this.size);
  }

  private sector(angle: number): number {
    const k = Math.floor((angle / TAU) * this.sectors) % this.sectors;
    return k < 0 ? k + this.sectors : k;
  }

  /** Into every bin from which the ball can reach it; the farthest come first. */
  private file(d: number[], t: number): void {
    const { r, sectors } = this;
    const [from, reach] = anglesOf(d, r);
    const first = this.sector(from);
    const count = Math.min(sectors, Math.floor((reach / TAU) * sectors) + 2);
    const last = this.slice(Math.max(d[0], d[3], d[6]) + r);
    for (let slice = this.slice(Math.min(d[0], d[3], d[6]) - r); slice <= last; slice++)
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

function trianglesAbout(mesh: TriMesh, [cy, cz]: Vec2): number[][] {
  return Array.from({ length: mesh.idx.length / 3 }, (_, t) => {
    const corners = cornersOf(mesh, t).map(([x, y, z]) => [x, y - cy, z - cz]);
    const middle = [0, 1, 2].map(i => (corners[0][i] + corners[1][i] + corners[2][i]) / 3);
    const round = Math.max(...corners.map(p => Math.hypot(...p.map((at, i) => at - middle[i]))));
    const far = Math.max(...corners.map(([, y, z]) => Math.hypot(y, z)));
    return [...corners.flat(), ...triangleNormal(mesh, t), ...middle, round, far];
  });
}

/** The first angle at which a ball can touch a triangle, and how far it can turn from there. */
function anglesOf(d: number[], r: number): [from: number, reach: number] {
  const corners = [0, 3, 6].map((k): Vec2 => [d[k + 1], d[k + 2]]);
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
