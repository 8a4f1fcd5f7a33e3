import { PointTable } from '../../base/weld';
import type { TriMesh } from './mesh';

/** Merges vertices that fall on one point of a grid of `tol` millimetres. Triangles that shrink to a line go. */
export function weld(pos: ArrayLike<number>, idx: ArrayLike<number>, tol = 1e-5): TriMesh {
  const count = pos.length / 3;
  const cells = new PointTable(count, 1 / tol);
  const merged = new Uint32Array(count);
  const points = new Float64Array(pos.length);
  for (let v = 0; v < count; v++) {
    const fresh = cells.count;
    merged[v] = cells.id(pos, v);
    if (merged[v] === fresh) for (let k = 0; k < 3; k++) points[3 * fresh + k] = pos[3 * v + k];
  }
  const corners = new Uint32Array(idx.length);
  let end = 0;
  for (let i = 0; i < idx.length; i += 3) {
    const a = merged[idx[i]];
    const b = merged[idx[i + 1]];
    const c = merged[idx[i + 2]];
    if (a === b || b === c || c === a) continue;
    corners[end++] = a;
    corners[end++] = b;
    corners[end++] = c;
  }
  return { pos: points.slice(0, 3 * cells.count), idx: corners.slice(0, end) };
}
