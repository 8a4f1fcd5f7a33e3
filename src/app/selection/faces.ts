// The faces of a shown body as a rule asks about them: those of the kernel, or, of a body that is held as
// triangles, its smooth regions.
import { addTo } from '../../base/maps';
import { area, attempt, type Bounds, bounds, edgesOf } from '../../engine/kernel/occt';
import type { KernelShape } from '../../engine/kernel/types';
import { meshArea, meshBounds, type TriMesh } from '../../engine/meshops';
import type { DisplayedBody } from '../../viewer/types';
import { cornersOf, distinctFaces } from '../display/displayed-body';

export interface Face {
  id: number;
  box(): Bounds | undefined;
  area(): number | undefined;
  /** Equal for the two faces that share one. */
  edges(): readonly unknown[];
}

export const bbOf = (shape: KernelShape): Bounds | undefined => attempt(() => bounds(shape));

const kernelFace = ([id, face]: [number, KernelShape]): Face => ({
  id,
  box: () => bbOf(face),
  area: () => attempt(() => area(face)),
  edges: () => attempt(() => edgesOf(face)) ?? [],
});

function regionFace(id: number, { pos, idx }: TriMesh): Face {
  const next = (corner: number) => idx[corner % 3 === 2 ? corner - 2 : corner + 1];
  return {
    id,
    box: () => meshBounds({ pos, idx }),
    area: () => meshArea({ pos, idx }),
    edges: () =>
      Array.from(idx, (a, corner) => Math.min(a, next(corner)) * pos.length + Math.max(a, next(corner))),
  };
}

export function facesOfBody(body: DisplayedBody): Face[] {
  const mesh = body.shape.faceted?.mesh;
  if (!mesh) return [...body.faces].map(kernelFace);
  // The view has a vertex for each corner of each triangle, in the order of the mesh.
  return distinctFaces(body).map(group =>
    regionFace(group.faceId, {
      pos: mesh.pos,
      idx: Uint32Array.from(cornersOf(body, group), corner => mesh.idx[corner]),
    }),
  );
}

const graphs = new WeakMap<DisplayedBody['faceGroups'], Map<number, number[]>>();

/** For each face, those that share an edge with it. */
export function neighboursOf(body: DisplayedBody): Map<number, number[]> {
  let graph = graphs.get(body.faceGroups);
  if (graph) return graph;
  graphs.set(body.faceGroups, (graph = new Map()));
  const around = new Map<unknown, number[]>();
  const faces = facesOfBody(body).map(({ id, edges }) => ({ id, edges: edges() }));
  for (const { id, edges } of faces) for (const edge of edges) addTo(around, edge, id);
  for (const { id, edges } of faces)
    graph.set(
      id,
      edges.flatMap(edge => around.get(edge)!.filter(other => other !== id)),
    );
  return graph;
}
