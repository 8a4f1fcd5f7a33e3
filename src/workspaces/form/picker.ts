// What of a cage lies under the pointer: a vertex before an edge before a face. Vertices and edges
// are found on the screen, unless the form hides them; faces by a ray.
import { type BufferGeometry, DoubleSide, type Ray, Vector3 } from 'three';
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
const SAME_PLACE = 0.01;
/** As a part of the distance from the eye: a face does not hide its own edges. */
const SKIN_DEEP = 1e-4;

/** How the view sees the world now. */
export interface Sight {
  /** Window pixels; null behind the camera. */
  project(p: Vec3): [x: number, y: number] | null;
  ray(x: number, y: number): Ray;
}

/** `d` is in pixels, for a face along the ray. */
export type FormHit = FormSelItem & { d: number };

/** A vertex or an edge within reach, and its point that is nearest to the pointer. */
interface Near {
  hit: FormHit;
  point: Vector3;
}

/** Holds for one state of the cage. What it needs is worked out at the first pick, not during a drag. */
export class Picker {
  private edges?: CageEdge[];
  private madeSkins?: { tree: MeshBVH; owners: number[] }[];

  constructor(
    private readonly cage: FormCage,
    private readonly smooth: BufferGeometry | null,
    /** The cage is drawn through the form, so its far side can be seen and picked, too. */
    private readonly seeThrough: boolean,
  ) {}

  pick(sight: Sight, x: number, y: number, filter: PickFilter): FormHit | null {
    const wants = (kind: PickFilter) => filter === 'auto' || filter === kind;
    const ray = sight.ray(x, y).clone();
    const seen = filter === 'f' ? [] : this.cage.verts.map(sight.project);
    const depth = ({ point }: Near) => point.dot(ray.direction);
    const best = (found: Near[]) => {
      found.sort((a, b) =>
        Math.abs(a.hit.d - b.hit.d) > SAME_PLACE ? a.hit.d - b.hit.d : depth(a) - depth(b),
      );
      return found.find(({ point }) => this.seeThrough || !this.hides(sight, point))?.hit;
    };
    return (
      (wants('v') && best(this.verticesNear(seen, x, y))) ||
      (wants('e') && best(this.edgesNear(seen, x, y, ray))) ||
      (wants('f') && this.face(ray)) ||
      null
    );
  }

  private verticesNear(seen: (number[] | null)[], x: number, y: number): Near[] {
    return seen.flatMap((p, id): Near[] => {
      const d = p ? Math.hypot(p[0] - x, p[1] - y) : Infinity;
      return d < VERTEX_REACH ? [{ hit: { kind: 'v', id, d }, point: this.vertex(id) }] : [];
    });
  }

  private edgesNear(seen: (number[] | null)[], x: number, y: number, ray: Ray): Near[] {
    const found: Near[] = [];
    for (const { a, b } of (this.edges ??= [...cageEdges(this.cage).values()])) {
      const d = seen[a] && seen[b] ? segDist2(x, y, seen[a], seen[b]).d : Infinity;
      if (d >= EDGE_REACH) continue;
      const point = new Vector3();
      ray.distanceSqToSegment(this.vertex(a), this.vertex(b), undefined, point);
      found.push({ hit: { kind: 'e', id: edgeKey(a, b), d }, point });
    }
    return found;
  }

  private vertex(v: number): Vector3 {
    return new Vector3(...this.cage.verts[v]);
  }

  /**
   * Cage and surface must both lie in front: in a hollow the cage runs under the surface, and the far
   * side of the cage shows beside the smaller surface.
   */
  private hides(sight: Sight, point: Vector3): boolean {
    const ray = sight.ray(...(sight.project(point.toArray()) ?? [0, 0]));
    const far = ray.origin.distanceTo(point) * (1 - SKIN_DEEP);
    const skins = this.skins();
    return skins.length > 0 && skins.every(({ tree }) => tree.raycastFirst(ray, DoubleSide, 0, far));
  }

  private skins() {
    if (!this.cage.faces.length) return [];
    const skin = (geometry: BufferGeometry, levels: number) => ({
      tree: new MeshBVH(geometry, { indirect: true }),
      owners: triangleOwners(this.cage, levels),
    });
    this.madeSkins ??= [
      skin(surfaceOf(this.cage, 0), 0),
      ...(this.smooth ? [skin(this.smooth, LEVELS)] : []),
    ];
    return this.madeSkins;
  }

  private face(ray: Ray): FormHit | undefined {
    const hits = this.skins().flatMap(({ tree, owners }): FormHit[] => {
      const hit = tree.raycastFirst(ray, DoubleSide);
      return hit ? [{ kind: 'f', id: owners[hit.faceIndex!], d: hit.distance }] : [];
    });
    return hits.sort((a, b) => a.d - b.d)[0];
  }
}
