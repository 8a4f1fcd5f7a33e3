// The kernel sets corners into triangles until they lie near their surface. On a long free-form face, as that of a coil
// or a pipe, it leaves out a stretch at times: triangles reach right through the tube, and part of the wall is missing.
import type { Poly_Triangulation } from 'replicad-opencascadejs';
import { cross, len, sub, type Vec2, type Vec3 } from '../../../../base/vec';
import type { KernelShape, MeshData } from '../../types';
import { areaOfFace, smoothPatch } from '../measure';
import {
  bordersOf,
  compound,
  edgesOf,
  facesOf,
  hashOf,
  isFlatFace,
  planeOfFace,
  surfaceType,
  take,
  wireCount,
  wiresOf,
} from '../shape';
import { type Keep, oc, type R, scoped, unbroken } from '../runtime';
import { detached, faceLike } from '../build';
import { isLoopedAtTip, withoutCovers } from './covered-holes';
import { edgeLines } from './edge-lines';
import { fillFlat } from './flat-faces';
import { type Corner, type Fineness, refine } from './refine';

interface Mesh extends MeshData {
  vertices: number[];
  normals: number[];
  triangles: number[];
}

/** The kernel's triangles, with nothing left out. */
export const wholeMesh = (shape: KernelShape, fineness: Fineness): Mesh =>
  withoutLines(shape, fineness) ?? withoutGaps(shape, fineness);

/** For a ring thinner than its triangles are exact: they may reach right across it. */
const NOTHING: Piece = { vertices: [], normals: [], triangles: [] };

function withoutGaps(shape: KernelShape, fineness: Fineness): Mesh {
  const mesh = withAllFaces(shape, fineness);
  const sharp = sharpAt(fineness);
  const faces = new Map(facesOf(shape).map(face => [hashOf(face), face]));
  const wholeOf = (face: KernelShape, group: Group): Piece | null => {
    if (isFlatFace(face)) {
      if (!isFlawed(mesh, group, face)) return null;
      return flatFace(face, fineness) ?? (areaIn(mesh, group) > 2 * areaOfFace(face) ? NOTHING : null);
    }
    const open = hasManyBorders(face) && isLoopedAtTip(face) && withOpenHoles(mesh, group, face, fineness);
    if (open) return open;
    const isCoarse = !ELEMENTARY.has(surfaceType(face)) && leavesSurface(mesh, group, 3 * fineness.tolerance);
    return isCoarse || hasGap(mesh, group, sharp) ? wholeFace(face, fineness.tolerance) : null;
  };
  const meshed = new Set(mesh.faceGroups.map(group => group.faceId));
  for (const [faceId, face] of faces)
    if (!meshed.has(faceId) && isFlatFace(face)) mesh.faceGroups.push({ start: 0, count: 0, faceId });
  const whole = mesh.faceGroups.flatMap(group => {
    const face = faces.get(group.faceId);
    const piece = face && wholeOf(face, group);
    return piece ? [[group.faceId, piece] as const] : [];
  });
  return whole.length ? withPieces(mesh, new Map(whole)) : mesh;
}

/** The cosine of a bend that no side of a triangle spans. */
const sharpAt = ({ angularTolerance }: Fineness): number => Math.cos(Math.max(0.8, 2.5 * angularTolerance));

/** The mesh of some faces as that of others, which stand for them. */
function meshFor(faces: readonly KernelShape[], meshed: readonly KernelShape[], mesh: Mesh): Mesh {
  const ids = new Map(meshed.map((face, i) => [hashOf(face), hashOf(faces[i])]));
  const faceGroups = mesh.faceGroups.map(group => ({ ...group, faceId: ids.get(group.faceId)! }));
  return { ...mesh, faceGroups };
}

const ELEMENTARY = new Set(['CYLINDRE', 'CONE', 'SPHERE', 'TORUS']);

/** Of round faces that are quickly measured. Rounded edges and corners are many, and have plain outlines. */
const hasManyBorders = (face: KernelShape): boolean =>
  ELEMENTARY.has(surfaceType(face)) && bordersOf(face).length > 4;

function areaIn(
  { vertices, triangles }: Pick<Mesh, 'vertices' | 'triangles'>,
  { start, count }: Pick<Group, 'start' | 'count'>,
): number {
  const corner = (i: number): Vec3 => [0, 1, 2].map(k => vertices[3 * triangles[i] + k]) as Vec3;
  let sum = 0;
  for (let t = start; t < start + count; t += 3) {
    const a = corner(t);
    sum += len(cross(sub(corner(t + 1), a), sub(corner(t + 2), a))) / 2;
  }
  return sum;
}

/** A face that the kernel cannot mesh at one fineness, and leaves out, or half of it, without a word, it often can at the next. */
function withAllFaces(shape: KernelShape, fineness: Fineness): Mesh {
  const { tolerance, angularTolerance } = fineness;
  const sharp = sharpAt(fineness);
  const meshAt = (finer: number, of = shape): Mesh =>
    unbroken(() =>
      (of as unknown as InstanceType<typeof R.Solid>).mesh({
        tolerance: tolerance * finer,
        angularTolerance: angularTolerance * Math.sqrt(finer),
      }),
    );
  const missingIn = (mesh: Mesh, of = shape): KernelShape[] => {
    const covered = new Map(mesh.faceGroups.map(group => [group.faceId, group]));
    const isMissing = (face: KernelShape) => {
      const group = covered.get(hashOf(face));
      // Of a narrow face with a corner where its surface closes, some triangles may reach around all of that.
      const isDoubtful = (own: Group) =>
        hasManyBorders(face) || (ELEMENTARY.has(surfaceType(face)) && hasGap(mesh, own, sharp));
      if (group?.count ? !isDoubtful(group) : isFlatFace(face) && flatFace(face, fineness)) return false;
      const whole = areaOfFace(face);
      const share = group?.count ? areaIn(mesh, group) / whole : 0;
      // Slivers have none.
      return whole > 1e3 * tolerance ** 2 && !(share > 0.75 && share < 1.3);
    };
    return facesOf(of).filter(isMissing);
  };
  const mesh = meshAt(1);
  const missing = missingIn(mesh);
  if (!missing.length) return mesh;
  // All of a solid takes seconds at the finest, and a face that is spoilt has no triangles at any.
  const alone = missing.map(detached);
  for (const finer of [1.9, 0.43, 4, 0.17]) {
    if (alone.some(face => missingIn(meshAt(finer, face), face).length)) continue;
    const other = meshAt(finer);
    if (!missingIn(other).length) return other;
  }
  return mesh;
}

/** Where another part of a body touches a face along a line. */
export const linesWithin = (face: KernelShape): KernelShape[] =>
  bordersOf(face).flatMap(({ edge, way }) => (way ? [] : edge));

/**
 * Beside such a line the kernel sets no corners into a round face, and of a flat one it makes no triangles at all: the
 * face is meshed as if the line were not there.
 */
function withoutLines(shape: KernelShape, fineness: Fineness): Mesh | null {
  const faces = facesOf(shape);
  if (!faces.some(face => linesWithin(face).length)) return null;
  const plain = faces.map(face => {
    const lines = linesWithin(face);
    const isOutline = (wire: KernelShape) => edgesOf(wire).some(edge => !lines.includes(edge));
    return lines.length ? faceLike(face, wiresOf(face).filter(isOutline)) : face;
  });
  return meshFor(faces, plain, withoutGaps(compound(plain), fineness));
}

function withOpenHoles(
  mesh: Mesh,
  { start, count }: Group,
  face: KernelShape,
  fineness: Fineness,
): Piece | null {
  const own = mesh.triangles.slice(start, start + count);
  const first = own.reduce((least, v) => Math.min(least, v), Infinity);
  const end = own.reduce((most, v) => Math.max(most, v), -1) + 1;
  const [vertices, normals] = [mesh.vertices, mesh.normals].map(list => list.slice(3 * first, 3 * end));
  const covered = own.map(v => v - first);
  const triangles = withoutCovers(face, vertices, covered, fineness);
  if (triangles.length === covered.length) return null;
  const offBy = (list: number[]) =>
    Math.abs(areaIn({ vertices, triangles: list }, { start: 0, count: list.length }) - areaOfFace(face));
  return offBy(triangles) < offBy(covered) ? { vertices, normals, triangles } : null;
}

/**
 * Among many corners the kernel leaves a piece of a flat face open at times, or covers a hole. As all corners lie on its
 * outlines, they tell how many triangles it has.
 */
function isFlawed({ triangles }: Mesh, { start, count }: Group, face: KernelShape): boolean {
  let [first, last] = [Infinity, -Infinity];
  for (let i = start; i < start + count; i++) {
    first = Math.min(first, triangles[i]);
    last = Math.max(last, triangles[i]);
  }
  const corners = last - first + 1;
  return count / 3 !== corners + 2 * wireCount(face) - 4;
}

function flatFace(face: KernelShape, fineness: Fineness): Piece | null {
  const lines = edgeLines(face, fineness).map(({ points }) => points);
  const piece = fillFlat(lines, planeOfFace(face).n);
  if (!piece) return null;
  const { vertices, normals, triangles } = piece;
  return { vertices: [...vertices], normals: [...normals], triangles: [...triangles] };
}

/** Whether a side of a triangle spans a bend that the kernel would never leave, or closes on itself. */
function hasGap({ vertices, normals, triangles }: Mesh, { start, count }: Group, sharp: number): boolean {
  const folded = new Set<string>();
  for (let t = start; t < start + count; t += 3)
    for (let k = 0; k < 3; k++) {
      const [a, b] = [triangles[t + k], triangles[t + ((k + 1) % 3)]];
      let [along, length] = [0, 0];
      for (let i = 0; i < 3; i++) {
        along += normals[3 * a + i] * normals[3 * b + i];
        length = Math.max(length, Math.abs(vertices[3 * a + i] - vertices[3 * b + i]));
      }
      if (along < sharp && length > 1e-3) return true;
      if (length > 1e-5) continue;
      // At a tip such a side is part of the outline, and belongs to one triangle.
      if (folded.has(`${b} ${a}`)) return true;
      folded.add(`${a} ${b}`);
    }
  return false;
}

/**
 * Whether the middle of a side lies farther from a smooth surface than it may, told by how the surface leans at both
 * ends. The kernel looks at few places only.
 */
function leavesSurface(
  { vertices, normals, triangles }: Mesh,
  { start, count }: Group,
  most: number,
): boolean {
  for (let t = start; t < start + count; t += 3)
    for (let k = 0; k < 3; k++) {
      const [a, b] = [3 * triangles[t + k], 3 * triangles[t + ((k + 1) % 3)]];
      let rise = 0;
      for (let i = 0; i < 3; i++)
        rise += (vertices[b + i] - vertices[a + i]) * (normals[b + i] - normals[a + i]);
      if (Math.abs(rise) > 8 * most) return true;
    }
  return false;
}

type Group = Mesh['faceGroups'][number];
type Piece = Pick<Mesh, 'vertices' | 'normals' | 'triangles'>;

/** Null where nothing is missing. */
const wholeFace = (face: KernelShape, tolerance: number): Piece | null =>
  scoped(keep => {
    const k = oc();
    const place = keep(new k.TopLoc_Location());
    const mesh = keep(k.BRep_Tool.Triangulation(face.wrapped, place, 0));
    const isReversed = face.wrapped.Orientation() === k.TopAbs_Orientation.TopAbs_REVERSED;
    const cornerAt = onSurface(keep, face, isReversed);
    const corners = cornersOf(mesh, cornerAt);
    const triangles = trianglesIn(mesh, isReversed);
    const before = corners.length;
    refine(corners, triangles, cornerAt, 1.2 * tolerance);
    if (corners.length === before) return null;
    const trsf = keep(place.Transformation());
    const ends = Array.from({ length: mesh.NbNodes() }, (_, i) =>
      take(keep(mesh.Node(i + 1)).Transformed(trsf)),
    );
    return {
      vertices: corners.flatMap(({ p }, i) => ends[i] ?? p),
      normals: corners.flatMap(({ n }) => unit(n)),
      triangles,
    };
  });

const unit = (n: number[]): number[] => {
  const length = Math.hypot(...n) || 1;
  return n.map(v => v / length);
};

function onSurface(keep: Keep, face: KernelShape, isReversed: boolean): (at: Vec2) => Corner {
  const { evaluate } = smoothPatch(keep, face);
  const sign = isReversed ? -1 : 1;
  const into = new Float64Array(6);
  return at => {
    evaluate(...at, into);
    const [x, y, z, nx, ny, nz] = into;
    return { at, p: [x, y, z], n: [sign * nx, sign * ny, sign * nz] };
  };
}

const cornersOf = (mesh: Poly_Triangulation, cornerAt: (at: Vec2) => Corner): Corner[] =>
  Array.from({ length: mesh.NbNodes() }, (_, i) => {
    const at = mesh.UVNode(i + 1);
    const corner = cornerAt([at.X(), at.Y()]);
    at.delete();
    return corner;
  });

function trianglesIn(mesh: Poly_Triangulation, isReversed: boolean): number[] {
  const order = isReversed ? [1, 3, 2] : [1, 2, 3];
  return Array.from({ length: mesh.NbTriangles() }, (_, t) => {
    const triangle = mesh.Triangle(t + 1);
    const corners = order.map(i => triangle.Value(i) - 1);
    triangle.delete();
    return corners;
  }).flat();
}

/** The same mesh with the triangles of some faces anew. */
function withPieces(mesh: Mesh, pieces: ReadonlyMap<number, Piece>): Mesh {
  const parts: Piece[] = [{ ...mesh, triangles: [] }];
  let [corners, sides] = [mesh.vertices.length / 3, 0];
  const faceGroups = mesh.faceGroups.map(({ start, count, faceId }) => {
    const piece = pieces.get(faceId);
    const first = corners;
    const triangles = piece
      ? piece.triangles.map(v => v + first)
      : mesh.triangles.slice(start, start + count);
    parts.push({ vertices: piece?.vertices ?? [], normals: piece?.normals ?? [], triangles });
    corners += (piece?.vertices.length ?? 0) / 3;
    sides += triangles.length;
    return { start: sides - triangles.length, count: triangles.length, faceId };
  });
  // Put together at once: one after the other, each would copy all that there is.
  return {
    vertices: parts.flatMap(part => part.vertices),
    normals: parts.flatMap(part => part.normals),
    triangles: parts.flatMap(part => part.triangles),
    faceGroups,
  };
}
