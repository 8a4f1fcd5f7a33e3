// The triangles that results are painted on: a body's own, split until they are about as small as the cells,
// and the face of a cut.
import { clamp } from '../../../base/numbers';
import type { Vec3 } from '../../../base/vec';
import { elementsByCell } from '../mesh/neighbours';
import { Sampler } from '../mesh/sample';
import { countsOf, originOf, stepsOf, type VoxelMesh } from '../mesh/voxelize';
import { largest, smallest } from '../solver/vectors';
import { areaOf } from './faces';

/** Three corners for each triangle. */
export interface Skin {
  positions: Float32Array;
  normals: Float32Array;
}

/** x, y, z and the normal. */
type Corner = number[];
const MOST_CORNERS = 1_200_000;

const middle = (a: Corner, b: Corner): Corner => a.map((value, q) => (value + b[q]) / 2);
const squareDist = (a: Corner, b: Corner) => (a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2 + (a[2] - b[2]) ** 2;

/** Along the border of finer cells, slivers would be halved without end. */
function isSliver(ab: number, bc: number, ca: number, limit: number): boolean {
  const height = (4 * ab * bc - (ab + bc - ca) ** 2) / 4 / Math.max(ab, bc, ca);
  return height < (limit / 32) ** 2;
}

/**
 * An edge is halved whenever it is too long for where it lies, whichever triangle asks: so neighbours stay joined when
 * they move.
 */
function split({ positions, normals }: Skin, limit: number, finerAt: (p: Corner) => number): Skin | null {
  const found: Corner[] = [];
  const halve = (a: Corner, b: Corner, c: Corner) => {
    const m = middle(a, b);
    return fits(a, m, c) && fits(m, b, c);
  };
  function fits(a: Corner, b: Corner, c: Corner): boolean {
    let sides = [squareDist(a, b), squareDist(b, c), squareDist(c, a)];
    const isLarge = Math.max(...sides) > limit * limit;
    if (!isLarge && !isSliver(sides[0], sides[1], sides[2], limit))
      sides = sides.map((side, q) => side * finerAt(middle([a, b, c][q], [b, c, a][q])) ** 2);
    const most = Math.max(...sides);
    if (most > limit * limit)
      return most === sides[0] ? halve(a, b, c) : most === sides[1] ? halve(b, c, a) : halve(c, a, b);
    found.push(a, b, c);
    return found.length <= MOST_CORNERS;
  }
  const cornerAt = (at: number) => [...positions.subarray(at, at + 3), ...normals.subarray(at, at + 3)];
  for (let t = 0; t < positions.length; t += 9)
    if (!fits(cornerAt(t), cornerAt(t + 3), cornerAt(t + 6))) return null;
  const corners = joined(found);
  const [points, facing] = [0, 3].map(from => {
    const out = new Float32Array(3 * corners.length);
    corners.forEach((corner, n) => {
      for (let q = 0; q < 3; q++) out[3 * n + q] = corner[from + q];
    });
    return out;
  });
  return { positions: points, normals: facing };
}

/** One number for a place; the middle of an edge is the same from both of its sides. */
const placeOf = ([x, y, z]: Corner): number => x * 7.3856093 + y * 1934.9663 + z * 834927.91;

/** Halves what has a corner of its neighbour in the middle of an edge: the background would shine through there. */
function joined(corners: Corner[]): Corner[] {
  const known = new Set(corners.map(placeOf));
  const out: Corner[] = [];
  const join = (a: Corner, b: Corner, c: Corner): void => {
    for (const [p, q, r] of [
      [a, b, c],
      [b, c, a],
      [c, a, b],
    ]) {
      // biome-ignore format: three sides
      const m = middle(p, q);
      if (!known.has(placeOf(m)) || squareDist(p, q) < 1e-12) continue;
      join(p, m, r);
      join(m, q, r);
      return;
    }
    out.push(a, b, c);
  };
  for (let n = 0; n < corners.length; n += 3) join(corners[n], corners[n + 1], corners[n + 2]);
  return out;
}

/** For the cells of a mesh. Where that would be too many triangles, all are left larger. */
export function simDense(skin: Skin, mesh: VoxelMesh): Skin {
  if (skin.positions.length > MOST_CORNERS) return skin;
  const least = Math.sqrt(areaOf(Float64Array.from(skin.positions)) / 60_000);
  const at = new Sampler(mesh);
  for (let limit = Math.max(1.6 * mesh.h, least); ; limit *= 1.5) {
    const dense = split(skin, limit, ([x, y, z]) =>
      Math.min(at.splitAt(x, y, z), Math.max(1, limit / least)),
    );
    if (dense) return dense;
  }
}

/** A nodal field with `comps` values a node, at each of some points. */
export function sampled(
  mesh: VoxelMesh,
  points: ArrayLike<number>,
  field: ArrayLike<number>,
  comps = 1,
): Float32Array {
  const at = new Sampler(mesh);
  const out = new Float32Array((points.length / 3) * comps);
  for (let i = 0, to = 0; i < points.length; i += 3) {
    // What the mesh has lost has no value.
    const known = at.moveTo(points[i], points[i + 1], points[i + 2]) || comps > 1;
    for (let q = 0; q < comps; q++) out[to++] = known ? at.read(field, comps, q) : NaN;
  }
  return out;
}

/** Along the axes of the model. */
function gridOf(mesh: VoxelMesh): { origin: Vec3; step: Vec3; count: Vec3 } {
  if (!mesh.axes) return { origin: originOf(mesh), step: stepsOf(mesh), count: countsOf(mesh) };
  const along = [0, 1, 2].map(q => mesh.nodes.filter((_, i) => i % 3 === q));
  const origin = along.map(smallest) as Vec3;
  const count = along.map((all, q) => Math.ceil((largest(all) - origin[q]) / mesh.h)) as Vec3;
  return { origin, step: [mesh.h, mesh.h, mesh.h], count };
}

export function cutAt(mesh: VoxelMesh, { ax, t }: { ax: number; t: number }): number {
  const { origin, step, count } = gridOf(mesh);
  return origin[ax] + clamp(t, 0.001, 0.999) * count[ax] * step[ax];
}

/** Two triangles for each cell that the plane at `cut` along an axis passes through, if most of it is material. */
export function cutFace(mesh: VoxelMesh, axis: number, cut: number): Float32Array {
  const [elements, at] = [elementsByCell(mesh), new Sampler(mesh)];
  const isSolid = (p: Vec3) =>
    at.moveTo(...p) && !at.outside && (mesh.share?.[elements[at.cell]] ?? 1) >= 0.5;
  const { origin, step, count } = gridOf(mesh);
  const [u, v] = [(axis + 1) % 3, (axis + 2) % 3];
  const [point, points]: [Vec3, number[]] = [[cut, cut, cut], []];
  for (let j = 0; j < count[v]; j++)
    for (let i = 0; i < count[u]; i++) {
      const put = (right: number, up: number) => {
        point[u] = origin[u] + (i + right) * step[u];
        point[v] = origin[v] + (j + up) * step[v];
        return point;
      };
      if (isSolid(put(0.5, 0.5)))
        for (const corner of [0, 1, 3, 0, 3, 2]) points.push(...put(corner & 1, corner >> 1));
    }
  return new Float32Array(points);
}
