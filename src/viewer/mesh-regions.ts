// Mesh bodies have no B-rep faces: their facets are gathered into smooth regions, and only creases are drawn.
import type { BufferGeometry } from 'three';
import { toRadians } from '../base/numbers';
import { Sets } from '../base/sets';
import type { FaceGroup } from '../engine/kernel/types';
import { PointTable, SideTable } from '../base/weld';

interface Welded {
  positions: ArrayLike<number>;
  index: ArrayLike<number>;
  /** Number of the place of every vertex. */
  place: Int32Array;
}

function weld(geometry: BufferGeometry): Welded {
  const positions = geometry.getAttribute('position').array;
  const count = positions.length / 3;
  const index = geometry.index?.array ?? Uint32Array.from({ length: count }, (_, i) => i);
  const table = new PointTable(count);
  const place = new Int32Array(count);
  for (let i = 0; i < count; i++) place[i] = table.id(positions, i);
  return { positions, index, place };
}

/** Adds (b - a) x (c - a) of the triangle that begins at index entry `t` to the vector at `out[3 * o]`. */
function addNormal({ positions: p, index }: Welded, t: number, out: Float64Array, o: number): void {
  const a = 3 * index[t];
  const b = 3 * index[t + 1];
  const c = 3 * index[t + 2];
  const ux = p[b] - p[a];
  const uy = p[b + 1] - p[a + 1];
  const uz = p[b + 2] - p[a + 2];
  const vx = p[c] - p[a];
  const vy = p[c + 1] - p[a + 1];
  const vz = p[c + 2] - p[a + 2];
  out[3 * o] += uy * vz - uz * vy;
  out[3 * o + 1] += uz * vx - ux * vz;
  out[3 * o + 2] += ux * vy - uy * vx;
}

function makeUnit(n: Float64Array): void {
  for (let i = 0; i < n.length; i += 3) {
    const l = Math.hypot(n[i], n[i + 1], n[i + 2]) || 1;
    n[i] /= l;
    n[i + 1] /= l;
    n[i + 2] /= l;
  }
}
const dot = (n: Float64Array, a: number, b: number) =>
  n[3 * a] * n[3 * b] + n[3 * a + 1] * n[3 * b + 1] + n[3 * a + 2] * n[3 * b + 2];

/** Sets `region` on every group: neighbours whose normals differ by at most `degrees` share one. */
export function meshRegions(geometry: BufferGeometry, groups: FaceGroup[], degrees: number): void {
  const mesh = weld(geometry);
  const { index, place } = mesh;
  const limit = Math.cos(toRadians(degrees));
  const normals = new Float64Array(3 * groups.length);
  const sides = new SideTable(index.length);
  const owner = new Int32Array(sides.capacity).fill(-1);
  const pairs: number[] = [];
  groups.forEach(({ start, count }, g) => {
    for (let t = start; t < start + count; t += 3) {
      addNormal(mesh, t, normals, g);
      for (let k = 0; k < 3; k++) {
        const slot = sides.slot(place[index[t + k]], place[index[t + ((k + 1) % 3)]]);
        if (owner[slot] < 0) owner[slot] = g;
        else if (owner[slot] !== g) pairs.push(owner[slot], g);
      }
    }
  });
  makeUnit(normals);

  const smooth = new Sets(groups.length);
  for (let i = 0; i < pairs.length; i += 2) {
    if (dot(normals, pairs[i], pairs[i + 1]) >= limit) smooth.join(pairs[i], pairs[i + 1]);
  }
  const regions = new Map<number, { idx: number[] }>();
  groups.forEach((group, g) => {
    const r = smooth.root(g);
    let region = regions.get(r);
    if (!region) regions.set(r, (region = { idx: [] }));
    for (let i = group.start; i < group.start + group.count; i++) region.idx.push(index[i]);
    group.region = region;
  });
}

/** Points, two a line, of the sides where the triangles meet at more than `degrees`, and of open borders. */
export function creaseLines(geometry: BufferGeometry, degrees: number): Float32Array {
  const mesh = weld(geometry);
  const { positions, index, place } = mesh;
  const limit = Math.cos(toRadians(degrees));
  const normals = new Float64Array(index.length); // three numbers a triangle, as many as it has index entries
  for (let t = 0; t < index.length; t += 3) addNormal(mesh, t, normals, t / 3);
  makeUnit(normals);
  const sides = new SideTable(index.length);
  const first = new Int32Array(sides.capacity).fill(-1); // index entry where the open side begins; -2: closed
  const ends = (i: number) => [index[i], index[i % 3 === 2 ? i - 2 : i + 1]];
  const out: number[] = [];
  const draw = (i: number) => {
    for (const v of ends(i)) out.push(positions[3 * v], positions[3 * v + 1], positions[3 * v + 2]);
  };
  for (let i = 0; i < index.length; i++) {
    const t = Math.floor(i / 3);
    if (!normals[3 * t] && !normals[3 * t + 1] && !normals[3 * t + 2]) continue;
    const [a, b] = ends(i);
    const slot = sides.slot(place[a], place[b]);
    if (first[slot] < 0) first[slot] = i;
    else {
      if (dot(normals, Math.floor(first[slot] / 3), t) < limit) draw(i);
      first[slot] = -2;
    }
  }
  for (const i of first) if (i >= 0) draw(i);
  return new Float32Array(out);
}
