// A mesh cut by a plane: the part on one side, its lid, and the lines of the cut.
import { dot, scale, type Vec3 } from '../../base/vec';
import { edgeMap, openSides } from './edges';
import { loopsOf, withTriangles } from './holes';
import { lidOf } from './lids';
import { compact, nextCorner, type TriMesh, triNormal, vertexAt } from './mesh';

interface Plane {
  o: Vec3;
  /** A unit vector. */
  n: Vec3;
}

/** Vertices this near lie in the plane: a cut beside them would leave slivers that no file can hold. */
const IN_PLANE = 1e-4;

/** The part of a welded mesh on the normal's side. With `lid` the cut is closed where its outline is. */
export function cutMesh(mesh: TriMesh, plane: Plane, lid = true): TriMesh {
  const { part, rim } = clip(mesh, plane, true);
  const { pos, idx } = part;
  return compact(lid ? { pos, idx: withTriangles(idx, lidOf(pos, loopsOf(idx, rim), plane.n)) } : part);
}

/** The lines along which a plane cuts or touches a welded mesh. */
export function meshSection(mesh: TriMesh, { o, n }: Plane): [Vec3, Vec3][] {
  const lines = new Map<string, [Vec3, Vec3]>();
  // Each side has a rim of its own around triangles that lie in the plane.
  for (const sense of [1, -1]) {
    const { part, rim } = clip(mesh, { o, n: scale(n, sense) }, false);
    for (const side of rim) {
      const ends = [side, nextCorner(side)].map(corner => part.idx[corner]);
      lines.set(ends.toSorted().join(), [vertexAt(part.pos, ends[0]), vertexAt(part.pos, ends[1])]);
    }
  }
  return [...lines.values()];
}

/** `rim` lists the open sides of the part that lie in the plane; `floors` keeps the triangles that do. */
function clip({ pos, idx }: TriMesh, { o, n }: Plane, floors: boolean): { part: TriMesh; rim: Int32Array } {
  const level = dot(o, n);
  const heights = new Float64Array(pos.length / 3).map((_, v) => {
    const height = dot(vertexAt(pos, v), n) - level;
    return Math.abs(height) < IN_PLANE ? 0 : height;
  });
  const added: number[] = [];
  const crossings = new Map<number, number>();
  const crossing = (a: number, b: number): number => {
    const key = Math.min(a, b) * heights.length + Math.max(a, b);
    if (!crossings.has(key)) {
      crossings.set(key, heights.length + crossings.size);
      const f = heights[a] / (heights[a] - heights[b]);
      for (let k = 0; k < 3; k++) added.push(pos[3 * a + k] + f * (pos[3 * b + k] - pos[3 * a + k]));
    }
    return crossings.get(key)!;
  };

  const corners: number[] = [];
  for (let i = 0; i < idx.length; i += 3) {
    const kept: number[] = [];
    for (let side = i; side < i + 3; side++) {
      const a = idx[side];
      const b = idx[nextCorner(side)];
      if (heights[a] >= 0) kept.push(a);
      if (heights[a] * heights[b] < 0) kept.push(crossing(a, b));
    }
    if (kept.length === 3 && kept.every(v => heights[v] === 0)) {
      // A triangle in the plane belongs to the side that it bounds.
      const [x, y, z] = triNormal(pos, idx, i / 3);
      if (!floors || dot([x, y, z], n) > 0) continue;
    }
    for (let k = 2; k < kept.length; k++) corners.push(kept[0], kept[k - 1], kept[k]);
  }

  const part = { pos: new Float64Array(pos.length + added.length), idx: Uint32Array.from(corners) };
  part.pos.set(pos);
  part.pos.set(added, pos.length);
  const inPlane = (corner: number) => !heights[corners[corner]];
  return {
    part,
    rim: openSides(edgeMap(part.idx)).filter(side => inPlane(side) && inPlane(nextCorner(side))),
  };
}
