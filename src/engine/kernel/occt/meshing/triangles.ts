// Triangles to look things up in: as rough as the question allows, and free to leave narrow gaps between faces.
import { type TriMesh, triangleCount } from '../../../meshops';
import type { KernelShape } from '../../types';
import { roughSize } from '../measure';
import { attempt } from '../runtime';
import { compound, facesOf, hashOf } from '../shape';
import { meshAnew } from './display-mesh';
import { wholeMesh } from './whole-faces';

/** A ball of some metres would have millions of triangles to be as fine as a small part, and take minutes. */
const usualFineness = (shape: KernelShape): number => Math.max(0.05, 5e-5 * roughSize(shape));

/** `tolerance` in millimetres, `angular` in radians. The mesh may be shared: leave it as it is. */
export function trianglesOf(shape: KernelShape, wanted?: number, angular = 0.2): TriMesh {
  if (shape.faceted) return shape.faceted.mesh;
  const tolerance = wanted ?? usualFineness(shape);
  const faces = facesOf(shape);
  const { vertices, triangles } =
    faces.length > MANY_FACES
      ? meshAnew(faces, tolerance, angular)
      : wholeMesh(shape, { tolerance, angularTolerance: angular });
  return { pos: Float64Array.from(vertices), idx: Uint32Array.from(triangles) };
}

/** The kernel takes 200 KB for each that it sets into triangles, and keeps it: flat ones are better filled without it. */
const MANY_FACES = 500;

/** The triangles of some faces of a solid after those of others, from one mesh of all. */
export function trianglesOfEach(
  solid: KernelShape,
  groups: readonly (readonly KernelShape[])[],
  tolerance: number,
  angular: number,
): TriMesh[] {
  if (solid.faceted) return groups.map(faces => trianglesOf(compound([...faces]), tolerance, angular));
  const mesh = wholeMesh(solid, { tolerance, angularTolerance: angular });
  const pos = Float64Array.from(mesh.vertices);
  return groups.map(faces => {
    const own = new Set(faces.map(hashOf));
    const triangles = mesh.faceGroups
      .filter(({ faceId }) => own.has(faceId))
      .flatMap(({ start, count }) => mesh.triangles.slice(start, start + count));
    return { pos, idx: Uint32Array.from(triangles) };
  });
}

const counts = new WeakMap<KernelShape, number>();

/** 0 where the shape cannot be meshed. */
export function triCount(shape: KernelShape): number {
  if (!counts.has(shape)) counts.set(shape, attempt(() => triangleCount(trianglesOf(shape))) ?? 0);
  return counts.get(shape)!;
}
