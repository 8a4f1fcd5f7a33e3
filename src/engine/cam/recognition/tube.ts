// What a hole's own width meets on its way through the bodies: their surface inside an upright tube.
import type { Vec2, Vec3 } from '../../../base/vec';
import type { TriMesh } from '../../meshops/mesh';
import type { RecognizedHole } from '../types';

export type Round = Pick<RecognizedHole, 'x' | 'y' | 'dia'>;
type Triangle = [Vec3, Vec3, Vec3];
/** With the heights between which it lies in the tube; its corners are relative to the axis. */
type Piece = { triangle: Triangle; low: number; high: number; level: boolean; steep: boolean };

/** A hole's own wall, of triangles that cut its corners a little, lies outside its tube. */
const SKIN = 0.03;
const SAME = 0.02;

export class Tube {
  readonly pieces: Piece[] = [];

  constructor(
    readonly x: number,
    readonly y: number,
    readonly r: number,
  ) {}

  add(corners: Triangle): void {
    const triangle = corners.map(([x, y, z]) => [x - this.x, y - this.y, z]) as Triangle;
    const [[, , z], [, , z1], [, , z2]] = triangle;
    if (z === z1 && z === z2) {
      this.pieces.push({ triangle, low: z, high: z, level: true, steep: false });
      return;
    }
    const high = restOn(triangle, this.r, 0);
    if (high === -Infinity) return;
    const turned = triangle.map(([x, y, h]) => [x, y, -h]) as Triangle;
    const [gx, gy] = slopeOf(triangle) ?? [Infinity, 0];
    const slope = Math.hypot(gx, gy);
    this.pieces.push({
      triangle,
      low: -restOn(turned, this.r, 0),
      high,
      level: slope < 0.01,
      steep: slope > 1.7,
    });
  }

  between(from: number, to: number): Piece[] {
    return this.pieces.filter(({ low, high }) => high > from + SAME && low < to - SAME);
  }

  isClear(from: number, to: number): boolean {
    return !this.between(from, to).length;
  }

  /** Where a tool ends that is lowered from `z`: its underside rises by `slope` from its tip. */
  restUnder(z: number, slope = 0, r = this.r): number {
    const under = this.pieces.filter(({ high }) => high < z + SAME);
    return Math.max(-Infinity, ...under.map(({ triangle }) => restOn(triangle, Math.min(r, this.r), slope)));
  }

  /** Whether a level floor, or a part of one, lies at that height. */
  hasFloor(z: number): boolean {
    return this.pieces.some(({ level, high }) => level && Math.abs(high - z) < SAME);
  }
}

export function tubesOf(meshes: TriMesh[], holes: Round[]): Tube[] {
  const tubes = holes.map(({ x, y, dia }) => new Tube(x, y, dia / 2 - SKIN));
  const inRow = tubes.toSorted((a, b) => a.x - b.x);
  const widest = Math.max(0, ...tubes.map(({ r }) => r));
  for (const { pos, idx } of meshes)
    for (let t = 0; t < idx.length; t += 3) {
      const [a, b, c] = [3 * idx[t], 3 * idx[t + 1], 3 * idx[t + 2]];
      const [x0, x1] = [Math.min(pos[a], pos[b], pos[c]), Math.max(pos[a], pos[b], pos[c])];
      const [y0, y1] = [
        Math.min(pos[a + 1], pos[b + 1], pos[c + 1]),
        Math.max(pos[a + 1], pos[b + 1], pos[c + 1]),
      ];
      for (let k = firstWith(inRow, x0 - widest); k < inRow.length && inRow[k].x < x1 + widest; k++) {
        const { x, y, r } = inRow[k];
        if (x < x0 - r || x > x1 + r || y < y0 - r || y > y1 + r) continue;
        if (!reaches(pos, a, b, c, inRow[k])) continue;
        const corner = (v: number): Vec3 => [pos[v], pos[v + 1], pos[v + 2]];
        inRow[k].add([corner(a), corner(b), corner(c)]);
      }
    }
  return tubes;
}

/** Whether a triangle comes into a tube, as seen from above. Asked for every pair of them. */
function reaches(pos: TriMesh['pos'], a: number, b: number, c: number, { x, y, r }: Tube): boolean {
  let [left, right] = [false, false];
  const isNear = (p: number, q: number) => {
    const [px, py] = [x - pos[p], y - pos[p + 1]];
    const [ux, uy] = [pos[q] - pos[p], pos[q + 1] - pos[p + 1]];
    if (ux * py > uy * px) left = true;
    else right = true;
    const part = Math.max(0, Math.min(1, (ux * px + uy * py) / (ux * ux + uy * uy || 1)));
    return (px - part * ux) ** 2 + (py - part * uy) ** 2 <= r * r;
  };
  return isNear(a, b) || isNear(b, c) || isNear(c, a) || left !== right;
}

/** By bisection. */
function firstWith(inRow: Tube[], x: number): number {
  let from = 0;
  for (let to = inRow.length; from < to; ) {
    const middle = (from + to) >> 1;
    if (inRow[middle].x < x) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** How far a triangle rises along X and Y; null for an upright one. */
function slopeOf([a, b, c]: Triangle): Vec2 | null {
  const [ux, uy, uz] = [b[0] - a[0], b[1] - a[1], b[2] - a[2]];
  const [vx, vy, vz] = [c[0] - a[0], c[1] - a[1], c[2] - a[2]];
  const area = ux * vy - uy * vx;
  if (Math.abs(area) < 1e-12) return null;
  return [(uz * vy - vz * uy) / area, (vz * ux - uz * vx) / area];
}

function heightOn(triangle: Triangle, [x, y]: Vec2): number {
  const [[ax, ay, az]] = triangle;
  const [gx, gy] = slopeOf(triangle) ?? [0, 0];
  return az + gx * (x - ax) + gy * (y - ay);
}

function covers([a, b, c]: Triangle, [x, y]: Vec2): boolean {
  const side = (p: Vec3, q: Vec3) => (q[0] - p[0]) * (y - p[1]) - (q[1] - p[1]) * (x - p[0]);
  const sides = [side(a, b), side(b, c), side(c, a)];
  return sides.every(one => one >= -1e-12) || sides.every(one => one <= 1e-12);
}

/** The height of the tip of a cone about Z that rests on a triangle; minus infinity where it passes by. */
function restOn(triangle: Triangle, r: number, slope: number): number {
  const way = slopeOf(triangle);
  if (way) {
    const rise = Math.hypot(...way);
    // On a plane steeper than the cone it is the rim that touches, else the tip.
    const far = rise > slope + 1e-12 ? r : 0;
    const at: Vec2 = far ? [(way[0] * far) / rise, (way[1] * far) / rise] : [0, 0];
    if (covers(triangle, at)) return heightOn(triangle, at) - slope * far;
  }
  const [a, b, c] = triangle;
  return Math.max(restOnEdge(a, b, r, slope), restOnEdge(b, c, r, slope), restOnEdge(c, a, r, slope));
}

function restOnEdge(a: Vec3, b: Vec3, r: number, slope: number): number {
  const [ux, uy] = [b[0] - a[0], b[1] - a[1]];
  const length = Math.hypot(ux, uy);
  if (length < 1e-9) {
    const far = Math.hypot(a[0], a[1]);
    return far <= r ? Math.max(a[2], b[2]) - slope * far : -Infinity;
  }
  // Places on the edge count from the one nearest to the axis.
  const aside = Math.abs(a[0] * uy - a[1] * ux) / length;
  if (aside > r) return -Infinity;
  const foot = -(a[0] * ux + a[1] * uy) / length;
  const half = Math.sqrt(r * r - aside * aside);
  const [from, to] = [Math.max(-half, -foot), Math.min(half, length - foot)];
  if (from > to) return -Infinity;
  const rise = (b[2] - a[2]) / length;
  const best =
    Math.abs(rise) < slope ? (aside * rise) / Math.sqrt(slope * slope - rise * rise) : rise * Infinity || 0;
  const s = Math.max(from, Math.min(to, best));
  return a[2] + rise * (foot + s) - slope * Math.hypot(aside, s);
}
