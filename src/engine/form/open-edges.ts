// The open edges of a cage: holes to fill, seams to close and seams to open.
import { addTo } from '../../base/maps';
import { dist } from '../../base/vec';
import { addVertex, type CageEdge, cageEdges, edgeEnds, edgeKey, type FormCage, runs } from './cage';

export const openEdges = (cage: FormCage): CageEdge[] =>
  [...cageEdges(cage).values()].filter(edge => edge.faces.length === 1);

function linksOf(edges: readonly [number, number][]): Map<number, number[]> {
  const links = new Map<number, number[]>();
  for (const [a, b] of edges) {
    addTo(links, a, b);
    addTo(links, b, a);
  }
  return links;
}

/** For each hole the face that would fill it, running against its neighbours. */
export function holeFaces(cage: FormCage): number[][] {
  const open = openEdges(cage);
  const links = linksOf(open.map(({ a, b }) => [a, b]));
  const used = new Set<string>();
  const holes: number[][] = [];
  for (const { a, b, faces } of open) {
    if (used.has(edgeKey(a, b))) continue;
    const loop = [a];
    let at: number | undefined = b;
    while (at !== undefined) {
      const here: number = at;
      used.add(edgeKey(loop.at(-1)!, here));
      if (here === a || loop.length > 5000) break;
      loop.push(here);
      at = links.get(here)!.find(next => !used.has(edgeKey(here, next)));
    }
    if (at === a && loop.length >= 3) holes.push(runs(cage.faces[faces[0]], a, b) ? loop.reverse() : loop);
  }
  return holes;
}

/** The vertices of each connected run of the edges. */
export function edgeChains(keys: readonly string[]): number[][] {
  const links = linksOf(keys.map(edgeEnds));
  const reached = new Set<number>();
  const chains: number[][] = [];
  for (const start of links.keys()) {
    if (reached.has(start)) continue;
    reached.add(start);
    const chain: number[] = [];
    for (const stack = [start]; stack.length; ) {
      const v = stack.pop()!;
      chain.push(v);
      for (const next of links.get(v)!.filter(u => !reached.has(u))) {
        reached.add(next);
        stack.push(next);
      }
    }
    chains.push(chain);
  }
  return chains;
}

/** Each vertex of the first list with the nearest of the second that is still free. */
export function nearestPairs(
  cage: FormCage,
  first: readonly number[],
  second: readonly number[],
): number[][] {
  const free = [...second];
  return first.map(v => {
    const gaps = free.map(u => dist(cage.verts[v], cage.verts[u]));
    return [v, ...free.splice(gaps.indexOf(Math.min(...gaps)), 1)];
  });
}

/** The second face at each edge gets its own copies of the edge's ends. Gives the number of edges opened. */
export function unweldEdges(cage: FormCage, keys: readonly string[]): number {
  const copies = new Map<number, number>();
  const copyOf = (v: number): number => {
    if (!copies.has(v)) copies.set(v, addVertex(cage, [...cage.verts[v]]));
    return copies.get(v)!;
  };
  let opened = 0;
  for (const [a, b] of keys.map(edgeEnds)) {
    const [, face] = cage.faces.filter(corners => runs(corners, a, b) || runs(corners, b, a));
    if (!face) continue;
    for (const v of [a, b]) face[face.indexOf(v)] = copyOf(v);
    opened++;
  }
  return opened;
}
