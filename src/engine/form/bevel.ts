// Edges of a cage widened into faces. Where several meet, the faces around the vertex fall into
// sectors, each with a copy of it; a run of edges tapers to its old end vertex.
import { addTo } from '../../base/maps';
import { Sets } from '../../base/sets';
import { dist, dot } from '../../base/vec';
import {
  addVertex,
  between,
  type CageEdge,
  cageEdges,
  commonNormal,
  type FormCage,
  faceCenter,
  faceNormal,
  meanOf,
  runs,
} from './cage';
import { compact } from './weld';

/** A vertex at which bevelled edges end. */
interface Corner {
  v: number;
  edges: CageEdge[];
  /** The copy that stands for the vertex in each face. */
  copies: Map<number, number>;
}

/**
 * Changes the cage it is given: vertices are added and its faces and creases replaced. Keys that
 * name no edge are passed over, and if none is left the cage comes back untouched.
 */
export function bevelEdges(cage: FormCage, keys: readonly string[], width = 1): FormCage {
  const all = cageEdges(cage);
  const chosen = [...new Set(keys)].flatMap(key => all.get(key) ?? []);
  if (!chosen.length) return cage;

  const edgesAt = byVertex(all.values());
  const corners = new Map<number, Corner>();
  for (const [v, edges] of byVertex(chosen)) {
    const copies = new Map<number, number>();
    // With several bevelled edges here, each sector gets one copy. With a single one, only the two
    // faces beside it get copies, and the old vertex stays as the tip of the taper.
    for (const sector of edges.length > 1 ? sectorsOf(edgesAt.get(v)!, edges) : flanksOf(edges[0])) {
      const target = meanOf(sector.map(f => faceCenter(cage, cage.faces[f])));
      // The width is taken as a share of the way to the centre of the faces, at most 0.45, so a
      // copy stays short of it. A width of 1 is 0.1 of a distance of 10, but 0.45 of a distance of
      // 2. The 1 avoids a division by zero.
      const part = Math.min(width / (dist(cage.verts[v], target) || 1), 0.45);
      const copy = addVertex(cage, between(cage.verts[v], target, part));
      for (const f of sector) copies.set(f, copy);
    }
    corners.set(v, { v, edges, copies });
  }

  // These must be built while the cage still has its old faces, because they read the winding and
  // the normals from them by face number.
  const added = [
    ...[...corners.values()].flatMap(corner => endTriangle(cage, corner)),
    ...chosen.flatMap(edge => strip(cage, edge, corners)),
    ...[...corners.values()].flatMap(corner => cornerPatch(cage, corner)),
  ];
  const rebuilt = cage.faces.map((face, f) => face.flatMap(v => cornersFor(corners.get(v), face, f) ?? v));
  cage.faces = [...rebuilt, ...added];
  const left = cageEdges(cage);
  // Creases go by the keys of edges, so those whose edge is gone after the rebuild are dropped.
  cage.creases = (cage.creases ?? []).filter(key => left.has(key));
  return compact(cage);
}

function byVertex(edges: Iterable<CageEdge>): Map<number, CageEdge[]> {
  const at = new Map<number, CageEdge[]>();
  for (const edge of edges) for (const v of [edge.a, edge.b]) addTo(at, v, edge);
  return at;
}

const isInner = (edge: CageEdge): boolean => edge.faces.length === 2;
/**
 * An edge on a border gives no flanks, hence no copies, and its end vertices stay in their faces.
 */
const flanksOf = (edge: CageEdge): number[][] => (isInner(edge) ? edge.faces.map(f => [f]) : []);

/** The faces at a vertex, in the groups that the bevelled edges part them into. */
function sectorsOf(edges: CageEdge[], bevelled: CageEdge[]): number[][] {
  const faces = [...new Set(edges.flatMap(edge => edge.faces))].sort((a, b) => a - b);
  // Faces that share an edge which is not bevelled belong together. At a cube's corner with all
  // three edges bevelled nothing is joined, which leaves three sectors; with two bevelled, the
  // third edge joins its faces and leaves two.
  const joined = new Sets(faces.length);
  for (const edge of edges)
    if (isInner(edge) && !bevelled.includes(edge))
      joined.join(faces.indexOf(edge.faces[0]), faces.indexOf(edge.faces[1]));
  const sectors = new Map<number, number[]>();
  for (const [i, f] of faces.entries()) addTo(sectors, joined.root(i), f);
  return [...sectors.values()];
}

const leaves = (face: number[], v: number, { a, b }: CageEdge): boolean => runs(face, v, v === a ? b : a);

/** What takes the vertex's place in a face. */
function cornersFor(corner: Corner | undefined, face: number[], f: number): number[] | undefined {
  const copy = corner?.copies.get(f);
  if (!corner || copy === undefined) return undefined;
  // At the end of a run the face keeps the old vertex beside the copy. The copy goes on the side
  // of the bevelled edge, so the order depends on whether the face leaves the vertex along that
  // edge or arrives by it.
  if (corner.edges.length > 1) return [copy];
  return leaves(face, corner.v, corner.edges[0]) ? [corner.v, copy] : [copy, corner.v];
}

function endTriangle(cage: FormCage, { v, edges, copies }: Corner): number[][] {
  if (edges.length > 1 || !copies.size) return [];
  const triangle = [v, ...copies.values()];
  // Faces that share an edge must run along it in opposite ways. If the first face now goes from v
  // to its copy, the triangle has to go from that copy to v, so it is reversed.
  return [leaves(cage.faces[edges[0].faces[0]], v, edges[0]) ? triangle.reverse() : triangle];
}

function strip(cage: FormCage, edge: CageEdge, corners: Map<number, Corner>): number[][] {
  if (!isInner(edge)) return [];
  // The digit tells the face and the letter the end: a1 is the corner at a on the side of the
  // first face.
  const [[a1, a2], [b1, b2]] = [edge.a, edge.b].map(v =>
    edge.faces.map(f => corners.get(v)!.copies.get(f) ?? v),
  );
  // If the first face runs from a to b, the strip closes from b1 back to a1, against it.
  const quad = runs(cage.faces[edge.faces[0]], edge.a, edge.b) ? [a1, a2, b2, b1] : [b1, b2, a2, a1];
  // Where both sides share a corner at one end, the repeat is dropped and the quad becomes a
  // triangle; with fewer than three corners left there is no face.
  const face = quad.filter((v, i) => v !== quad[(i + 1) % 4]);
  return face.length >= 3 ? [face] : [];
}

/** The face that closes the hole between three or more sectors. */
function cornerPatch(cage: FormCage, { edges, copies }: Corner): number[][] {
  const sectors = [...new Set(copies.values())];
  if (sectors.length < 3) return [];
  const links = edges.filter(isInner).map(edge => edge.faces.map(f => copies.get(f)!));
  const patch = [sectors[0]];
  // Each inner bevelled edge links the copies on its two sides. The walk goes from one copy to a
  // linked one not yet taken, which puts the corners in order around the hole; if the chain breaks
  // off, no patch is made.
  while (patch.length < sectors.length) {
    const next = links
      .filter(link => link.includes(patch.at(-1)!))
      .flat()
      .find(copy => !patch.includes(copy));
    if (next === undefined) return [];
    patch.push(next);
  }
  const outwards = commonNormal(cage, [...copies.keys()]);
  // The walk may have gone round either way, so the patch is turned to look the same way as the
  // faces that met here.
  return [dot(faceNormal(cage, patch), outwards) < 0 ? patch.reverse() : patch];
}
