// What of a cage lies under the pointer: a vertex before an edge before a face. Vertices and edges
// are found on the screen, also behind the surface; faces by a ray.
import { type BufferGeometry, DoubleSide, type Ray } from 'three';
import { MeshBVH } from 'three-mesh-bvh';
import type { Vec3 } from '../../base/vec';
import { type CageEdge, cageEdges, edgeKey, type FormCage } from '../../engine/form/cage';
import { triangleOwners } from '../../engine/form/subdivide';
import { segDist2 } from '../../viewer/picking';
import { LEVELS, surfaceOf } from './display';
import type { FormSelItem, PickFilter } from './selection';

/** Pixels. */
const VERTEX_REACH = 9;
const EDGE_REACH = 7;

/** How the view sees the world now. */
export interface Sight {
  /** Window pixels; null behind the camera. */
  project(p: Vec3): [x: number, y: number] | null;
  ray(x: number, y: number): Ray;
}

/** `d` is in pixels, for a face along the ray. */
export type FormHit = FormSelItem & { d: number };

/** Holds for one state of the cage. What it needs is worked out at the first pick, not during a drag. */
export class Picker {
  private edges?: CageEdge[];
  private skins?: { tree: MeshBVH; owners: number[] }[];

  constructor(
    private readonly cage: FormCage,
    private readonly smooth: BufferGeometry | null,
  ) {}

  pick(sight: Sight, x: number, y: number, filter: PickFilter): FormHit | null {
    const wants = (kind: PickFilter) => filter === 'auto' || filter === kind;
    const seen = filter === 'f' ? [] : this.cage.verts.map(sight.project);
    if (wants('v')) {
      const [id, d] = nearest(seen, VERTEX_REACH, p => (p ? Math.hypot(p[0] - x, p[1] - y) : Infinity));
      if (id >= 0) return { kind: 'v', id, d };
    }
    if (wants('e')) {
      const edges = (this.edges ??= [...cageEdges(this.cage).values()]);
      const [e, d] = nearest(edges, EDGE_REACH, ({ a, b }) =>
        seen[a] && seen[b] ? segDist2(x, y, seen[a], seen[b]).d : Infinity,
      );
      if (e >= 0) return { kind: 'e', id: edgeKey(edges[e].a, edges[e].b), d };
    }
    return wants('f') && this.cage.faces.length ? this.face(sight.ray(x, y)) : null;
  }

  private face(ray: Ray): FormHit | null {
    const skin = (geometry: BufferGeometry, levels: number) => ({
      tree: new MeshBVH(geometry, { indirect: true }),
      owners: triangleOwners(this.cage, levels),
    });
    this.skins ??= [skin(surfaceOf(this.cage, 0), 0), ...(this.smooth ? [skin(this.smooth, LEVELS)] : [])];
    const hits = this.skins.flatMap(({ tree, owners }): FormHit[] => {
      const hit = tree.raycastFirst(ray, DoubleSide);
      return hit ? [{ kind: 'f', id: owners[hit.faceIndex!], d: hit.distance }] : [];
    });
    return hits.sort((a, b) => a.d - b.d)[0] ?? null;
  }
}

/** The first of the nearest that are closer than `reach`; -1 when none is. */
function nearest<T>(list: readonly T[], reach: number, gap: (item: T) => number): [index: number, d: number] {
  let [best, least] = [-1, reach];
  list.forEach((item, i) => {
    const d = gap(item);
    if (d < least) [best, least] = [i, d];
  });
  return [best, least];
}
