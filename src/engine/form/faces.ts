// Edits that replace faces of a cage: extrude, split and bridge.
import { addTo } from '../../base/maps';
import { add, dist, mid, scale } from '../../base/vec';
import {
  addVertex,
  cageEdges,
  commonNormal,
  edgeKey,
  type FormCage,
  faceCenter,
  runs,
  sidesOf,
  within,
} from './cage';
import { splitCreases, withSplitPoints } from './edges';

/** Moves a region out along its normals by a signed distance, and walls in its rim. */
export function extrudeFaces(cage: FormCage, faceIds: readonly number[], distance: number): FormCage {
  const chosen = new Set(within(cage.faces, faceIds));
  const facesAt = new Map<number, number[]>();
  for (const f of chosen) for (const v of cage.faces[f]) addTo(facesAt, v, f);
  const raised = new Map<number, number>();
  for (const [v, faces] of facesAt)
    raised.set(v, addVertex(cage, add(cage.verts[v], scale(commonNormal(cage, faces), distance))));

  for (const edge of cageEdges(cage).values()) {
    const inside = edge.faces.filter(f => chosen.has(f));
    if (inside.length !== 1) continue;
    const [a, b] = runs(cage.faces[inside[0]], edge.a, edge.b) ? [edge.a, edge.b] : [edge.b, edge.a];
    cage.faces.push([a, b, raised.get(b)!, raised.get(a)!]);
  }
  for (const f of chosen) cage.faces[f] = cage.faces[f].map(v => raised.get(v)!);
  return cage;
}

/** One quad for each corner of the faces. Their neighbours take the new midpoints as further corners. */
export function subdivideFaces(cage: FormCage, faceIds: readonly number[]): FormCage {
  const chosen = new Set(faceIds);
  const splits = new Map<string, number>();
  const midpoint = (a: number, b: number): number => {
    const key = edgeKey(a, b);
    if (!splits.has(key)) splits.set(key, addVertex(cage, mid(cage.verts[a], cage.verts[b])));
    return splits.get(key)!;
  };
  const quads = cage.faces.map((face, f) => {
    if (!chosen.has(f)) return null;
    const centre = addVertex(cage, faceCenter(cage, face));
    return sidesOf(face).map(([v, next], i) => [v, midpoint(v, next), centre, midpoint(face.at(i - 1)!, v)]);
  });
  cage.faces = cage.faces.flatMap((face, f) => quads[f] ?? [withSplitPoints(face, splits)]);
  splitCreases(cage, splits);
  return cage;
}

/** Replaces two faces by a tube between them; null when they are not two with as many corners. */
export function bridgeFaces(cage: FormCage, fa: number, fb: number): FormCage | null {
  if (within(cage.faces, [fa, fb]).length < 2) return null;
  const near = cage.faces[fa];
  const far = [...cage.faces[fb]].reverse();
  const n = near.length;
  if (far.length !== n) return null;
  const lengths = far.map((_, r) =>
    near.reduce((sum, v, i) => sum + dist(cage.verts[v], cage.verts[far[(i + r) % n]]), 0),
  );
  const r = lengths.indexOf(Math.min(...lengths));
  cage.faces = cage.faces.filter((_, f) => f !== fa && f !== fb);
  for (const [i, [a, b]] of sidesOf(near).entries())
    cage.faces.push([a, b, far[(i + 1 + r) % n], far[(i + r) % n]]);
  return cage;
}
