// What the mesh formats write: the visible bodies of the design, whatever the view shows of them.
import { m4Pt, type Vec3 } from '../../base/vec';
import type { BodyRecord } from '../../engine/kernel/types';
import { type Detail, meshFast, tessellate } from '../display/meshes';
import { bodyName } from '../document/names';
import { A } from '../state';

export interface ExportMesh {
  name: string;
  /** x, y, z of each vertex in world millimetres. */
  positions: Float32Array;
  normals: Float32Array;
  /** Three vertex numbers for each triangle. */
  triangles: ArrayLike<number>;
}

export const NOTHING = 'No visible bodies to export';

export const visibleBodies = (): BodyRecord[] =>
  A.result.bodies.filter(body => body.shape && !A.hidden.bodies.has(body.key));

/** The triangles as they are on the screen, unless `refinement` asks for coarser or finer ones. */
export function meshesOf(bodies = visibleBodies(), refinement: Detail = 'medium'): ExportMesh[] {
  if (!bodies.length) throw new Error(NOTHING);
  return bodies.map(body => {
    const own = refinement === 'medium' || A.detail[body.key] === refinement;
    const entry = own ? meshFast(body) : { ...tessellate(body.shape, refinement), xf: undefined };
    const { vertices, normals, triangles } = entry.meshData;
    const positions = Float32Array.from(vertices);
    const directions = Float32Array.from(normals);
    const { xf } = entry;
    if (xf) {
      const turn = [xf[0], xf[1], xf[2], 0, xf[4], xf[5], xf[6], 0, xf[8], xf[9], xf[10], 0, 0, 0, 0, 1];
      for (let i = 0; i < vertices.length; i += 3) {
        positions.set(m4Pt(xf, [vertices[i], vertices[i + 1], vertices[i + 2]]), i);
        directions.set(m4Pt(turn, [normals[i], normals[i + 1], normals[i + 2]]), i);
      }
    }
    return { name: bodyName(body), positions, normals: directions, triangles };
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
