// Edits along the edges of a cage: rings and loops, new points, sliding.
import { mid } from '../../base/vec';
import {
  addVertex,
  between,
  type CageEdge,
  cageEdges,
  edgeEnds,
  edgeKey,
  type FormCage,
  neighboursOf,
  sideKeys,
} from './cage';

/** The new vertex of each edge that has been split. */
type Splits = ReadonlyMap<string, number>;

export const withSplitPoints = (face: readonly number[], splits: Splits): number[] =>
  sideKeys(face).flatMap((key, i) => (splits.has(key) ? [face[i], splits.get(key)!] : [face[i]]));

export function splitCreases(cage: FormCage, splits: Splits): void {
  cage.creases = (cage.creases ?? []).flatMap(key =>
    splits.has(key) ? edgeEnds(key).map(end => edgeKey(end, splits.get(key)!)) : key,
  );
}

/** The edges that lie opposite each other across quads, from one end of the ring to the other. */
export function edgeRing(cage: FormCage, startKey: string): string[] {
  const edges = cageEdges(cage);
  const start = edges.get(startKey);
  if (!start) return [];
  const seen = new Set([startKey]);
  const walk = (side: 0 | -1): string[] => {
    const found: string[] = [];
    for (let key = startKey, from = -1; found.length < 10_000; ) {
      const across = edges.get(key)!.faces.filter(f => f !== from);
      from = across.at(side) ?? -1;
      if (cage.faces[from]?.length !== 4) break;
      const sides = sideKeys(cage.faces[from]);
      key = sides[(sides.indexOf(key) + 2) % 4];
      if (seen.has(key)) break;
      seen.add(key);
      found.push(key);
    }
    return found;
  };
  const ahead = walk(0);
  return [...(start.faces.length > 1 ? walk(-1).reverse() : []), startKey, ...ahead];
}

/** A new loop across the ring of an edge, at the part `t` of each edge, measured from one side throughout. */
export function insertEdgeLoop(cage: FormCage, startKey: string, t = 0.5): FormCage {
  const edges = cageEdges(cage);
  const splits = new Map<string, number>();
  let before: { edge: CageEdge; from: number } | undefined;
  for (const key of edgeRing(cage, startKey)) {
    const edge = edges.get(key)!;
    const from = before ? endBeside(cage, edge, before.edge, before.from) : edge.a;
    splits.set(key, addVertex(cage, between(cage.verts[from], cage.verts[otherEnd(edge, from)], t)));
    before = { edge, from };
  }
  if (!splits.size) return cage;
  const cuts = new Set(splits.values());
  cage.faces = cage.faces.flatMap(face => {
    const corners = withSplitPoints(face, splits);
    if (corners.length !== face.length + 2) return [corners];
    const [i, j] = corners.flatMap((v, at) => (cuts.has(v) ? at : []));
    return [corners.slice(i, j + 1), [...corners.slice(j), ...corners.slice(0, i + 1)]];
  });
  splitCreases(cage, splits);
  return cage;
}

const otherEnd = ({ a, b }: CageEdge, end: number): number => (end === a ? b : a);

/** The end of a ring edge that a side of their quad joins to the given end of the edge before. */
function endBeside(cage: FormCage, edge: CageEdge, before: CageEdge, end: number): number {
  const face = cage.faces[before.faces.find(f => edge.faces.includes(f)) ?? -1];
  if (!face) return edge.a;
  const i = face.indexOf(end);
  const next = face[(i + 1) % face.length];
  return next === otherEnd(before, end) ? face.at(i - 1)! : next;
}

/** A vertex in the middle of each edge. The halves of a crease are smooth. */
export function insertPoints(cage: FormCage, keys: readonly string[]): FormCage {
  const splits = new Map<string, number>();
  for (const key of keys) {
    const [p, q] = edgeEnds(key).map(v => cage.verts[v]);
    if (p && q) splits.set(key, addVertex(cage, mid(p, q)));
  }
  cage.faces = cage.faces.map(face => withSplitPoints(face, splits));
  cage.creases = cage.creases.filter(key => !splits.has(key));
  return cage;
}

/** Moves the ends of edges by the part |t| along the first edge that leaves them; for a negative t, the last. */
export function slideEdges(cage: FormCage, keys: readonly string[], t = 0.25): FormCage {
  const edges = cageEdges(cage);
  const sliding = new Set(keys.filter(key => edges.has(key)));
  const around = neighboursOf(cage);
  for (const v of new Set([...sliding].flatMap(edgeEnds))) {
    const target = around[v].filter(u => !sliding.has(edgeKey(u, v))).at(t >= 0 ? 0 : -1);
    if (target !== undefined) cage.verts[v] = between(cage.verts[v], cage.verts[target], Math.abs(t));
  }
  return cage;
}
