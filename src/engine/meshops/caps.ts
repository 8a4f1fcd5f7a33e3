// Triangles whose corners lie on one line. Cuts and files leave them where a corner lies on a straight edge. They hold
// the mesh together, but other programs and the kernel drop them, and what is left is open.
import { edgeMap } from './edges';
import { allTriangles, nextCorner, type TriMesh, triangleOf } from './mesh';

/** In the single precision that files have, a corner this near to a side may lie on it. */
const FLAT = 3e-7;
/** Several corners may lie on one side. */
const MOST_PASSES = 20;

/** The longest side of a triangle that is no more than a line; -1 for others. */
function sideOfCap({ pos }: TriMesh, idx: Uint32Array, t: number): number {
  const at = (corner: number, k: number) => Math.fround(pos[3 * idx[corner] + k]);
  let [longest, square, size] = [-1, 0, 0];
  for (let side = 3 * t; side < 3 * t + 3; side++) {
    let sum = 0;
    for (let k = 0; k < 3; k++) {
      sum += (at(nextCorner(side), k) - at(side, k)) ** 2;
      size = Math.max(size, Math.abs(at(side, k)));
    }
    if (sum > square) [longest, square] = [side, sum];
  }
  if (longest < 0) return -1;
  const [a, b] = [longest, nextCorner(longest)];
  const c = nextCorner(b);
  const [u, v] = [b, c].map(corner => [0, 1, 2].map(k => at(corner, k) - at(a, k)));
  const twice = Math.hypot(u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]);
  return twice < FLAT * size * Math.sqrt(square) ? longest : -1;
}

/** The same surface, as many triangles, with each such corner on the sides of both triangles beside it. */
export function withoutCaps(mesh: TriMesh): TriMesh {
  let { idx } = mesh;
  for (let pass = 0; pass < MOST_PASSES; pass++) {
    const sides = [...allTriangles(idx)].map(t => sideOfCap(mesh, idx, t)).filter(side => side >= 0);
    if (!sides.length) break;
    idx = flippedAt(idx, sides);
  }
  return idx === mesh.idx ? mesh : { pos: mesh.pos, idx };
}

/** Two triangles that share a side share the line between their other corners instead. */
function flippedAt(idx: Uint32Array, sides: readonly number[]): Uint32Array {
  const { edgeOf, first, next, uses } = edgeMap(idx);
  const now = idx.slice();
  const done = new Set<number>();
  for (const side of sides) {
    const edge = edgeOf[side];
    const other = first[edge] === side ? next[first[edge]] : first[edge];
    if (uses[edge] !== 2 || [side, other].some(one => done.has(triangleOf(one)))) continue;
    const [p, q] = [idx[side], idx[nextCorner(side)]];
    const [r, s] = [side, other].map(one => idx[nextCorner(nextCorner(one))]);
    if (r === s || idx[other] !== q) continue;
    now.set([r, p, s], 3 * triangleOf(side));
    now.set([s, q, r], 3 * triangleOf(other));
    for (const one of [side, other]) done.add(triangleOf(one));
  }
  return now;
}
