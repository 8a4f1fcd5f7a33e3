// What is measured on the triangles of a body.
import type { Progress } from '../../base/job';
import { add, cross, dot, len, scale, sub, type Vec3 } from '../../base/vec';
import { countOf, type Triangles } from './ray-tree';

/** Bodies of more triangles are left out of the analyses that cast a ray from each. */
export const MOST_TRIANGLES = 400_000;

const corner = ({ pos, idx }: Triangles, i: number): Vec3 => {
  const at = 3 * idx[i];
  return [pos[at], pos[at + 1], pos[at + 2]];
};

/** Of a closed mesh of even density; null when it holds no volume. */
export function centerOfMass(mesh: Triangles): Vec3 | null {
  if (!mesh.idx.length) return null;
  // Measured from a corner, far from the origin nothing is lost.
  const o = corner(mesh, 0);
  let volume = 0;
  let moment: Vec3 = [0, 0, 0];
  for (let i = 0; i < mesh.idx.length; i += 3) {
    const [a, b, c] = [0, 1, 2].map(k => sub(corner(mesh, i + k), o));
    const part = dot(a, cross(b, c)) / 6;
    volume += part;
    moment = add(moment, scale(add(add(a, b), c), part / 4));
  }
  return Math.abs(volume) < 1e-9 ? null : add(o, scale(moment, 1 / volume));
}

/** Half the diagonal of the box of a mesh. */
export function radiusOf({ pos }: Triangles): number {
  const [low, high] = [Infinity, -Infinity].map((v): Vec3 => [v, v, v]);
  for (let i = 0; i < pos.length; i++) {
    low[i % 3] = Math.min(low[i % 3], pos[i]);
    high[i % 3] = Math.max(high[i % 3], pos[i]);
  }
  return len(sub(high, low)) / 2;
}

/** A number for each triangle, from its centroid, its outward unit normal and its area; NaN where it has no area. */
export function perTriangle(
  mesh: Triangles,
  progress: Progress,
  measure: (centroid: Vec3, n: Vec3, area: number) => number,
): Float32Array {
  const values = new Float32Array(countOf(mesh));
  for (let t = 0; t < values.length; t++) {
    if (t % 8192 === 0) progress(t / values.length);
    const [a, b, c] = [corner(mesh, 3 * t), corner(mesh, 3 * t + 1), corner(mesh, 3 * t + 2)];
    const n = cross(sub(b, a), sub(c, a));
    const twice = Math.sqrt(dot(n, n));
    values[t] =
      twice < 1e-12 ? Number.NaN : measure(scale(add(add(a, b), c), 1 / 3), scale(n, 1 / twice), twice / 2);
  }
  return values;
}

/** The progress of one of several meshes, as that of all. */
export const shareOf =
  (progress: Progress, i: number, count: number): Progress =>
  done =>
    progress((i + done) / count);
