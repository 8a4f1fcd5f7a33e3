// Mirrored and turned copies of a cage, and edits that repeat on them. Twins are paired by position.
import { dist, type Vec3 } from '../../base/vec';
import {
  type Axis,
  appendCage,
  axisIndex,
  between,
  cageEdges,
  cloneCage,
  edgeEnds,
  edgeKey,
  type FormCage,
} from './cage';
import { insertEdgeLoop } from './edges';
import { weldVerts } from './weld';

export interface Symmetry {
  /** The plane square to `axis` at the coordinate `at`. */
  mirror: { axis: Axis; at: number } | null;
  /** Repeats about a world axis through the origin. */
  circular: { axis: Axis; count: number } | null;
}

const withCoordinate = (p: Vec3, k: number, value: number) => p.map((c, i) => (i === k ? value : c)) as Vec3;
const mirrored = (p: Vec3, k: number, at: number): Vec3 => withCoordinate(p, k, 2 * at - p[k]);

/** Turned by a part of a full turn, in the plane of the other two axes taken in the order x, y, z. */
function turned(p: Vec3, axis: Axis, part: number): Vec3 {
  const [u, v] = [0, 1, 2].filter(k => k !== axisIndex(axis));
  const [cos, sin] = [Math.cos(part * 2 * Math.PI), Math.sin(part * 2 * Math.PI)];
  const q: Vec3 = [...p];
  q[u] = p[u] * cos - p[v] * sin;
  q[v] = p[u] * sin + p[v] * cos;
  return q;
}

/** Adds the mirror image and welds the seam. */
export function mirrorCage(cage: FormCage, axis: Axis = 'x', at = 0): FormCage {
  const k = axisIndex(axis);
  const image = cloneCage(cage);
  image.verts = image.verts.map(p => mirrored(p, k, at));
  for (const face of image.faces) face.reverse();
  return weldVerts(appendCage(cage, image));
}

/** Repeats the cage about an axis, `count` times in all, and welds the seams. */
export function repeatAround(cage: FormCage, count: number, axis: Axis): FormCage {
  const sector = cloneCage(cage);
  for (let k = 1; k < count; k++)
    appendCage(cage, { ...sector, verts: sector.verts.map(p => turned(p, axis, k / count)) });
  return weldVerts(cage);
}

/** Finds the vertex at a position, on a grid of 0.001 mm. */
export function finder(cage: FormCage): (p: Vec3) => number | undefined {
  const cell = (p: Vec3) => p.map(c => Math.round(c * 1000)).join();
  const vertices = new Map(cage.verts.map((p, v) => [cell(p), v]));
  return p => vertices.get(cell(p));
}

/** One of the ways in which a symmetry lays the form on itself. */
export interface Image {
  of(p: Vec3): Vec3;
  /** Faces run the other way round in it. */
  flips: boolean;
}

export function imagesOf({ mirror, circular }: Symmetry): Image[] {
  const sides: Image[] = [{ of: p => p, flips: false }];
  if (mirror) sides.push({ of: p => mirrored(p, axisIndex(mirror.axis), mirror.at), flips: true });
  const { axis, count } = circular ?? { axis: 'z', count: 1 };
  const sectors = (side: Image) =>
    Array.from(
      { length: count },
      (_, k): Image => ({ ...side, of: p => turned(side.of(p), axis, k / count) }),
    );
  return sides.flatMap(sectors).slice(1);
}

/** A loop across the ring of an edge, and its twins where it is not its own. */
export function insertLoopSymmetric(cage: FormCage, key: string, t: number, symmetry: Symmetry): void {
  const [a, b] = edgeEnds(key).map(v => cage.verts[v]);
  insertEdgeLoop(cage, key, t);
  const cut = [t, 1 - t].map(part => between(a, b, part)).find(p => finder(cage)(p) !== undefined);
  if (cut) for (const image of imagesOf(symmetry)) insertLoopThrough(cage, image.of(cut));
}

function insertLoopThrough(cage: FormCage, p: Vec3): void {
  if (finder(cage)(p) !== undefined) return;
  for (const { a, b } of cageEdges(cage).values()) {
    const part = dist(cage.verts[a], p) / dist(cage.verts[a], cage.verts[b]);
    if (!(part < 1 && dist(between(cage.verts[a], cage.verts[b], part), p) < 1e-3)) continue;
    // Which end a loop is measured from shows only once it is there.
    const tried = insertEdgeLoop(cloneCage(cage), edgeKey(a, b), part);
    const fits = tried.verts.slice(cage.verts.length).some(q => dist(q, p) < 1e-3);
    return void insertEdgeLoop(cage, edgeKey(a, b), fits ? part : 1 - part);
  }
}

/**
 * Puts vertices at new places, and their twins and sector copies with them. `base` is the cage before
 * the move, in which they are paired. Frozen vertices stay.
 */
export function moveSymmetric(
  cage: FormCage,
  base: FormCage,
  places: ReadonlyMap<number, Vec3>,
  { mirror, circular }: Symmetry,
): void {
  const frozen = new Set(cage.frozen);
  const moving = [...places].filter(([v]) => !frozen.has(v));
  for (const [v, p] of moving) cage.verts[v] = p;
  if (!mirror && !circular) return;

  const at = finder(base);
  const follow = (v: number | undefined, p: Vec3) => {
    if (v !== undefined && !places.has(v) && !frozen.has(v)) cage.verts[v] = p;
  };
  if (mirror) {
    const k = axisIndex(mirror.axis);
    for (const [v, p] of moving) {
      const twin = at(mirrored(base.verts[v], k, mirror.at));
      if (twin === v) cage.verts[v] = withCoordinate(p, k, mirror.at);
      else follow(twin, mirrored(p, k, mirror.at));
    }
  }
  if (circular)
    for (const [v] of moving)
      for (let k = 1; k < circular.count; k++) {
        const turn = (p: Vec3) => turned(p, circular.axis, k / circular.count);
        follow(at(turn(base.verts[v])), turn(cage.verts[v]));
      }
}
