// Catmull–Clark subdivision with creases. The edge point is (a + b + mean of the face points) / 3 and
// not the textbook's: stored forms depend on it.
import type { Vec3 } from '../../base/vec';
import { edgeEnds, edgeKey, type FormCage, transformVerts } from './cage';

/** The edges in the order of `cageEdges`, in flat lists: this is the hot loop of every redraw. */
class EdgeTable {
  count = 0;
  /** The smaller and the larger end of each edge. */
  readonly low: Int32Array;
  readonly high: Int32Array;
  /** For each corner of each face, the edge that leaves it. */
  readonly leaving: Int32Array;
  // The edges that start at one vertex form a linked list.
  private readonly first: Int32Array;
  private readonly next: Int32Array;

  constructor({ verts, faces }: FormCage) {
    const corners = faces.reduce((sum, face) => sum + face.length, 0);
    this.low = new Int32Array(corners);
    this.high = new Int32Array(corners);
    this.leaving = new Int32Array(corners);
    this.next = new Int32Array(corners);
    this.first = new Int32Array(verts.length).fill(-1);
    let corner = 0;
    for (const face of faces)
      for (let i = 0; i < face.length; i++) {
        const [p, q] = [face[i], face[i + 1 < face.length ? i + 1 : 0]];
        this.leaving[corner++] = p < q ? this.edge(p, q) : this.edge(q, p);
      }
  }

  find(low: number, high: number): number {
    let e = this.first[low] ?? -1;
    while (e >= 0 && this.high[e] !== high) e = this.next[e];
    return e;
  }

  private edge(low: number, high: number): number {
    const known = this.find(low, high);
    if (known >= 0) return known;
    const e = this.count++;
    this.low[e] = low;
    this.high[e] = high;
    this.next[e] = this.first[low];
    this.first[low] = e;
    return e;
  }
}

/** A sum of points, and how many went into it, for each of many places. */
class Sums {
  readonly xyz: Float64Array;
  readonly count: Int32Array;

  constructor(places: number) {
    this.xyz = new Float64Array(3 * places);
    this.count = new Int32Array(places);
  }

  add(place: number, p: Vec3): void {
    this.xyz[3 * place] += p[0];
    this.xyz[3 * place + 1] += p[1];
    this.xyz[3 * place + 2] += p[2];
    this.count[place]++;
  }

  mean(place: number, k: number): number {
    return this.xyz[3 * place + k] / this.count[place];
  }
}

/** One step. Old vertices keep their indices; the face points follow them, then the edge points. */
export function subdivide(cage: FormCage): FormCage {
  const { verts, faces } = cage;
  const edges = new EdgeTable(cage);
  const firstEdgePoint = verts.length + faces.length;
  const points: Vec3[] = new Array(firstEdgePoint + edges.count);
  const quads: number[][] = [];

  const facesAtVertex = new Sums(verts.length);
  const facesAtEdge = new Sums(edges.count);
  let corner = 0;
  faces.forEach((face, f) => {
    const centre = centreOf(verts, face);
    points[verts.length + f] = centre;
    let arriving = edges.leaving[corner + face.length - 1];
    for (const v of face) {
      const leaving = edges.leaving[corner++];
      facesAtVertex.add(v, centre);
      facesAtEdge.add(leaving, centre);
      quads.push([v, firstEdgePoint + leaving, verts.length + f, firstEdgePoint + arriving]);
      arriving = leaving;
    }
  });

  const creased = new Uint8Array(edges.count);
  const creases: string[] = [];
  for (const key of cage.creases ?? []) {
    const [a, b] = edgeEnds(key);
    const e = edges.find(a, b);
    if (e < 0) continue;
    creased[e] = 1;
    creases.push(edgeKey(a, firstEdgePoint + e), edgeKey(firstEdgePoint + e, b));
  }

  const neighbours = new Sums(verts.length);
  const sharpNeighbours = new Sums(verts.length);
  for (let e = 0; e < edges.count; e++) {
    const [a, b] = [edges.low[e], edges.high[e]];
    const [p, q] = [verts[a], verts[b]];
    const sharp = creased[e] || facesAtEdge.count[e] < 2;
    neighbours.add(a, q);
    neighbours.add(b, p);
    if (sharp) {
      sharpNeighbours.add(a, q);
      sharpNeighbours.add(b, p);
    }
    const at = (k: number) => (sharp ? (p[k] + q[k]) / 2 : (p[k] + q[k] + facesAtEdge.mean(e, k)) / 3);
    points[firstEdgePoint + e] = [at(0), at(1), at(2)];
  }

  verts.forEach((p, v) => {
    const m = neighbours.count[v];
    const sharp = sharpNeighbours.count[v];
    const at = (k: number): number => {
      if (!m || sharp > 2) return p[k];
      if (sharp === 2) return 0.75 * p[k] + 0.25 * sharpNeighbours.mean(v, k);
      // Twice the mean of the edges' midpoints is the vertex plus the mean of its neighbours.
      return (facesAtVertex.mean(v, k) + neighbours.mean(v, k) + (m - 2) * p[k]) / m;
    };
    points[v] = [at(0), at(1), at(2)];
  });
  return { verts: points, faces: quads, creases };
}

function centreOf(verts: readonly Vec3[], face: readonly number[]): Vec3 {
  let [x, y, z] = [0, 0, 0];
  for (const v of face) {
    x += verts[v][0];
    y += verts[v][1];
    z += verts[v][2];
  }
  return [x / face.length, y / face.length, z / face.length];
}

/** After no steps it is the cage itself. */
export const subdivideN = (cage: FormCage, n: number): FormCage =>
  n > 0 ? subdivideN(subdivide(cage), n - 1) : cage;

export interface CageTriangles {
  pos: Float32Array;
  idx: Uint32Array;
  cage: FormCage;
}

export function cageToTriangles(coarse: FormCage, levels = 2): CageTriangles {
  const cage = subdivideN(coarse, levels);
  const pos = new Float32Array(3 * cage.verts.length);
  cage.verts.forEach((p, v) => {
    pos.set(p, 3 * v);
  });
  const idx: number[] = [];
  for (const face of cage.faces)
    for (let i = 1; i < face.length - 1; i++) idx.push(face[0], face[i], face[i + 1]);
  return { pos, idx: Uint32Array.from(idx), cage };
}

/** For each triangle of `cageToTriangles`, the face of the cage that it descends from. */
export const triangleOwners = (cage: FormCage, levels: number): number[] =>
  cage.faces.flatMap((face, f) =>
    new Array(levels ? 2 * face.length * 4 ** (levels - 1) : face.length - 2).fill(f),
  );

export function pullToSurface(cage: FormCage, ids: readonly number[]): FormCage {
  const smooth = subdivideN(cage, 2);
  return transformVerts(cage, ids, (_, v) => smooth.verts[v]);
}
