// Why an outline is no area: the ends at which it is open.
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { cutSources } from './pieces';
import type { ArrangementSource } from './sources';
import type { Arrangement } from './types';

const found = new WeakMap<Arrangement, Vec2[]>();

/** Asked for with each picture of a sketch. */
export function looseEnds(arr: Arrangement): Vec2[] {
  const ends = found.get(arr) ?? findLoose(arr);
  found.set(arr, ends);
  return ends;
}

interface LooseEnd {
  p: Vec2;
  /** The source that ends there. */
  s: number;
  /** Whether its curve goes on in another at its far end. */
  goesOn: boolean;
  /** From end to end of its curve. */
  chord: number;
}

/** Of a curve's length: as near as that, two ends were meant to meet. */
const NEAR = 0.1;

/**
 * Beside closed areas a line may well stand alone, as a centre mark does, or run past a corner: there only those ends
 * count that are the ends of a run of curves, or nearly meet another.
 */
function findLoose({ src, edges: borders, regions }: Arrangement): Vec2[] {
  const bordering = new Set(regions.length ? borders.map(({ s }) => s) : []);
  const loose = deadEnds(src).filter(({ s }) => !bordering.has(s));
  const counts = regions.length ? partOfRun(loose) : () => true;
  return loose.filter(counts).map(({ p }) => p);
}

/** Ends that meet no other curve. */
export function deadEnds(src: ArrangementSource[]): LooseEnd[] {
  const { V, edges } = cutSources(src);
  const pieces = new Int32Array(V.length);
  const curves = new Int32Array(V.length);
  const ends = new Map<number, [first: number, last: number]>();
  for (const { s, v0, v1 } of edges) {
    pieces[v0]++;
    pieces[v1]++;
    if (!src[s].closed) ends.set(s, [ends.get(s)?.[0] ?? v0, v1]);
  }
  for (const v of [...ends.values()].flat()) curves[v]++;
  return [...ends].flatMap(([s, [first, last]]): LooseEnd[] => {
    const end = (v: number, far: number) => ({
      p: V[v],
      s,
      goesOn: curves[far] > 1,
      chord: dist(V[v], V[far]),
    });
    return [
      ...(pieces[first] === 1 ? [end(first, last)] : []),
      ...(pieces[last] === 1 ? [end(last, first)] : []),
    ];
  });
}

function partOfRun(loose: LooseEnd[]): (end: LooseEnd) => boolean {
  const inOrder = loose.toSorted((a, b) => a.p[0] - b.p[0]);
  const meets = new Set<LooseEnd>();
  inOrder.forEach((a, i) => {
    for (let k = i + 1; k < inOrder.length && inOrder[k].p[0] - a.p[0] < NEAR * a.chord; k++) {
      const b = inOrder[k];
      if (dist(a.p, b.p) < NEAR * Math.min(a.chord, b.chord)) meets.add(a).add(b);
    }
  });
  return end => end.goesOn || meets.has(end);
}
