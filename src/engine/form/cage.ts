// The control cage of a form: a polygon mesh in millimetres whose faces run counter-clockwise
// seen from outside.
import { add, norm, scale, type Vec3 } from '../../base/vec';

export interface FormCage {
  verts: Vec3[];
  faces: number[][];
  /** Keys of the edges that stay sharp. */
  creases: string[];
  /** Vertices that the editor's tools leave alone. */
  frozen?: number[];
  /** Keys of the bodies that it was wrapped around. They are hidden when it comes, and seen again when it is undone. */
  wraps?: string[];
}

export interface CageEdge {
  a: number;
  b: number;
  faces: number[];
}

export type Axis = 'x' | 'y' | 'z';

export function axisIndex(axis: Axis): number {
  const index = ['x', 'y', 'z'].indexOf(axis);
  if (index < 0) throw new Error(`The axis must be "x", "y" or "z", not "${axis}"`);
  return index;
}

export const newCage = (): FormCage => ({ verts: [], faces: [], creases: [] });

/** A deep copy, without the frozen marks. */
export const cloneCage = (cage: FormCage): FormCage => appendCage(newCage(), cage);

export function appendCage(target: FormCage, source: FormCage): FormCage {
  const offset = target.verts.length;
  const creases = (source.creases ?? []).map(edgeEnds).map(([a, b]) => edgeKey(a + offset, b + offset));
  for (const face of source.faces.slice()) target.faces.push(face.map(v => v + offset));
  for (const p of source.verts.slice()) target.verts.push([...p]);
  target.creases = [...(target.creases ?? []), ...creases];
  if (source.wraps) target.wraps = [...new Set([...(target.wraps ?? []), ...source.wraps])];
  return target;
}

export const edgeKey = (a: number, b: number): string => (a < b ? `${a}_${b}` : `${b}_${a}`);
export const edgeEnds = (key: string) => key.split('_').map(Number) as [number, number];

/** The sides of a face, each from a corner to the next. */
export const sidesOf = (face: readonly number[]): [number, number][] =>
  face.map((v, i) => [v, face[(i + 1) % face.length]]);

export const sideKeys = (face: readonly number[]): string[] => sidesOf(face).map(([a, b]) => edgeKey(a, b));

/** True when corner `b` directly follows corner `a`. */
export function runs(face: readonly number[], a: number, b: number): boolean {
  const i = face.indexOf(a);
  return i >= 0 && face[(i + 1) % face.length] === b;
}

/** Every edge with its faces, in the order in which the faces first name them. Results depend on that order. */
export function cageEdges(cage: FormCage): Map<string, CageEdge> {
  const edges = new Map<string, CageEdge>();
  cage.faces.forEach((face, f) => {
    for (const [p, q] of sidesOf(face)) {
      const key = edgeKey(p, q);
      const edge = edges.get(key);
      if (edge) edge.faces.push(f);
      else edges.set(key, { a: Math.min(p, q), b: Math.max(p, q), faces: [f] });
    }
  });
  return edges;
}

/** For each vertex, those that an edge joins it to, in the order of the edges. */
export function neighboursOf(cage: FormCage): number[][] {
  const around = cage.verts.map((): number[] => []);
  for (const { a, b } of cageEdges(cage).values()) {
    around[a].push(b);
    around[b].push(a);
  }
  return around;
}

export const meanOf = (points: readonly Vec3[]): Vec3 =>
  scale(points.reduce(add, [0, 0, 0]), 1 / (points.length || 1));

export const between = (a: Vec3, b: Vec3, t: number): Vec3 => [
  a[0] + (b[0] - a[0]) * t,
  a[1] + (b[1] - a[1]) * t,
  a[2] + (b[2] - a[2]) * t,
];

export const faceCenter = (cage: FormCage, face: readonly number[]): Vec3 =>
  meanOf(face.map(v => cage.verts[v]));

/** The unit normal by Newell's method; zero for a face without area. */
export function faceNormal(cage: FormCage, face: readonly number[]): Vec3 {
  const n: Vec3 = [0, 0, 0];
  for (const [a, b] of sidesOf(face)) {
    const [p, q] = [cage.verts[a], cage.verts[b]];
    n[0] += (p[1] - q[1]) * (p[2] + q[2]);
    n[1] += (p[2] - q[2]) * (p[0] + q[0]);
    n[2] += (p[0] - q[0]) * (p[1] + q[1]);
  }
  return norm(n);
}

/** The unit vector along the sum of the faces' normals. */
export const commonNormal = (cage: FormCage, faceIds: readonly number[]): Vec3 =>
  norm(meanOf(faceIds.map(f => faceNormal(cage, cage.faces[f]))));

export const isClosed = (cage: FormCage): boolean =>
  cage.faces.length > 0 && [...cageEdges(cage).values()].every(edge => edge.faces.length === 2);

export function extentOf(cage: FormCage, axis: Axis): { min: number; max: number } {
  const k = axisIndex(axis);
  let min = cage.verts[0]?.[k] ?? 0;
  let max = min;
  for (const p of cage.verts) {
    min = Math.min(min, p[k]);
    max = Math.max(max, p[k]);
  }
  return { min, max };
}

/** The indices that name something in the list, each once. */
export const within = (list: readonly unknown[], ids: readonly number[]): number[] =>
  [...new Set(ids)].filter(i => Number.isInteger(i) && i >= 0 && i < list.length);

export function transformVerts(
  cage: FormCage,
  ids: readonly number[],
  move: (p: Vec3, index: number) => Vec3,
): FormCage {
  for (const i of within(cage.verts, ids)) cage.verts[i] = move(cage.verts[i], i);
  return cage;
}

/** Appends a vertex and gives its index. */
export const addVertex = (cage: FormCage, p: Vec3): number => cage.verts.push(p) - 1;
