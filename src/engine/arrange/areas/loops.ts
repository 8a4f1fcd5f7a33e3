// Runs of half-edges as closed boundaries.
import type { Vec2 } from '../../../base/vec';
import { TAU } from '../../../base/vec2';
import type { CurveSegment, SketchLoop } from '../../sketchcore/types';
import type { Graph } from './half-edges';

/** A loop while faces are being made: counter-clockwise loops have a positive area. */
export interface TracedLoop {
  loop: SketchLoop;
  hs: number[];
  /**
   * The plain area, not the doubled sum; `loop.area` is its absolute value.
   */
  signed: number;
}

/** Twice the area under a half-edge, arcs counted by their true shape. */
type Pieces = Pick<Graph, 'src' | 'V' | 'edges' | 'H'>;

/**
 * Shoelace sum over the chords, measured from `o`. All half-edges of a loop need the same `o`, or
 * their sums do not add up to its area.
 */
function underneath({ src, edges, H }: Pieces, h: number, o: Vec2): number {
  const { pts, e, fwd } = H[h];
  let sum = 0;
  for (let i = 1; i < pts.length; i++) {
    const [p, q] = [pts[i - 1], pts[i]];
    sum += (p[0] - o[0]) * (q[1] - o[1]) - (q[0] - o[0]) * (p[1] - o[1]);
  }
  const s = src[edges[e].s];
  if (s.k !== 'A') return sum;
  const n = pts.length - 1;
  const step = (s.sw * (edges[e].t1 - edges[e].t0)) / n;
  // Each chord leaves out a sliver of the arc. On a whole circle of radius 2 the chords give
  // 4n·sin(step), and the bulge fills that up to 8π, twice the area 4π.
  const bulge = n * s.r * s.r * (step - Math.sin(step));
  return fwd ? sum + bulge : sum - bulge;
}

function segment(graph: Pieces, h: number): CurveSegment {
  const { e, fwd, from, to, pts } = graph.H[h];
  const { s, t0, t1 } = graph.edges[e];
  const source = graph.src[s];
  const ends = {
    p0: graph.V[from],
    p1: graph.V[to],
    id: source.id,
    side: source.side,
    called: source.called,
  };
  if (source.k === 'L') return { t: 'line', ...ends };
  if (source.k === 'A') {
    const { c, r, a0, sw } = source;
    // The angles keep the source's direction and `rev` marks a walk against it, while `p0` and
    // `p1` already follow the walk.
    return { t: 'arc', ...ends, e: { c, r, a0: a0 + sw * t0, a1: a0 + sw * t1 }, rev: !fwd };
  }
  // The control points fit only an uncut span; a cut one becomes a polyline. Walked backwards,
  // they change places.
  if (source.src.t === 'bez' && t0 < 1e-9 && t1 > source.T - 1e-9) {
    const [, c1, c2] = source.src.b;
    return { t: 'bez', ...ends, c1: fwd ? c1 : c2, c2: fwd ? c2 : c1 };
  }
  return { t: 'poly', ...ends, pts };
}

export function makeLoop(graph: Pieces, hs: number[]): TracedLoop {
  const { src, edges, H } = graph;
  const pts: Vec2[] = [];
  const origin = H[hs[0]].pts[0];
  let twice = 0;
  for (const h of hs) {
    const own = H[h].pts;
    for (let i = 0; i + 1 < own.length; i++) pts.push(own[i]);
    twice += underneath(graph, h, origin);
  }
  const base = { pts, area: Math.abs(twice) / 2, halfEdges: hs };
  const traced = (loop: SketchLoop): TracedLoop => ({ loop, hs, signed: twice / 2 });
  if (hs.length === 1) {
    const edge = edges[H[hs[0]].e];
    const s = src[edge.s];
    const length = edge.t1 - edge.t0;
    if (s.k === 'A' && s.sw * length > TAU - 1e-9)
      return traced({ kind: 'circle', c: s.c, r: s.r, id: s.id, ...base });
    if (s.k === 'P' && s.src.t === 'ellipse' && length > s.T - 1e-9)
      return traced({ kind: 'ellipse', e: s.src.e, id: s.id, ...base });
  }
  return traced({ kind: 'path', segs: hs.map(h => segment(graph, h)), ...base });
}

/** Makes the function that splits a walk wherever it comes through a vertex again. */
export function loopSplitter({ H, V }: Pick<Graph, 'H' | 'V'>): (walk: number[]) => number[][] {
  // By vertex, the index in `open` of the half-edge leaving it, or -1. All walks share this table,
  // so each has to clear its entries before it returns.
  const place = new Int32Array(V.length).fill(-1);
  return walk => {
    const loops: number[][] = [];
    const open: number[] = [];
    for (const h of walk) {
      const at = place[H[h].from];
      if (at >= 0) {
        // In a walk A-B-C-B-D-A, B comes again with place 1: B-C and C-B leave as a loop, and A-B
        // waits for B-D and D-A.
        const loop = open.splice(at);
        for (const gone of loop) place[H[gone].from] = -1;
        loops.push(loop);
      }
      place[H[h].from] = open.length;
      open.push(h);
    }
    for (const h of open) place[H[h].from] = -1;
    if (open.length) loops.push(open);
    return loops;
  };
}
