// Mesh bodies have no B-rep faces: their facets are gathered into smooth regions, and only creases are drawn.
import type { BufferGeometry } from 'three';
import { toRadians } from '../base/numbers';
import { Sets } from '../base/sets';
import type { FaceGroup } from '../engine/kernel/types';
import { PointTable } from '../base/weld';
import { type EdgeMap, edgeMap, nextCorner, triangleOf } from '../engine/meshops';

export interface Welded {
  positions: ArrayLike<number>;
  index: ArrayLike<number>;
  edges: EdgeMap;
}

/** `places` numbers the corners by where they lie; without it they are compared. */
export function welded(geometry: BufferGeometry, places?: Uint32Array): Welded {
  const positions = geometry.getAttribute('position').array;
  const count = positions.length / 3;
  const index = geometry.index?.array ?? new Uint32Array(count).map((_, i) => i);
  if (places) return { positions, index, edges: edgeMap(places) };
  const table = new PointTable(count);
  const place = new Uint32Array(count).map((_, i) => table.id(positions, i));
  return { positions, index, edges: edgeMap(new Uint32Array(index).map(v => place[v])) };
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
    const l = Math.sqrt(n[i] ** 2 + n[i + 1] ** 2 + n[i + 2] ** 2) || 1;
    n[i] /= l;
    n[i + 1] /= l;
    n[i + 2] /= l;
  }
}
const dot = (n: Float64Array, a: number, b: number) =>
  n[3 * a] * n[3 * b] + n[3 * a + 1] * n[3 * b + 1] + n[3 * a + 2] * n[3 * b + 2];

/** Sets `region` on every group: neighbours whose normals differ by at most `degrees` share one. */
export function meshRegions(mesh: Welded, groups: FaceGroup[], degrees: number): void {
  const { index, edges } = mesh;
  const limit = Math.cos(toRadians(degrees));
  const normals = new Float64Array(3 * groups.length);
  const owner = new Int32Array(index.length / 3);
  groups.forEach(({ start, count }, g) => {
    for (let t = start; t < start + count; t += 3) {
      addNormal(mesh, t, normals, g);
      owner[t / 3] = g;
    }
  });
  makeUnit(normals);

  const smooth = new Sets(groups.length);
  for (let side = 0; side < index.length; side++) {
    const a = owner[triangleOf(side)];
    const b = owner[triangleOf(edges.first[edges.edgeOf[side]])];
    if (a !== b && dot(normals, a, b) >= limit) smooth.join(a, b);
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
export function creaseLines(mesh: Welded, degrees: number): Float32Array {
  const { positions, index, edges } = mesh;
  const limit = Math.cos(toRadians(degrees));
  const normals = new Float64Array(index.length); // three numbers a triangle, as many as it has index entries
  for (let t = 0; t < index.length; t += 3) addNormal(mesh, t, normals, t / 3);
  makeUnit(normals);
  const out: number[] = [];
  for (const first of edges.first) {
    let one = -1;
    let isDrawn = false;
    for (let side = first; side >= 0; side = edges.next[side]) {
      const t = triangleOf(side);
      if (!dot(normals, t, t)) continue; // a triangle without area
      isDrawn = one < 0 || dot(normals, one, t) < limit;
      one = t;
    }
    if (!isDrawn) continue;
    for (const v of [index[first], index[nextCorner(first)]])
      out.push(positions[3 * v], positions[3 * v + 1], positions[3 * v + 2]);
  }
  return new Float32Array(out);
}
