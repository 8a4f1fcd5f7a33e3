// The triangle mesh, and what can be told of it triangle by triangle.
import type { Mat4, Vec3 } from '../../base/vec';

/** Corners as x, y, z, one after another, and three of them for each triangle, counter-clockwise from outside. */
export interface TriMesh {
  pos: Float64Array;
  idx: Uint32Array;
}

/** The numbers of some triangles of a mesh. */
export type Triangles = ArrayLike<number> & Iterable<number>;

export const triangleCount = ({ idx }: TriMesh): number => idx.length / 3;

export const allTriangles = (idx: Uint32Array): Uint32Array =>
  new Uint32Array(idx.length / 3).map((_, t) => t);

/** The entry of `idx` that follows one within its triangle. */
export const nextCorner = (corner: number): number => (corner % 3 === 2 ? corner - 2 : corner + 1);

export const triangleOf = (corner: number): number => (corner / 3) | 0;

export const vertexAt = (pos: Float64Array, v: number): Vec3 => [pos[3 * v], pos[3 * v + 1], pos[3 * v + 2]];

export const cornersOf = ({ pos, idx }: TriMesh, t: number): [Vec3, Vec3, Vec3] => [
  vertexAt(pos, idx[3 * t]),
  vertexAt(pos, idx[3 * t + 1]),
  vertexAt(pos, idx[3 * t + 2]),
];

/** Writes (b - a) x (c - a) of three vertices to `out`, and gives its length. */
export function crossInto(out: Float64Array, pos: Float64Array, a: number, b: number, c: number): number {
  const ux = pos[3 * b] - pos[3 * a];
  const uy = pos[3 * b + 1] - pos[3 * a + 1];
  const uz = pos[3 * b + 2] - pos[3 * a + 2];
  const vx = pos[3 * c] - pos[3 * a];
  const vy = pos[3 * c + 1] - pos[3 * a + 1];
  const vz = pos[3 * c + 2] - pos[3 * a + 2];
  const x = (out[0] = uy * vz - uz * vy);
  const y = (out[1] = uz * vx - ux * vz);
  const z = (out[2] = ux * vy - uy * vx);
  return Math.sqrt(x * x + y * y + z * z);
}

const crossed = new Float64Array(3);

/** The unit normal and the area; all zero for a triangle that is a line. */
export function triNormal(pos: Float64Array, idx: Uint32Array, t: number): [...Vec3, area: number] {
  const twice = crossInto(crossed, pos, idx[3 * t], idx[3 * t + 1], idx[3 * t + 2]);
  return twice ? [crossed[0] / twice, crossed[1] / twice, crossed[2] / twice, twice / 2] : [0, 0, 0, 0];
}

export function meshArea({ pos, idx }: TriMesh): number {
  let twice = 0;
  for (let i = 0; i < idx.length; i += 3) twice += crossInto(crossed, pos, idx[i], idx[i + 1], idx[i + 2]);
  return twice / 2;
}

/** Negative for triangles that face inwards. */
export function meshVolume({ pos, idx }: TriMesh, triangles: Triangles = allTriangles(idx)): number {
  const origin = 3 * idx[3 * triangles[0]];
  let six = 0;
  for (const t of triangles) {
    const a = idx[3 * t];
    crossInto(crossed, pos, a, idx[3 * t + 1], idx[3 * t + 2]);
    for (let k = 0; k < 3; k++) six += crossed[k] * (pos[3 * a + k] - pos[origin + k]);
  }
  return six / 6;
}

export function meshBounds({ pos, idx }: TriMesh): [min: Vec3, max: Vec3] {
  const min: Vec3 = [Infinity, Infinity, Infinity];
  const max: Vec3 = [-Infinity, -Infinity, -Infinity];
  for (const v of idx)
    for (let k = 0; k < 3; k++) {
      if (pos[3 * v + k] < min[k]) min[k] = pos[3 * v + k];
      if (pos[3 * v + k] > max[k]) max[k] = pos[3 * v + k];
    }
  return [min, max];
}

export function cornersOfSome(idx: Uint32Array, triangles: Triangles): Uint32Array {
  const some = new Uint32Array(3 * triangles.length);
  for (let i = 0; i < some.length; i++) some[i] = idx[3 * triangles[triangleOf(i)] + (i % 3)];
  return some;
}

/** Without the vertices that no triangle uses; the others are numbered in the order of their first use. */
export function compact({ pos, idx }: TriMesh): TriMesh {
  const numbers = new Map<number, number>();
  const used = new Float64Array(Math.min(pos.length, 3 * idx.length));
  const corners = idx.map(v => {
    let number = numbers.get(v);
    if (number === undefined) {
      numbers.set(v, (number = numbers.size));
      for (let k = 0; k < 3; k++) used[3 * number + k] = pos[3 * v + k];
    }
    return number;
  });
  return { pos: used.slice(0, 3 * numbers.size), idx: corners };
}

export const subMesh = ({ pos, idx }: TriMesh, triangles: Triangles): TriMesh =>
  compact({ pos, idx: cornersOfSome(idx, triangles) });

/** Turns one triangle over, in place. */
export function turnOver(idx: Uint32Array, t: number): void {
  const second = idx[3 * t + 1];
  idx[3 * t + 1] = idx[3 * t + 2];
  idx[3 * t + 2] = second;
}

export function flipped({ pos, idx }: TriMesh, triangles: Triangles = allTriangles(idx)): TriMesh {
  const turned = idx.slice();
  for (const t of triangles) turnOver(turned, t);
  return { pos, idx: turned };
}

/** A mirror image would be inside out, so its triangles are turned over. */
export function transformed({ pos, idx }: TriMesh, m: Mat4): TriMesh {
  const moved = new Float64Array(pos.length);
  for (let i = 0; i < pos.length; i += 3)
    for (let k = 0; k < 3; k++)
      moved[i + k] = m[4 * k] * pos[i] + m[4 * k + 1] * pos[i + 1] + m[4 * k + 2] * pos[i + 2] + m[4 * k + 3];
  const determinant =
    m[0] * (m[5] * m[10] - m[6] * m[9]) -
    m[1] * (m[4] * m[10] - m[6] * m[8]) +
    m[2] * (m[4] * m[9] - m[5] * m[8]);
  return determinant < 0 ? flipped({ pos: moved, idx }) : { pos: moved, idx };
}
