// What the display gets of a shape that is held as triangles. Each triangle is a face, whose id is its
// number counted from one; the kernel makes that face when it is asked for.
import { cornersOf, crossInto, type TriMesh, triangleCount } from '../../../meshops';
import type { KernelShape, ShapeMesh } from '../../types';
import { polygonFace } from '../build';
import { attempt } from '../runtime';

export const facetFace = (mesh: TriMesh, t: number): KernelShape => polygonFace(cornersOf(mesh, t));

/** Answers for any facet, and lists none. */
export class FacetFaces extends Map<number, KernelShape> {
  constructor(private mesh: TriMesh) {
    super();
  }
  override has(id: number): boolean {
    return id >= 1 && id <= triangleCount(this.mesh);
  }
  override get(id: number): KernelShape | undefined {
    return this.has(id) ? attempt(() => facetFace(this.mesh, id - 1)) : undefined;
  }
}

export function meshOfFacets(mesh: TriMesh): ShapeMesh {
  const { pos, idx } = mesh;
  const vertices = new Float32Array(3 * idx.length);
  const normals = new Float32Array(3 * idx.length);
  const normal = new Float64Array(3);
  const faceGroups = Array.from({ length: triangleCount(mesh) }, (_, t) => {
    const length = crossInto(normal, pos, idx[3 * t], idx[3 * t + 1], idx[3 * t + 2]) || 1;
    for (let corner = 3 * t; corner < 3 * t + 3; corner++)
      for (let k = 0; k < 3; k++) {
        vertices[3 * corner + k] = pos[3 * idx[corner] + k];
        normals[3 * corner + k] = normal[k] / length;
      }
    return { start: 3 * t, count: 3, faceId: t + 1, region: undefined };
  });
  return {
    meshData: { vertices, normals, triangles: idx.map((_, corner) => corner), faceGroups, places: idx },
    edgeData: { lines: [], edgeGroups: [] },
    edgeMids: new Map(),
    faces: new FacetFaces(mesh),
  };
}
