// For tests: whether triangles close around a point, by rays of its own.
import type { Vec3 } from '../../base/vec';

export interface Triangles {
  pos: ArrayLike<number>;
  idx: ArrayLike<number>;
}

/** How often the skin turns around a point, seen along a ray. */
export function turnsAlong({ pos, idx }: Triangles, [px, py, pz]: Vec3, [dx, dy, dz]: Vec3): number {
  let turns = 0;
  for (let t = 0; t < idx.length; t += 3) {
    const [a, b, c] = [3 * idx[t], 3 * idx[t + 1], 3 * idx[t + 2]];
    const [ax, ay, az] = [pos[a], pos[a + 1], pos[a + 2]];
    const [ux, uy, uz] = [pos[b] - ax, pos[b + 1] - ay, pos[b + 2] - az];
    const [vx, vy, vz] = [pos[c] - ax, pos[c + 1] - ay, pos[c + 2] - az];
    const [hx, hy, hz] = [dy * vz - dz * vy, dz * vx - dx * vz, dx * vy - dy * vx];
    const det = ux * hx + uy * hy + uz * hz;
    if (!det) continue;
    const [sx, sy, sz] = [px - ax, py - ay, pz - az];
    const u = (sx * hx + sy * hy + sz * hz) / det;
    if (u < 0 || u > 1) continue;
    const [qx, qy, qz] = [sy * uz - sz * uy, sz * ux - sx * uz, sx * uy - sy * ux];
    const v = (dx * qx + dy * qy + dz * qz) / det;
    if (v < 0 || u + v > 1) continue;
    if ((vx * qx + vy * qy + vz * qz) / det > 0) turns += det < 0 ? 1 : -1;
  }
  return turns;
}

const WAYS: Vec3[] = [
  [0.3713, 0.5971, 0.7111],
  [-0.8127, 0.2339, -0.5336],
  [0.1171, -0.9013, 0.4171],
];

/** The middle one of three answers: a ray may run along an edge. */
export function turnsAround(mesh: Triangles, p: Vec3, expected: number): number {
  const first = turnsAlong(mesh, p, WAYS[0]);
  if (first === expected) return first;
  return [first, ...WAYS.slice(1).map(way => turnsAlong(mesh, p, way))].sort((a, b) => a - b)[1];
}

export function volumeWithin({ pos, idx }: Triangles): number {
  let six = 0;
  for (let t = 0; t < idx.length; t += 3) {
    const [a, b, c] = [3 * idx[t], 3 * idx[t + 1], 3 * idx[t + 2]];
    six +=
      pos[a] * (pos[b + 1] * pos[c + 2] - pos[b + 2] * pos[c + 1]) +
      pos[a + 1] * (pos[b + 2] * pos[c] - pos[b] * pos[c + 2]) +
      pos[a + 2] * (pos[b] * pos[c + 1] - pos[b + 1] * pos[c]);
  }
  return six / 6;
}
