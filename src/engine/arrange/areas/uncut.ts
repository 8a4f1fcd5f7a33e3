// Outlines of areas that lie in pieces, as they were before anything ran across them.
import { addTo } from '../../../base/maps';
import type { SketchLoop } from '../../sketchcore/types';
import { halfEdges } from './half-edges';
import { makeLoop } from './loops';
import type { ArrangementEdge } from './pieces';
import { pointAt } from './sources';
import type { Arrangement, HalfEdge } from './types';

/**
 * Makes the function that gives the outline of a run of half-edges. Each list has the pieces of one area; with 'all'
 * it does not matter what ends on an outline.
 */
export function uncutLoop(arr: Arrangement, pieces: number[][] | 'all'): (hs: number[]) => SketchLoop {
  const isCut = pieces === 'all' ? () => true : cuts(arr, pieces);
  return hs => {
    const { loop, isRing } = inRuns(arr, hs, isCut);
    return loop.length < hs.length || isRing ? loopOf(arr, loop, isRing) : arr.mkLoop(hs);
  };
}

/**
 * The corners that only come from what runs across an area. Where another curve ends on its outline from outside,
 * there was a corner already.
 */
function cuts({ H, edges, src, hFace }: Arrangement, pieces: number[][]): (v: number) => boolean {
  const areaOf = new Map(pieces.flatMap((list, area) => list.map(piece => [piece, area] as const)));
  const across = new Map<number, string[]>();
  const others = new Map<number, string[]>();
  H.forEach(({ from, e }, h) => {
    const [left, right] = [areaOf.get(hFace[h]), areaOf.get(hFace[h ^ 1])];
    if (left !== undefined && left === right) addTo(across, from, src[edges[e].s].id);
    else if ((left === undefined) === (right === undefined)) addTo(others, from, src[edges[e].s].id);
  });
  return v => !!across.get(v) && (others.get(v) ?? []).every(id => across.get(v)!.includes(id));
}

/** The half-edges of each curve together. Of a ring that nothing else cuts there is one run. */
function inRuns({ H, edges, src }: Arrangement, hs: number[], isCut: (v: number) => boolean) {
  const follows = (a: HalfEdge, b: HalfEdge) => {
    const [first, second] = a.fwd ? [edges[a.e], edges[b.e]] : [edges[b.e], edges[a.e]];
    if (a.fwd !== b.fwd || first.s !== second.s || !isCut(b.from)) return false;
    const { closed, T } = src[first.s];
    const gap = Math.abs(first.t1 - second.t0);
    return gap < 1e-9 || (closed && Math.abs(gap - T) < 1e-9);
  };
  const starts = hs.map((h, i) => !follows(H[hs.at(i - 1)!], H[h]));
  const isRing = !starts.includes(true);
  // An outline begins where it did, which may lie before its first piece.
  const first = isRing || starts[0] ? 0 : starts.lastIndexOf(true);
  const loop: HalfEdge[][] = [];
  hs.forEach((_, k) => {
    const i = (first + k) % hs.length;
    if (starts[i] || !k) loop.push([]);
    loop.at(-1)!.push(H[hs[i]]);
  });
  return { loop, isRing };
}

function loopOf({ V, edges, src }: Arrangement, runs: HalfEdge[][], isRing: boolean): SketchLoop {
  const ends: Arrangement['V'] = [];
  const whole = runs.map((run, i): ArrangementEdge => {
    const along = run.map(({ e }) => edges[e]);
    if (!run[0].fwd) along.reverse();
    const [{ s, t0, v0 }] = along;
    const [v, w] = [2 * i, 2 * i + 1];
    if (isRing) {
      const start = pointAt(src[s], 0);
      ends.push(start, start);
      return { s, t0: 0, t1: src[s].T, v0: v, v1: w };
    }
    ends.push(V[v0], V[along.at(-1)!.v1]);
    return { s, t0, t1: along.reduce((t, edge) => t + edge.t1 - edge.t0, t0), v0: v, v1: w };
  });
  const H = whole.flatMap((edge, e) => halfEdges(src, ends, edge).map(half => ({ ...half, e })));
  const { halfEdges: _, ...loop } = makeLoop(
    { src, V: ends, edges: whole, H },
    runs.map(([{ fwd }], i) => 2 * i + (fwd ? 0 : 1)),
  ).loop;
  return loop;
}
