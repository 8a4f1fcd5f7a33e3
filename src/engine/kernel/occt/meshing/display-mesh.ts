// Triangles and edge lines of a shape, for the display. They are kept face by face and edge by edge: a
// change to a body leaves most of its faces as they were.
import { mid, type Vec3 } from '../../../../base/vec';
import type { EdgeData, KernelShape, MeshData, ShapeMesh } from '../../types';
import {
  compound,
  edgesOf,
  facesOf,
  hashOf,
  isFlatFace,
  planeOfFace,
  pointOnEdge,
  segmentOf,
} from '../shape';
import { edgeLines } from './edge-lines';
import { meshOfFacets } from './facets';
import { type FacePiece, fillFlat, type Points } from './flat-faces';
import { withShapeInHand } from '../runtime';
import { isHair } from '../measure';
import type { Fineness } from './refine';
import { linesWithin, wholeMesh } from './whole-faces';

interface Piece extends FacePiece, Fineness {
  /** The lines that a flat face was filled between. */
  border?: Points[];
}

interface Store {
  pieces: WeakMap<KernelShape, Piece>;
  lines: WeakMap<KernelShape, Points>;
}

const emptyStore = (): Store => ({ pieces: new WeakMap(), lines: new WeakMap() });
const shown = emptyStore();

/** `tolerance` in millimetres, `angularTolerance` in radians. */
export const meshShape = (shape: KernelShape, tolerance: number, angularTolerance: number): ShapeMesh =>
  shape.faceted
    ? meshOfFacets(shape.faceted.mesh)
    : withShapeInHand(shape, () => meshForDisplay(shape, { tolerance, angularTolerance }));

function meshForDisplay(shape: KernelShape, fineness: Fineness): ShapeMesh {
  const faces = facesOf(shape);
  const edges = edgesOf(shape);
  return {
    meshData: meshFaces(shown, faces, edges, fineness),
    edgeData: joinLines(edges),
    edgeMids: new Map(edges.map((edge): [number, Vec3] => [hashOf(edge), midOf(edge)])),
    faces: new Map(faces.map(face => [hashOf(face), face])),
  };
}

/** Faces meshed at different times do not meet; these are meshed together. */
export const meshAnew = (
  faces: readonly KernelShape[],
  tolerance: number,
  angularTolerance: number,
): MeshData => meshFaces(emptyStore(), faces, faces.flatMap(edgesOf), { tolerance, angularTolerance });

/** The same with the flat faces left to the kernel too: slow where they have many holes. */
export function meshAnewByKernel(
  faces: readonly KernelShape[],
  tolerance: number,
  angularTolerance: number,
): MeshData {
  const store = emptyStore();
  meshAll(store, faces, [], { tolerance, angularTolerance });
  return joinPieces(store, faces);
}

function meshFaces(
  store: Store,
  faces: readonly KernelShape[],
  edges: readonly KernelShape[],
  fineness: Fineness,
): MeshData {
  const round = faces.filter(face => !isFlatFace(face) && !isFineEnough(store.pieces.get(face), fineness));
  meshAll(store, round, edges, fineness);
  for (const face of faces) if (isFlatFace(face)) meshFlat(store, face, fineness);
  return joinPieces(store, faces);
}

const mids = new WeakMap<KernelShape, Vec3>();

function midOf(edge: KernelShape): Vec3 {
  const ends = segmentOf(edge);
  if (ends) return mid(...ends);
  let middle = mids.get(edge);
  if (!middle) mids.set(edge, (middle = pointOnEdge(edge, 0.5)));
  return middle;
}

/** A body that grew or shrank a little keeps its triangles. */
function isFineEnough(piece: Piece | undefined, { tolerance, angularTolerance }: Fineness): boolean {
  if (!piece) return false;
  const ratio = piece.tolerance / tolerance;
  return piece.angularTolerance === angularTolerance && ratio > 0.7 && ratio < 1.5;
}

/** Leaves the triangles, and the lines along the edges, to the kernel. */
function meshAll(
  { pieces, lines }: Store,
  faces: readonly KernelShape[],
  edges: readonly KernelShape[],
  fineness: Fineness,
): void {
  if (!faces.length) return;
  const all = compound(faces);
  const { vertices, normals, triangles, faceGroups } = wholeMesh(all, fineness);
  const groups = new Map(faceGroups.map(group => [group.faceId, group]));
  for (const face of faces) {
    const { start, count } = groups.get(hashOf(face)) ?? { start: 0, count: 0 };
    const own = triangles.slice(start, start + count);
    const first = own.reduce((least, v) => Math.min(least, v), vertices.length);
    const end = own.reduce((most, v) => Math.max(most, v), -1) + 1;
    pieces.set(face, {
      ...fineness,
      vertices: Float32Array.from(vertices.slice(3 * first, 3 * end)),
      normals: Float32Array.from(normals.slice(3 * first, 3 * end)),
      triangles: Uint32Array.from(own, v => v - first),
    });
  }

  const byHash = new Map(edges.map(edge => [hashOf(edge), edge]));
  for (const { edgeId, points } of edgeLines(all, fineness)) {
    const edge = byHash.get(edgeId);
    const known = edge && lines.get(edge);
    if (edge && !(known?.length === points.length && points.every((v, i) => v === known[i])))
      lines.set(edge, points);
  }
}

/** Fills a flat face between the lines that its neighbours have. */
function meshFlat(store: Store, face: KernelShape, fineness: Fineness): void {
  const { pieces } = store;
  const edges = edgesOf(face);
  const border = edges.map(edge => lineOf(store, edge));
  const known = pieces.get(face);
  if (known?.border?.every((line, i) => line === border[i])) return;
  if (known && !known.border && isFineEnough(known, fineness)) return;
  const closed = border.filter(line => line !== null);
  const within = linesWithin(face);
  const outlines = closed.filter((_, i) => !within.includes(edges[i]));
  const piece = closed.length === border.length && fillFlat(outlines, planeOfFace(face).n);
  if (piece) pieces.set(face, { ...piece, ...fineness, border: closed });
  // Where it has a bend, the kernel would go straight across with its triangles, and close the mouth of a case.
  else if (isHair(face)) pieces.set(face, { ...NOTHING, ...fineness, border: closed });
  else meshAll(store, [face], edges, fineness);
}

const NOTHING: FacePiece = {
  vertices: new Float32Array(),
  normals: new Float32Array(),
  triangles: new Uint32Array(),
};

/** Null for a curve that no other face has lined. */
function lineOf({ lines }: Store, edge: KernelShape): Points | null {
  const known = lines.get(edge);
  const ends = known ? null : segmentOf(edge);
  if (!ends) return known ?? null;
  const line = Float32Array.from(ends.flat());
  lines.set(edge, line);
  return line;
}

// ---------- from the parts to the whole

function joinPieces({ pieces }: Store, faces: readonly KernelShape[]): MeshData {
  const parts = faces.map(face => pieces.get(face)!);
  const total = (of: 'vertices' | 'triangles') => parts.reduce((sum, part) => sum + part[of].length, 0);
  const vertices = new Float32Array(total('vertices'));
  const normals = new Float32Array(vertices.length);
  const triangles = new Uint32Array(total('triangles'));
  let [v, t] = [0, 0];
  const faceGroups = parts.map((part, i) => {
    vertices.set(part.vertices, v);
    normals.set(part.normals, v);
    copyShifted(part.triangles, v / 3, triangles, t);
    const group = { start: t, count: part.triangles.length, faceId: hashOf(faces[i]) };
    v += part.vertices.length;
    t += part.triangles.length;
    return group;
  });
  return { vertices, normals, triangles, faceGroups };
}

/** By itself it runs twice as fast as among the rest. */
function copyShifted(from: Uint32Array, by: number, to: Uint32Array, at: number): void {
  for (let i = 0; i < from.length; i++) to[at + i] = from[i] + by;
}

function joinLines(edges: readonly KernelShape[]): EdgeData {
  const all = edges.flatMap(edge => {
    const line = lineOf(shown, edge);
    return line ? [{ edgeId: hashOf(edge), line }] : [];
  });
  const pairs = new Float32Array(all.reduce((sum, { line }) => sum + 2 * (line.length - 3), 0));
  let at = 0;
  const edgeGroups = all.map(({ edgeId, line }) => {
    const start = at / 3;
    for (let i = 0; i + 3 < line.length; i += 3) for (let k = 0; k < 6; k++) pairs[at++] = line[i + k];
    return { start, count: at / 3 - start, edgeId };
  });
  return { lines: pairs, edgeGroups };
}
