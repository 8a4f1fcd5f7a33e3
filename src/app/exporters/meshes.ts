// What the mesh formats write: the visible bodies of the design, whatever the view shows of them.
import { visibleBodies } from '../document/visible';
import { dist, type Vec3 } from '../../base/vec';
import {
  closedMesh,
  facesOf,
  kernelFailure,
  meshAnew,
  meshOfFacets,
  roughBounds,
} from '../../engine/kernel/occt';
import type { BodyRecord, KernelShape } from '../../engine/kernel/types';
import { type Detail, detailOf, finenessOf } from '../display/meshes';
import { bodyName } from '../document/names';

export interface ExportMesh {
  name: string;
  /** x, y, z of each vertex in world millimetres. */
  positions: Float32Array;
  /** Three vertex numbers for each triangle. */
  triangles: ArrayLike<number>;
}

export interface ShadedMesh extends ExportMesh {
  normals: Float32Array;
}

export const NOTHING = 'No visible bodies to export';

/** The closed skin of each body, as fine as on the screen unless `refinement` asks otherwise. */
export const meshesOf = (bodies = visibleBodies(), refinement: Detail = 'medium'): ExportMesh[] =>
  eachBody(bodies, refinement, (shape, fineness) => {
    const { pos, idx } = closedMesh(shape, ...fineness);
    return { positions: Float32Array.from(pos), triangles: idx };
  });

/** For pictures: each face has corners of its own, with their normals. */
export const shadedMeshesOf = (bodies = visibleBodies(), refinement: Detail = 'medium'): ShadedMesh[] =>
  eachBody(bodies, refinement, (shape, fineness) => {
    const { vertices, normals, triangles } = shape.faceted
      ? meshOfFacets(shape.faceted.mesh).meshData
      : meshAnew(facesOf(shape), ...fineness);
    return { positions: Float32Array.from(vertices), normals: Float32Array.from(normals), triangles };
  });

function eachBody<T>(
  bodies: BodyRecord[],
  refinement: Detail,
  mesh: (shape: KernelShape, fineness: [tolerance: number, angular: number]) => T,
): (T & { name: string })[] {
  if (!bodies.length) throw new Error(NOTHING);
  return bodies.map(body => {
    const name = bodyName(body);
    const detail = refinement === 'medium' ? detailOf(body.key) : refinement;
    try {
      return { name, ...mesh(body.shape, finenessOf(dist(...roughBounds(body.shape)), detail)) };
    } catch (cause) {
      throw new Error(`${name} cannot be exported. ${kernelFailure(cause) ?? (cause as Error).message}`, {
        cause,
      });
    }
  });
}

/** Hands each triangle's corners to the visitor, in order. */
export function tris(
  mesh: Pick<ExportMesh, 'positions' | 'triangles'>,
  visit: (a: Vec3, b: Vec3, c: Vec3) => void,
) {
  const { positions: p, triangles } = mesh;
  const at = (i: number): Vec3 => [p[3 * i], p[3 * i + 1], p[3 * i + 2]];
  for (let i = 0; i < triangles.length; i += 3)
    visit(at(triangles[i]), at(triangles[i + 1]), at(triangles[i + 2]));
}
