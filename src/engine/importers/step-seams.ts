// Walls of a STEP file that close on themselves, as the inner side of a hollow loft does. Along the line where such a
// surface closes, the outline of a face runs twice: where the surface begins, and where it ends. On the offset of a free
// form, a program may take the first of the two for the beginning, whichever it is, and so fill the wall as soon as it
// has a hole. So the outline begins where the first is the right one: it stays the same.
import { kind, type Look, lastOf, recordsOf, refs } from './step-records';

/** The same file with well begun outlines. A file without offset surfaces comes back at once. */
export function withBegunSeams(text: string): string {
  if (!text.includes('OFFSET_SURFACE')) return text;
  const records = recordsOf(text);
  const of: Look = ref => records.get(ref) ?? '';
  const begun = new Map<string, string[]>();
  for (const face of records.values()) {
    if (kind(face) !== 'ADVANCED_FACE') continue;
    const surface = refs(face).at(-1)!;
    if (kind(of(surface)) !== 'OFFSET_SURFACE') continue;
    for (const bound of refs(face).slice(0, -1)) {
      const loop = refs(of(bound))[0];
      if (kind(of(loop)) !== 'EDGE_LOOP') continue;
      const isLeft = lastOf(of(bound)) === lastOf(face);
      const edges = wellBegun(refs(of(loop)), edge => sideOf(of, edge, surface, isLeft));
      if (edges) begun.set(loop, edges);
    }
  }
  if (!begun.size) return text;
  return text.replace(/(#\d+)(\s*=\s*EDGE_LOOP\s*\([^(]*\()[^)]*/g, (whole, id, start) => {
    const edges = begun.get(id);
    return edges ? `${id}${start}${edges.join()}` : whole;
  });
}

interface Side {
  seam: string;
  /** Where the surface begins, not where it ends. */
  isFirst: boolean;
}

/** The ring from another edge on; undefined where it begins well, or nowhere would. */
function wellBegun(ring: string[], side: (edge: string) => Side | undefined): string[] | undefined {
  const sides = ring.map(side);
  const isWell = (from: number) => {
    const met = new Set<string>();
    return [...sides.slice(from), ...sides.slice(0, from)].every(one => {
      if (!one || met.has(one.seam)) return true;
      met.add(one.seam);
      return one.isFirst;
    });
  };
  const from = ring.findIndex((_, i) => isWell(i));
  return from > 0 ? [...ring.slice(from), ...ring.slice(0, from)] : undefined;
}

/** For an edge along which the surface closes. `isLeft`: whether the ring has the face on its left, on the map of the surface. */
function sideOf(of: Look, edge: string, surface: string, isLeft: boolean): Side | undefined {
  const curve = refs(of(edge)).at(-1)!;
  const seam = refs(of(curve)).at(-1)!;
  const lines = refs(of(seam))
    .slice(1)
    .filter(on => refs(of(on))[0] === surface)
    .map(on => of(refs(of(refs(of(on))[1]))[0]));
  if (lines.length !== 2 || kind(lines[0]) !== 'LINE') return undefined;
  const direction = of(refs(of(refs(lines[0])[1]))[0]);
  const [u, v] = direction
    .slice(direction.lastIndexOf('(') + 1)
    .split(',')
    .map(Number.parseFloat);
  const isAlong = lastOf(of(edge)) === lastOf(of(curve));
  // Counter-clockwise around the map, its lower side is run along to the right, and its left one downwards.
  return { seam, isFirst: (isAlong === isLeft ? u - v : v - u) > 0 };
}
