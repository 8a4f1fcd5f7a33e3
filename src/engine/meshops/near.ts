// Which triangle a point stands for.
import { cross, dot, norm, segDist, sub, type Vec3 } from '../../base/vec';
import { cornersOf, type TriMesh } from './mesh';

/** The triangle whose centroid is nearest; -1 in an empty mesh. */
export function nearestTriangle(pos: Float64Array, idx: Uint32Array, p: Vec3): number {
  let best = -1;
  let least = Infinity;
  for (let i = 0; i < idx.length; i += 3) {
    let squared = 0;
    for (let k = 0; k < 3; k++)
      squared += ((pos[3 * idx[i] + k] + pos[3 * idx[i + 1] + k] + pos[3 * idx[i + 2] + k]) / 3 - p[k]) ** 2;
    if (squared < least) [best, least] = [i / 3, squared];
  }
  return best;
}

/** The triangle that comes nearest to the point, if it comes closer than `gap`; else -1. */
export function triangleAt(mesh: TriMesh, p: Vec3, gap: number): number {
  const { pos, idx } = mesh;
  const isBeside = (i: number, k: number) => {
    const a = pos[3 * idx[i] + k];
    const b = pos[3 * idx[i + 1] + k];
    const c = pos[3 * idx[i + 2] + k];
    return Math.min(a, b, c) > p[k] + gap || Math.max(a, b, c) < p[k] - gap;
  };
  let best = -1;
  let least = gap;
  for (let i = 0; i < idx.length; i += 3) {
    if (isBeside(i, 0) || isBeside(i, 1) || isBeside(i, 2)) continue;
    const d = distanceFrom(cornersOf(mesh, i / 3), p);
    if (d < least) [best, least] = [i / 3, d];
  }
  return best;
}

function distanceFrom(corners: Vec3[], p: Vec3): number {
  const sides = corners.map((a, k) => [a, corners[(k + 1) % 3]]);
  const n = norm(cross(sub(corners[1], corners[0]), sub(corners[2], corners[0])));
  if (sides.every(([a, b]) => dot(cross(sub(b, a), sub(p, a)), n) > 0))
    return Math.abs(dot(sub(p, corners[0]), n));
  return Math.min(...sides.map(([a, b]) => segDist(p, a, b)));
}
