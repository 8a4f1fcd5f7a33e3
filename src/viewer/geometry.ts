// Triangles and lines of the displayed bodies, kept from one rebuild to the next. A shape that did not change
// is handed over with the same lists, so the identity of a list is the key.
import { BufferAttribute, BufferGeometry, type Matrix4, Vector3 } from 'three';
import { MeshBVH } from 'three-mesh-bvh';
import type { Mat4 } from '../base/vec';
import type { FaceGroup } from '../engine/kernel/types';
import { edgeShades } from './edge-shades';
import { creaseLines, meshRegions, welded } from './mesh-regions';
import { matrixOf } from './matrix';
import { sphereOf } from './picking';
import type { BodyDisplayInput, DisplayedEdge } from './types';

const CREASE = 40; // degrees
const BVH_FROM = 3000; // triangle index entries

export interface BodyGeometry {
  faces: BufferGeometry;
  lines: BufferGeometry;
  meshy: boolean;
  /** Of a mesh body: the groups that know their smooth regions. */
  groups?: FaceGroup[];
  /** A moved copy, which draws with some lists of its source. */
  copy?: boolean;
}

interface EdgeEntry {
  base: DisplayedEdge[];
  movedBy?: string;
  moved?: DisplayedEdge[];
}

export class GeometryStore {
  private cache = new Map<object, BodyGeometry>();
  /** Source list, transform as text -> the object that stands for the moved copy in `cache`. */
  private moved = new Map<object, Map<string, object>>();
  private edges = new Map<object, EdgeEntry>();
  private used = new Set<object>();

  /** The body's geometry, in its true place unless it is being dragged. */
  geometryOf(b: BodyDisplayInput): BodyGeometry {
    const source = b.meshData.vertices as object;
    this.used.add(source);
    let own = this.cache.get(source);
    if (!own) this.cache.set(source, (own = build(b)));
    // A copy comes with groups of its own over the same triangles.
    if (own.groups !== b.meshData.faceGroups)
      own.groups?.forEach(({ region }, i) => {
        b.meshData.faceGroups[i].region = region;
      });
    if (!b.xf || b.xfLive) return own;

    const places = this.moved.get(source) ?? new Map<string, object>();
    this.moved.set(source, places);
    const place = b.xf.join();
    const key = places.get(place) ?? {};
    places.set(place, key);
    this.used.add(key);
    let copy = this.cache.get(key);
    if (!copy) this.cache.set(key, (copy = moveGeometry(own, b.xf)));
    return copy;
  }

  /** The body's pickable edges in world coordinates, as records of its own. */
  edgesOf(b: BodyDisplayInput, meshy: boolean): DisplayedEdge[] {
    this.used.add(b.edgeData);
    let entry = this.edges.get(b.edgeData);
    if (!entry) this.edges.set(b.edgeData, (entry = { base: meshy ? [] : edgeList(b) }));
    let list = entry.base;
    if (b.xf) {
      const place = b.xf.join();
      if (entry.movedBy !== place) {
        entry.movedBy = place;
        entry.moved = moveEdges(entry.base, matrixOf(b.xf));
      }
      list = entry.moved!;
    }
    return list.map(e => ({ id: e.id, pts: e.pts, mid: e.mid, body: b.key, sphere: e.sphere }));
  }

  /** Frees what no body asked for since the last call. */
  prune(): void {
    for (const key of this.edges.keys()) if (!this.used.has(key)) this.edges.delete(key);
    for (const [key, g] of this.cache) {
      if (this.used.has(key)) continue;
      free(g);
      this.cache.delete(key);
    }
    for (const [source, places] of this.moved) {
      for (const [place, key] of places) if (!this.cache.has(key)) places.delete(place);
      if (!places.size) this.moved.delete(source);
    }
    this.used.clear();
  }
}

function free({ faces, lines, copy }: BodyGeometry): void {
  if (copy) {
    faces.setIndex(null); // or the source would lose its triangles on the graphics card
    lines.deleteAttribute('color');
  }
  faces.boundsTree = undefined;
  faces.dispose();
  lines.dispose();
}

const floats = (list: ArrayLike<number>) =>
  new BufferAttribute(list instanceof Float32Array ? list : new Float32Array(list), 3);

function build(b: BodyDisplayInput): BodyGeometry {
  const { vertices, normals, triangles, faceGroups } = b.meshData;
  const faces = new BufferGeometry();
  faces.setAttribute('position', floats(vertices));
  faces.setAttribute('normal', floats(normals));
  faces.setIndex(
    new BufferAttribute(triangles instanceof Uint32Array ? triangles : new Uint32Array(triangles), 1),
  );
  finish(faces);
  const meshy = !!b.meshBody || b.mesh === true || b.edgeData.edgeGroups.length > 3000;
  const lines = new BufferGeometry();
  if (meshy) {
    const mesh = welded(faces, b.meshData.places);
    lines.setAttribute('position', new BufferAttribute(creaseLines(mesh, CREASE), 3));
    meshRegions(mesh, faceGroups, CREASE);
  } else {
    lines.setAttribute('position', floats(b.edgeData.lines));
  }
  lines.setAttribute('color', edgeShades(faces, lines, meshy));
  lines.computeBoundingSphere();
  return { faces, lines, meshy, groups: meshy ? faceGroups : undefined };
}

function finish(g: BufferGeometry): void {
  g.computeBoundingBox();
  g.computeBoundingSphere();
  if (g.index!.count > BVH_FROM) growWhenAsked(g);
}

/** Only pointers look for triangles: most steps of a drag are over before one does. */
function growWhenAsked(g: BufferGeometry): void {
  let tree: BufferGeometry['boundsTree'] | null = null;
  Object.defineProperty(g, 'boundsTree', {
    get: () => (tree === null ? (tree = treeOf(g)) : tree),
    set: value => {
      tree = value;
    },
  });
}

function treeOf(g: BufferGeometry): MeshBVH | undefined {
  try {
    return new MeshBVH(g, { indirect: true });
  } catch (error) {
    console.warn('Picking tests every triangle of a body:', error); // slower, still right
  }
}

function moveGeometry(own: BodyGeometry, xf: Mat4): BodyGeometry {
  const m = matrixOf(xf);
  const faces = new BufferGeometry();
  faces.setAttribute('position', own.faces.getAttribute('position').clone());
  faces.setAttribute('normal', own.faces.getAttribute('normal').clone());
  faces.setIndex(own.faces.index);
  faces.applyMatrix4(m);
  finish(faces);
  const lines = new BufferGeometry();
  lines.setAttribute('position', own.lines.getAttribute('position').clone());
  lines.setAttribute('color', own.lines.getAttribute('color'));
  lines.applyMatrix4(m);
  lines.computeBoundingSphere();
  return { faces, lines, meshy: own.meshy, copy: true };
}

function edgeList(b: BodyDisplayInput): DisplayedEdge[] {
  const { lines, edgeGroups } = b.edgeData;
  return edgeGroups.map(({ start, count, edgeId }) => {
    const pts: Vector3[] = [];
    for (let i = 3 * start; i < 3 * (start + count); i += 3) {
      const p = new Vector3(lines[i], lines[i + 1], lines[i + 2]);
      if (!pts.at(-1)?.equals(p)) pts.push(p); // each segment begins where the last one ended
    }
    return { id: edgeId, pts, mid: b.edgeMids.get(edgeId), body: b.key, sphere: sphereOf({ pts }) };
  });
}

function moveEdges(edges: DisplayedEdge[], m: Matrix4): DisplayedEdge[] {
  return edges.map(e => {
    const pts = e.pts.map(p => p.clone().applyMatrix4(m));
    return {
      ...e,
      pts,
      mid: e.mid && new Vector3(...e.mid).applyMatrix4(m).toArray(),
      sphere: sphereOf({ pts }),
    };
  });
}
