// Whether the edges of a wall end where their corners are, and its faces come to their edges.
import { dist, type Vec3 } from '../../../../../base/vec';
import type { KernelShape } from '../../../types';
import { oc, R } from '../../runtime';
import { edgesOf, edgeTolerance, isPole, pointsOnEdge, take, visit } from '../../shape';
import { heightOver } from './skin-corners';

interface Corner {
  /** A hash: it counts within this session only. */
  id: number;
  p: Vec3;
}
const corners = new WeakMap<KernelShape, Corner[]>();

/** The two sides of a wall are asked for many of the same edges. `places` holds what is known of other edges' corners. */
export function cornersOf(edge: KernelShape, places = new Map<number, Vec3>()): readonly Corner[] {
  let found = corners.get(edge);
  if (found) return found;
  corners.set(edge, (found = []));
  const { BRep_Tool, ReplicadShapeHasher, TopoDS } = oc();
  visit(edge, 'vertex', raw => {
    const id = ReplicadShapeHasher.HashCode(raw, R.HASH_CODE_MAX);
    let p = places.get(id);
    if (!p) {
      const vertex = TopoDS.Vertex(raw);
      places.set(id, (p = take(BRep_Tool.Pnt(vertex))));
      vertex.delete();
    }
    found.push({ id, p });
  });
  return found;
}

/** The kernel now and then leaves an edge as long as the one that it was made from. */
export function endAtCorners(edges: readonly KernelShape[]): boolean {
  const places = new Map<number, Vec3>();
  return edges.every(edge => {
    if (isPole(edge)) return true;
    const corners = cornersOf(edge, places);
    return pointsOnEdge(edge, [0, 1]).every(end => corners.some(({ p }) => dist(p, end) < LOOSE));
  });
}
/** Where free forms meet, an edge may end beside its corner, though within the tolerance of that. */
const LOOSE = 0.1;

/** Where a side of a wall ends before it comes to the plane of an opening, the kernel closes the rest by tolerance. */
export const reachEdges = (faces: readonly KernelShape[]): boolean =>
  faces.every(face =>
    edgesOf(face).every(
      edge =>
        edgeTolerance(edge) < LOOSE ||
        pointsOnEdge(edge, [0.1, 0.3, 0.6, 0.9]).every(p => heightOver(face, p) < LOOSE),
    ),
  );
