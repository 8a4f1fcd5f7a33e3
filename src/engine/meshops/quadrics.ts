// For every vertex, the sum of the squared distances from the planes of its triangles: a symmetric
// 4 x 4 matrix, held as its ten upper entries.
import { cross, dot, norm, scale, sub } from '../../base/vec';
import { crossInto, nextCorner, type TriMesh, triangleOf, triNormal, vertexAt } from './mesh';

/** Squared, so that an open border weighs a million times a triangle. */
const BORDER_WEIGHT = 1000;

export class Quadrics {
  private q: Float64Array;

  /** `border` lists the open sides that are to stay in their place. */
  constructor({ pos, idx }: TriMesh, border: Iterable<number>) {
    this.q = new Float64Array((10 * pos.length) / 3);
    const n = new Float64Array(3);
    for (let i = 0; i < idx.length; i += 3) {
      const length = crossInto(n, pos, idx[i], idx[i + 1], idx[i + 2]);
      if (length <= 1e-12) continue;
      const at = 3 * idx[i];
      const d = -(n[0] * pos[at] + n[1] * pos[at + 1] + n[2] * pos[at + 2]) / length;
      for (let k = 0; k < 3; k++) this.addPlane(idx[i + k], n[0] / length, n[1] / length, n[2] / length, d);
    }
    for (const side of border) {
      const ends = [idx[side], idx[nextCorner(side)]];
      const [a, b] = ends.map(v => vertexAt(pos, v));
      const [x, y, z] = triNormal(pos, idx, triangleOf(side));
      const across = scale(norm(cross([x, y, z], sub(b, a))), BORDER_WEIGHT);
      for (const v of ends) this.addPlane(v, ...across, -dot(across, a));
    }
  }

  private addPlane(v: number, a: number, b: number, c: number, d: number): void {
    const { q } = this;
    const i = 10 * v;
    q[i] += a * a;
    q[i + 1] += a * b;
    q[i + 2] += a * c;
    q[i + 3] += a * d;
    q[i + 4] += b * b;
    q[i + 5] += b * c;
    q[i + 6] += b * d;
    q[i + 7] += c * c;
    q[i + 8] += c * d;
    q[i + 9] += d * d;
  }

  /** Vertex `a` takes over the planes of `b`. */
  merge(a: number, b: number): void {
    for (let k = 0; k < 10; k++) this.q[10 * a + k] += this.q[10 * b + k];
  }

  /** How far a point lies off the planes of a vertex. */
  error(v: number, x: number, y: number, z: number): number {
    const { q } = this;
    const i = 10 * v;
    return (
      x * (q[i] * x + 2 * (q[i + 1] * y + q[i + 2] * z + q[i + 3])) +
      y * (q[i + 4] * y + 2 * (q[i + 5] * z + q[i + 6])) +
      z * (q[i + 7] * z + 2 * q[i + 8]) +
      q[i + 9]
    );
  }
}
