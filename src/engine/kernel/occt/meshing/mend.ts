// Closes the cracks that meshing leaves in the skin of a solid: corners that miss each other by a rounding,
// T-junctions, slivers of faces that got no triangles. Then triangles without area are flipped away.
import { addTo } from '../../../../base/maps';
import { cross, dist, len, sub, type Vec3 } from '../../../../base/vec';
import { SideTable } from '../../../../base/weld';

/** Corners as x, y, z; three of them and one face for each triangle. */
export interface Skin {
  pos: number[];
  idx: number[];
  face: number[];
}

/** A side, in the direction of its triangle, that has no opposite. */
interface OpenSide {
  from: number;
  to: number;
  face: number;
}

/** Filling takes the cube of this in time; a longer rim is no crack. */
const LONGEST_RIM = 400;
/** A triangle lower than this has no normal to speak of in single precision. */
const FLAT = 2e-5;

const cornerAt = ({ pos }: Skin, v: number): Vec3 => [pos[3 * v], pos[3 * v + 1], pos[3 * v + 2]];
const areaOf = (a: Vec3, b: Vec3, c: Vec3): number => len(cross(sub(b, a), sub(c, a))) / 2;
/** The next corner of the same triangle, as places in `idx`. */
const next = (i: number): number => (i % 3 === 2 ? i - 2 : i + 1);

/** False when a gap is wider than the mesh's own `tolerance`: to cover it would make up a face. */
export function mendSkin(skin: Skin, tolerance: number): boolean {
  if (!skin.idx.length) return false;
  let open = openSides(skin);
  if (open.length) {
    joinNearCorners(skin, open, Math.min(tolerance / 4, 0.002));
    open = openSides(skin);
    if (!rimsOf(open).every(rim => fillRim(skin, rim, tolerance))) return false;
  }
  flipFlatTriangles(skin);
  return true;
}

function openSides({ idx, face }: Skin): OpenSide[] {
  const sides = new SideTable(idx.length);
  // Uses from the lower corner to the higher one, less those the other way.
  const surplus = new Int32Array(sides.capacity);
  const way = (i: number) => (idx[i] < idx[next(i)] ? 1 : -1);
  const slots = Int32Array.from(idx, (from, i) => sides.slot(from, idx[next(i)]));
  for (let i = 0; i < idx.length; i++) surplus[slots[i]] += way(i);
  const open: OpenSide[] = [];
  for (let i = 0; i < idx.length; i++) {
    if (surplus[slots[i]] * way(i) <= 0) continue;
    surplus[slots[i]] -= way(i);
    open.push({ from: idx[i], to: idx[next(i)], face: face[Math.floor(i / 3)] });
  }
  return open;
}

function joinNearCorners(skin: Skin, open: OpenSide[], reach: number): void {
  const x = (v: number) => skin.pos[3 * v];
  const corners = [...new Set(open.map(side => side.from))].sort((a, b) => x(a) - x(b));
  const into = new Map<number, number>();
  corners.forEach((v, i) => {
    if (into.has(v)) return;
    for (let j = i + 1; j < corners.length && x(corners[j]) - x(v) <= reach; j++)
      if (dist(cornerAt(skin, v), cornerAt(skin, corners[j])) <= reach) into.set(corners[j], v);
  });
  skin.idx = skin.idx.map(v => into.get(v) ?? v);
  dropCollapsed(skin);
}

/** Drops the triangles that have a corner twice. */
function dropCollapsed(skin: Skin): void {
  const { idx } = skin;
  const stays = (t: number) => [0, 1, 2].every(k => idx[3 * t + k] !== idx[next(3 * t + k)]);
  const kept = skin.face.map((_, t) => stays(t));
  skin.idx = idx.filter((_, i) => kept[Math.floor(i / 3)]);
  skin.face = skin.face.filter((_, t) => kept[t]);
}

/** The open sides as simple loops. As many of them leave each corner as arrive there. */
function rimsOf(open: OpenSide[]): OpenSide[][] {
  const leaving = new Map<number, OpenSide[]>();
  for (const side of open) addTo(leaving, side.from, side);
  const rims: OpenSide[][] = [];
  for (const first of leaving.values()) {
    const path: OpenSide[] = [];
    const passed = new Map<number, number>();
    for (let side = first.pop(); side; side = leaving.get(side.to)!.pop()) {
      passed.set(side.from, path.push(side) - 1);
      const back = passed.get(side.to);
      if (back === undefined) continue;
      const rim = path.splice(back);
      for (const { from } of rim) passed.delete(from);
      rims.push(rim);
    }
  }
  return rims;
}

/** The triangulation of least area, by dynamic programming. */
function fillRim(skin: Skin, rim: OpenSide[], tolerance: number): boolean {
  const n = rim.length;
  if (n > LONGEST_RIM) return false;
  const p = rim.map(side => cornerAt(skin, side.from));
  const least = new Float64Array(n * n);
  const apex = new Int32Array(n * n);
  for (let span = 2; span < n; span++)
    for (let i = 0, j = span; j < n; i++, j++) {
      least[i * n + j] = Infinity;
      // Along a straight crack all areas are nothing; then short diagonals win.
      const diagonal = FLAT * dist(p[i], p[j]);
      for (let k = i + 1; k < j; k++) {
        const area = least[i * n + k] + least[k * n + j] + areaOf(p[i], p[k], p[j]) + diagonal;
        if (area < least[i * n + j]) [least[i * n + j], apex[i * n + j]] = [area, k];
      }
    }
  const length = p.reduce((sum, corner, i) => sum + dist(corner, p[(i + 1) % n]), 0);
  if (!(least[n - 1] <= tolerance * length)) return false;
  const fill = (i: number, j: number): void => {
    if (j - i < 2) return;
    const k = apex[i * n + j];
    skin.idx.push(rim[j].from, rim[k].from, rim[i].from);
    skin.face.push(rim[i].face);
    fill(i, k);
    fill(k, j);
  };
  fill(0, n - 1);
  return true;
}

/** The place in `idx` where the longest side of a triangle without area begins; -1 for a sound one. */
function baseIfFlat(skin: Skin, t: number): number {
  const [a, b, c] = [0, 1, 2].map(k => cornerAt(skin, skin.idx[3 * t + k]));
  const lengths = [dist(a, b), dist(b, c), dist(c, a)];
  const longest = Math.max(...lengths);
  return 2 * areaOf(a, b, c) < FLAT * longest ? 3 * t + lengths.indexOf(longest) : -1;
}

/** The third corner of such a triangle lies on its longest side: the neighbour there is split at it. */
function flipFlatTriangles(skin: Skin): void {
  const { idx, face, pos } = skin;
  const todo = [...face.keys()].filter(t => baseIfFlat(skin, t) >= 0);
  if (!todo.length) return;
  const key = (from: number, to: number) => from * pos.length + to;
  const sideAt = new Map(idx.map((from, i) => [key(from, idx[next(i)]), i]));
  const put = (t: number, corners: number[]) => {
    for (let k = 0; k < 3; k++) {
      idx[3 * t + k] = corners[k];
      sideAt.set(key(corners[k], corners[(k + 1) % 3]), 3 * t + k);
    }
  };
  // Flat neighbours could be flipped to and fro for ever.
  const most = 20 * todo.length + 100;
  for (let n = 0; n < todo.length && n < most; n++) {
    const t = todo[n];
    const base = baseIfFlat(skin, t);
    if (base < 0) continue;
    const [a, b, c] = [idx[base], idx[next(base)], idx[next(next(base))]];
    const across = sideAt.get(key(b, a));
    if (across === undefined) continue;
    const other = Math.floor(across / 3);
    const d = idx[next(next(across))];
    const itsBase = baseIfFlat(skin, other);
    if (c === d || sideAt.has(key(c, d)) || (itsBase >= 0 && itsBase !== across)) {
      todo.push(t);
      continue;
    }
    sideAt.delete(key(a, b));
    sideAt.delete(key(b, a));
    put(t, [c, a, d]);
    put(other, [d, b, c]);
    face[t] = face[other];
    todo.push(t, other);
  }
}
