// The triangles that results are painted on: a body's own, split until they are about as small as the cells,
// and the face of a cut.
import { clamp } from '../../../base/numbers';
import { elementFinder } from '../mesh/neighbours';
import { Sampler } from '../mesh/sample';
import { countsOf, originOf, stepsOf, type VoxelMesh } from '../mesh/voxelize';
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

/** An edge is halved whenever it is too long, whichever triangle asks: so neighbours stay joined when they move. */
function split({ positions, normals }: Skin, limit: number): Skin | null {
  const [points, facing] = [new Float32Array(3 * MOST_CORNERS), new Float32Array(3 * MOST_CORNERS)];
  let used = 0;
  const emit = (corner: Corner) => {
    for (let axis = 0; axis < 3; axis++, used++) {
      points[used] = corner[axis];
      facing[used] = corner[axis + 3];
    }
  };
  const halve = (a: Corner, b: Corner, c: Corner) => {
    const m = middle(a, b);
    return fits(a, m, c) && fits(m, b, c);
  };
  function fits(a: Corner, b: Corner, c: Corner): boolean {
    const ab = squareDist(a, b);
    const bc = squareDist(b, c);
    const longest = Math.max(ab, bc, squareDist(c, a));
    if (longest > limit * limit)
      return longest === ab ? halve(a, b, c) : longest === bc ? halve(b, c, a) : halve(c, a, b);
    if (used === points.length) return false;
    emit(a);
    emit(b);
    emit(c);
    return true;
  }
  const cornerAt = (at: number) => [...positions.subarray(at, at + 3), ...normals.subarray(at, at + 3)];
  for (let t = 0; t < positions.length; t += 9)
    if (!fits(cornerAt(t), cornerAt(t + 3), cornerAt(t + 6))) return null;
  return { positions: points.slice(0, used), normals: facing.slice(0, used) };
}

/** For cells of size `h`. Where that would be too many triangles, all are left larger. */
export function simDense(skin: Skin, h: number): Skin {
  if (skin.positions.length > MOST_CORNERS) return skin;
  for (
    let limit = Math.max(1.6 * h, Math.sqrt(areaOf(Float64Array.from(skin.positions)) / 60_000));
    ;
    limit *= 1.5
  ) {
    const dense = split(skin, limit);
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

export const cutAt = (mesh: VoxelMesh, { ax, t }: { ax: number; t: number }): number =>
  originOf(mesh)[ax] + clamp(t, 0.001, 0.999) * countsOf(mesh)[ax] * stepsOf(mesh)[ax];

/** Two triangles for each cell that the plane at `cut` along an axis passes through, if most of it is material. */
export function cutFace(mesh: VoxelMesh, axis: number, cut: number): Float32Array {
  const elementAt = elementFinder(mesh);
  const isSolid = (e: number) => e >= 0 && (mesh.share?.[e] ?? 1) >= 0.5;
  const [origin, step, count] = [originOf(mesh), stepsOf(mesh), countsOf(mesh)];
  const [u, v] = [(axis + 1) % 3, (axis + 2) % 3];
  const [cell, point, points] = [[0, 0, 0], [cut, cut, cut], [] as number[]];
  cell[axis] = clamp(Math.floor((cut - origin[axis]) / step[axis]), 0, count[axis] - 1);
  for (cell[v] = 0; cell[v] < count[v]; cell[v]++)
    for (cell[u] = 0; cell[u] < count[u]; cell[u]++)
      if (isSolid(elementAt(cell[0], cell[1], cell[2])))
        for (const corner of [0, 1, 3, 0, 3, 2]) {
          point[u] = origin[u] + (cell[u] + (corner & 1)) * step[u];
          point[v] = origin[v] + (cell[v] + (corner >> 1)) * step[v];
          points.push(...point);
        }
  return new Float32Array(points);
}
