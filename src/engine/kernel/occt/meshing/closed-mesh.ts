// The skin of a body as one closed mesh: for files, slicers and solvers. It does not depend on what was
// shown before. Faces are meshed together, their corners are shared, and what gaps are left are mended.
import { cross, dist, len, sub, type Vec3 } from '../../../../base/vec';
import { PointTable } from '../../../../base/weld';
import { allTriangles, type TriMesh } from '../../../meshops';
import type { KernelShape, MeshData } from '../../types';
import { orElse } from '../runtime';
import { areaOfFace, roughBounds } from '../measure';
import { mendSkin, type Skin } from './mend';
import { meshAnew, meshAnewByKernel } from './display-mesh';
import { facesOf, hashOf, solidsOf, surfaceType } from '../shape';

export interface ClosedMesh extends TriMesh {
  /** For each triangle, the place of its face in `facesOf(shape)`. */
  face: Uint32Array;
}

/** How far the triangles of a shape may lie from its faces where nobody asks for more, in millimetres. */
export const usualTolerance = (size: number): number => Math.max(0.004, 0.0004 * size);

/** A face that the kernel cannot mesh at one fineness it often can at the next. */
const TRIES = [1, 0.43, 1.9, 0.17];

/**
 * Corners are shared and keep their place in single precision, every side of a solid's triangle has its
 * opposite, triangles run counter-clockwise from outside and none is without area. Sheets stay open at
 * their rims. `tolerance` in millimetres, `angular` in radians. Fails in plain words on a faulty solid.
 */
export function closedMesh(
  shape: KernelShape,
  tolerance = usualTolerance(dist(...roughBounds(shape))),
  angular = 0.15,
): ClosedMesh {
  // A body of triangles goes as it is, holes and all: mending it is the user's choice.
  if (shape.faceted) return { ...shape.faceted.mesh, face: allTriangles(shape.faceted.mesh.idx) };
  const solids = solidsOf(shape);
  const inSolid = new Set(solids.flatMap(facesOf));
  const faces = facesOf(shape);
  const place = new Map(faces.map((face, i) => [hashOf(face), i]));
  const skinOf = (mesh: MeshData) => welded(mesh, place);

  const skins = solids.map(solid => closedSkin(solid, shape, skinOf, tolerance, angular));
  const sheets = faces.filter(face => !inSolid.has(face));
  if (sheets.length) skins.push(skinOf(meshAnew(sheets, tolerance, angular)));
  return joined(skins);
}

function closedSkin(
  solid: KernelShape,
  shape: KernelShape,
  skinOf: (mesh: MeshData) => Skin,
  tolerance: number,
  angular: number,
): Skin {
  const faces = facesOf(solid);
  for (const finer of TRIES)
    for (const mesher of [meshAnew, meshAnewByKernel]) {
      const skin = orElse(
        () => skinOf(mesher(faces, tolerance * finer, angular * Math.sqrt(finer))),
        () => null,
      );
      if (skin && followsSplines(skin, shape) && mendSkin(skin, tolerance)) return skin;
    }
  throw new Error(
    'Its faces do not close around a solid — change a size of the last features on it a little',
  );
}

/** On a long free-form face the kernel leaves out turns at times, and goes straight across, closed all the same. */
function followsSplines({ pos, idx, face }: Skin, shape: KernelShape): boolean {
  const covered = new Map<number, number>();
  const corner = (i: number): Vec3 => [pos[3 * idx[i]], pos[3 * idx[i] + 1], pos[3 * idx[i] + 2]];
  for (const [t, at] of face.entries()) {
    const [a, b, c] = [corner(3 * t), corner(3 * t + 1), corner(3 * t + 2)];
    covered.set(at, (covered.get(at) ?? 0) + len(cross(sub(b, a), sub(c, a))) / 2);
  }
  const whole = [...covered.values()].reduce((sum, part) => sum + part, 0);
  const faces = facesOf(shape);
  return [...covered].every(([at, part]) => {
    if (part < 0.02 * whole || surfaceType(faces[at]) !== 'BSPLINE_SURFACE') return true;
    return !(part < 0.93 * areaOfFace(faces[at]));
  });
}

/** Corners at one place become one; a triangle that has two of them goes. */
function welded({ vertices, triangles, faceGroups }: MeshData, place: Map<number, number>): Skin {
  const table = new PointTable(vertices.length / 3);
  const skin: Skin = { pos: [], idx: [], face: [] };
  const number = new Uint32Array(vertices.length / 3);
  for (let v = 0; v < number.length; v++) {
    number[v] = table.id(vertices, v);
    if (3 * table.count > skin.pos.length)
      skin.pos.push(vertices[3 * v], vertices[3 * v + 1], vertices[3 * v + 2]);
  }
  for (const { start, count, faceId } of faceGroups)
    for (let t = start; t < start + count; t += 3) {
      const [a, b, c] = [number[triangles[t]], number[triangles[t + 1]], number[triangles[t + 2]]];
      if (a === b || b === c || c === a) continue;
      skin.idx.push(a, b, c);
      skin.face.push(place.get(faceId) ?? 0);
    }
  return skin;
}

/** Without the corners that no triangle uses. */
function joined(skins: Skin[]): ClosedMesh {
  const pos: number[] = [];
  const idx = new Uint32Array(skins.reduce((sum, skin) => sum + skin.idx.length, 0));
  let at = 0;
  for (const skin of skins) {
    const number = new Int32Array(skin.pos.length / 3).fill(-1);
    for (const v of skin.idx) {
      if (number[v] < 0)
        number[v] = pos.push(skin.pos[3 * v], skin.pos[3 * v + 1], skin.pos[3 * v + 2]) / 3 - 1;
      idx[at++] = number[v];
    }
  }
  return { pos: Float64Array.from(pos), idx, face: Uint32Array.from(skins.flatMap(skin => skin.face)) };
}
