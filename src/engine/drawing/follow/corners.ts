// The corners between flat faces, by the names of those. A corner that was rounded or bevelled is still where its
// faces would meet: that is how the sides of a part are measured on paper and in the shop.
import { addTo } from '../../../base/maps';
import { add, cross, dist, dot, len, norm, scale, sub, type Vec3 } from '../../../base/vec';
import type { Arc, EdgeName, ModelEdge } from '../../hlr';
import { isRounding, sameEdge } from '../../kernel/picks';
import { SAME } from './landmarks';

export interface Plane {
  n: Vec3;
  /** Along the normal. */
  at: number;
}

interface Index {
  /** Edges by the names of the faces beside them. */
  byFace: Map<string, ModelEdge[]>;
  /** By their places, with the names of the faces there. */
  corners: Map<string, { p: Vec3; names: string[] }>;
  planes: Map<string, Plane | null>;
}

const known = new WeakMap<ModelEdge[], Index>();
const keyOf = (p: Vec3) => `${p.map(x => Math.round(x / SAME + 0.271))}`;
const faceNames = ({ name }: ModelEdge) => name?.w ?? [''];

function indexOf(edges: ModelEdge[]): Index {
  let index = known.get(edges);
  if (index) return index;
  known.set(edges, (index = { byFace: new Map(), corners: new Map(), planes: new Map() }));
  for (const edge of edges) {
    for (const name of faceNames(edge)) addTo(index.byFace, name, edge);
    for (const p of edge.arc?.closed ? [] : [edge.pts[0], edge.pts.at(-1)!]) {
      const corner = index.corners.get(keyOf(p)) ?? { p, names: [] };
      corner.names.push(...faceNames(edge).filter(name => !corner.names.includes(name)));
      index.corners.set(keyOf(p), corner);
    }
  }
  return index;
}

/** A face may have been merged with others since, or have come apart. */
function namesNow({ byFace }: Index, name: string): string[] {
  return byFace.has(name)
    ? [name]
    : [...byFace.keys()].filter(other => sameEdge({ w: [name] }, { w: [other] }) > 0);
}

/** Null for faces that do not lie in one plane. */
function planeOf({ byFace }: Index, names: string[]): Plane | null {
  // Of a full circle, `pts` lie on one line.
  const points = names
    .flatMap(name => byFace.get(name)!)
    .flatMap(({ pts, arc }) => (arc ? [...pts, add(arc.o, cross(arc.n, sub(pts[0], arc.o)))] : pts));
  if (!points.length) return null;
  const [o] = points;
  const farthest = (off: (p: Vec3) => number) => points.reduce((best, p) => (off(p) > off(best) ? p : best));
  const along = norm(sub(farthest(p => dist(p, o)), o)); // biome-ignore format: one step
  const across = sub(farthest(p => len(cross(sub(p, o), along))), o); // biome-ignore format: one step
  if (len(cross(along, across)) < SAME) return null;
  const n = norm(cross(along, across));
  const at = dot(o, n);
  return points.every(p => Math.abs(dot(p, n) - at) < SAME) ? { n, at } : null;
}

/** The plane of the face of this name, if it is one. */
export function flatFace(edges: ModelEdge[], name: string): Plane | null {
  const index = indexOf(edges);
  if (!index.planes.has(name)) index.planes.set(name, name ? planeOf(index, namesNow(index, name)) : null);
  return index.planes.get(name)!;
}

/** The axis and the radius of the face of this name, if all its round edges have the same. */
export function roundFace(edges: ModelEdge[], name: string): Arc | null {
  const index = indexOf(edges);
  const arcs = name
    ? namesNow(index, name).flatMap(own => index.byFace.get(own)!.flatMap(({ arc }) => arc ?? []))
    : [];
  const [first] = arcs;
  const isOne = ({ o, n, r }: Arc) =>
    Math.abs(r - first.r) < SAME &&
    len(cross(n, first.n)) < 1e-6 &&
    len(cross(sub(o, first.o), first.n)) < SAME;
  return arcs.length > 1 && arcs.every(isOne) ? first : null;
}

export const faceNamesOf = (edges: ModelEdge[]): string[] => [...indexOf(edges).byFace.keys()];
export const edgesOfFace = (edges: ModelEdge[], name: string): ModelEdge[] =>
  indexOf(edges).byFace.get(name) ?? [];

/** The names of all faces that meet at a point. */
export const namesAt = (edges: ModelEdge[], p: Vec3): string[] =>
  indexOf(edges).corners.get(keyOf(p))?.names ?? [];

/** The names of the three faces that meet at a point, while these are flat and nothing is rounded there. */
export function facesAt(edges: ModelEdge[], p: Vec3): string[] | undefined {
  const index = indexOf(edges);
  const names = index.corners.get(keyOf(p))?.names ?? [];
  const isFlat = (name: string) => name && !isRounding(name) && planeOf(index, [name]);
  return names.length === 3 && names.every(isFlat) ? names : undefined;
}

function whereMet([a, b, c]: Plane[]): Vec3 | undefined {
  const whole = dot(a.n, cross(b.n, c.n));
  if (Math.abs(whole) < 1e-3) return undefined;
  const parts = [scale(cross(b.n, c.n), a.at), scale(cross(c.n, a.n), b.at), scale(cross(a.n, b.n), c.at)];
  return scale(parts.reduce(add), 1 / whole);
}

/** A corner that was cut off has sharp edges in its place. */
function isRounded(edges: ModelEdge[], p: Vec3): boolean {
  const away = edges.map(({ pts }) => Math.min(...pts.map(q => dist(q, p))));
  const nearest = Math.min(...away);
  return edges.some((edge, i) => away[i] < nearest + SAME && faceNames(edge).some(isRounding));
}

/**
 * Where faces of these names meet, or would if nothing were rounded there. Null where something else was cut off;
 * undefined where that is in several places, or a face is not there.
 */
export function cornerOf(edges: ModelEdge[], faces: string[]): Vec3 | null | undefined {
  const index = indexOf(edges);
  const now = faces.map(name => namesNow(index, name));
  const sharp = [...index.corners.values()].filter(({ names }) =>
    now.every(called => called.some(name => names.includes(name))),
  );
  if (sharp.length) return sharp.length > 1 ? undefined : sharp[0].p;
  const planes = now.flatMap(names => planeOf(index, names) ?? []);
  const p = planes.length === faces.length ? whereMet(planes) : undefined;
  return p && (isRounded(edges, p) ? p : null);
}

/** Of the faces at a corner those that are still there. */
export const facesLeft = (edges: ModelEdge[], faces: string[]): string[] =>
  faces.filter(name => namesNow(indexOf(edges), name).length);

/** True when two edges lie on one face that is not flat, such as the wall of a hole. */
export function shareWall(edges: ModelEdge[], a?: EdgeName, b?: EdgeName): boolean {
  const index = indexOf(edges);
  const walls = (a?.w ?? []).map(name => namesNow(index, name)).filter(names => !planeOf(index, names));
  return walls.some(names => names.some(name => name && b?.w.includes(name)));
}

/** From a point along a direction to the flat one of two faces, as if their edge had not been bevelled. */
export function ontoFlat(edges: ModelEdge[], faces: EdgeName | undefined, p: Vec3, way: Vec3): Vec3 {
  const index = indexOf(edges);
  const planes = (faces?.w ?? []).flatMap(name => planeOf(index, namesNow(index, name)) ?? []);
  const plane = planes.find(({ n }) => Math.abs(dot(n, way)) > 0.1);
  return plane ? add(p, scale(way, (plane.at - dot(p, plane.n)) / dot(way, plane.n))) : p;
}
