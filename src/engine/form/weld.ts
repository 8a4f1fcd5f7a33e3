// The edits that merge or drop vertices, and so give them new numbers. Creases and frozen marks follow.
import type { Vec3 } from '../../base/vec';
import { edgeEnds, edgeKey, type FormCage, meanOf, within } from './cage';

/** `to` gives a vertex its new index, or none when it goes. Faces that collapse go too. */
function renumber(cage: FormCage, to: (v: number) => number | undefined): void {
  const mapped = (ids: readonly number[]) => [...new Set(ids.map(to))].filter(v => v !== undefined);
  cage.faces = cage.faces.map(mapped).filter(face => face.length >= 3);
  const creases = (cage.creases ?? []).map(key => mapped(edgeEnds(key))).filter(ends => ends.length === 2);
  cage.creases = [...new Set(creases.map(([a, b]) => edgeKey(a, b)))];
  if (cage.frozen) cage.frozen = mapped(cage.frozen);
}

/** Drops the vertices that no face uses. */
export function compact(cage: FormCage): FormCage {
  const used = new Set(cage.faces.flat());
  let count = 0;
  const to = cage.verts.map((_, v) => (used.has(v) ? count++ : undefined));
  cage.verts = cage.verts.filter((_, v) => used.has(v));
  renumber(cage, v => to[v]);
  return cage;
}

export function deleteFaces(cage: FormCage, faceIds: readonly number[]): FormCage {
  const gone = new Set(faceIds);
  cage.faces = cage.faces.filter((_, f) => !gone.has(f));
  return compact(cage);
}

/** Merges the vertices that fall into one cell of a grid of `tol`. Faces that come to lie on each other all go. */
export function weldVerts(cage: FormCage, tol = 1e-6): FormCage {
  const cells = new Map<string, number>();
  const kept: Vec3[] = [];
  const to = cage.verts.map(p => {
    const cell = p.map(c => Math.round(c / tol)).join();
    if (!cells.has(cell)) cells.set(cell, kept.push(p) - 1);
    return cells.get(cell);
  });
  cage.verts = kept;
  renumber(cage, v => to[v]);

  const corners = cage.faces.map(face => [...face].sort((a, b) => a - b).join());
  const copies = new Map<string, number>();
  for (const key of corners) copies.set(key, (copies.get(key) ?? 0) + 1);
  cage.faces = cage.faces.filter((_, f) => copies.get(corners[f]) === 1);
  return cage;
}

/** Merges each group of vertices into its first, at their mean. */
export function weldGroups(cage: FormCage, groups: readonly (readonly number[])[]): FormCage {
  const to = new Map<number, number>();
  for (const group of groups) {
    cage.verts[group[0]] = meanOf(group.map(v => cage.verts[v]));
    for (const v of group) to.set(v, group[0]);
  }
  renumber(cage, v => to.get(v) ?? v);
  return compact(cage);
}

export function weldSelected(cage: FormCage, ids: readonly number[]): FormCage {
  const group = within(cage.verts, ids);
  return group.length < 2 ? cage : weldGroups(cage, [group]);
}
