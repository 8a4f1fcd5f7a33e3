// What is selected of a cage, and the faces, edges and vertices that tools take from it.
import { cageEdges, edgeEnds, edgeKey, type FormCage, sideKeys } from '../../engine/form/cage';
import { finder, type Image } from '../../engine/form/symmetry';

/** A vertex or a face by its index, an edge by its key. */
export type FormSelItem = { kind: 'v' | 'f'; id: number } | { kind: 'e'; id: string };
/**
 * `auto` sets no kind of its own, while the other three limit a pick to that one kind.
 */
export type PickFilter = 'auto' | FormSelItem['kind'];

/**
 * Two nulls count as the same element. A pointer that moves over empty space therefore causes no
 * redraw, since the hover was null and stays null.
 */
export const sameElement = (a: FormSelItem | null, b: FormSelItem | null): boolean =>
  a?.kind === b?.kind && a?.id === b?.id;

export const indicesOf = (items: readonly FormSelItem[], kind: 'v' | 'f'): number[] =>
  items.flatMap(item => (item.kind === kind ? item.id : []));

export const keysOf = (items: readonly FormSelItem[]): string[] =>
  items.flatMap(item => (item.kind === 'e' ? item.id : []));

/** The edges, and the sides of the faces. */
export const edgesIn = (cage: FormCage, items: readonly FormSelItem[]): string[] => [
  ...new Set([...keysOf(items), ...indicesOf(items, 'f').flatMap(f => sideKeys(cage.faces[f] ?? []))]),
];

/**
 * Gives the vertex indices an item rests on: one for a vertex, two for an edge, the whole loop for
 * a face. An item that does not fit the cage gives an empty list, never a partial one.
 */
export function cornersOf(cage: FormCage, item: FormSelItem): number[] {
  const corners = item.kind === 'e' ? edgeEnds(item.id) : item.kind === 'v' ? [item.id] : cage.faces[item.id];
  // `corners` is undefined for a face index the cage lacks. One missing vertex is enough to drop
  // the item.
  return corners?.every(v => cage.verts[v]) ? corners : [];
}

export const verticesIn = (cage: FormCage, items: readonly FormSelItem[]): number[] => [
  ...new Set(items.flatMap(item => cornersOf(cage, item))),
];

/**
 * The default sort compares as text, so 10, 9 and 2 become `10,2,9`. That is no numeric order, but
 * the same corners give the same key wherever the loop starts and whichever way it turns.
 */
export const cornerKey = (corners: readonly number[]): string => [...corners].sort().join();

/** Finds in `cage` the images of elements of `from`. Those that have none are left out. */
export function twinFinder(cage: FormCage, from: FormCage) {
  const at = finder(cage);
  const edges = cageEdges(cage);
  // Of two faces with the same corners, the later index is the one found.
  const faces = new Map(cage.faces.map((face, f) => [cornerKey(face), f]));
  return (items: readonly FormSelItem[], image: Image): FormSelItem[] =>
    items.flatMap((item): FormSelItem[] => {
      // Each corner is taken from `from`, moved by the image and looked up in `cage`; -1 marks a
      // place without a vertex, and a single one rules out the whole element.
      const corners = cornersOf(from, item).map(v => at(image.of(from.verts[v])) ?? -1);
      if (!corners.length || corners.includes(-1)) return [];
      // This must come before the edge key, since a vertex has no second corner.
      if (item.kind === 'v') return [{ kind: 'v', id: corners[0] }];
      const key = edgeKey(corners[0], corners[1]);
      // Both ends can have an image without an edge running between them.
      if (item.kind === 'e') return edges.has(key) ? [{ kind: 'e', id: key }] : [];
      const id = faces.get(cornerKey(corners));
      return id === undefined ? [] : [{ kind: 'f', id }];
    });
}

/**
 * The kind is part of the key because a vertex and a face can share an index: `v3` and `f3` both
 * stay. A repeated element keeps its first position.
 */
export const distinct = (items: readonly FormSelItem[]): FormSelItem[] => [
  ...new Map(items.map(item => [item.kind + item.id, item])).values(),
];

export const counted = (n: number, one: string, many = `${one}s`): string => `${n} ${n === 1 ? one : many}`;

export function formSelText(items: readonly FormSelItem[]): string {
  const part = (kind: FormSelItem['kind'], one: string, many?: string) => {
    const n = items.filter(item => item.kind === kind).length;
    return n ? [counted(n, one, many)] : [];
  };
  // The order is fixed, whatever was selected first, and kinds with no items are left out.
  const parts = [...part('f', 'face'), ...part('e', 'edge'), ...part('v', 'vertex', 'vertices')];
  return parts.join(', ') || 'Nothing selected — click the form';
}
