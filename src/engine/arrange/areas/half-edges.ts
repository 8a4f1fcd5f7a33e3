// The pieces of a sketch as a planar graph: half-edges, and the cycles that run around its faces.
import type { Vec2 } from '../../../base/vec';
import type { ArrangementEdge } from './pieces';
import { type ArrangementSource, piecePts } from './sources';
import type { HalfEdge } from './types';

export interface Graph {
  src: ArrangementSource[];
  V: Vec2[];
  edges: ArrangementEdge[];
  H: HalfEdge[];
  /** Half-edges in order of travel, the face on their left. */
  cycles: number[][];
  /** For each half-edge its cycle. */
  cycleOf: Int32Array;
}

const ANGLE_TOL = 1e-7;

/** The direction of the first chord that is long enough to have one. */
function chordAngle(pts: Vec2[]): number {
  let i = 1;
  while (i < pts.length - 1 && Math.hypot(pts[i][0] - pts[0][0], pts[i][1] - pts[0][1]) < 1e-6) i++;
  return Math.atan2(pts[i][1] - pts[0][1], pts[i][0] - pts[0][0]);
}

/** One direction has one number: the angle just above -π is π. */
const leaving = (angle: number) => (angle < -Math.PI + ANGLE_TOL ? Math.PI : angle);

export function halfEdges(src: ArrangementSource[], V: Vec2[], edge: ArrangementEdge): [HalfEdge, HalfEdge] {
  const { t0, t1, v0, v1 } = edge;
  const s = src[edge.s];
  const pts = piecePts(s, t0, t1);
  let out: number;
  let home: number;
  let kap = 0;
  if (s.k === 'A') {
    const start = s.a0 + s.sw * t0;
    const end = s.a0 + s.sw * t1;
    out = Math.atan2(Math.cos(start), -Math.sin(start));
    home = Math.atan2(-Math.cos(end), Math.sin(end));
    kap = 1 / s.r;
  } else {
    // From its own ends: with those below, a line that touches a circle would seem to cross it.
    out = chordAngle(pts);
    home = chordAngle(pts.toReversed());
  }
  // Neighbouring pieces share their end points exactly, so that areas add up.
  pts[0] = V[v0];
  pts[pts.length - 1] = V[v1];
  const back = pts.toReversed();
  return [
    { e: 0, from: v0, to: v1, ang: leaving(out), kap, fwd: true, pts },
    { e: 0, from: v1, to: v0, ang: leaving(home), kap: -kap, fwd: false, pts: back },
  ];
}

/** For each half-edge the one that follows it around the face on its left. */
function successors(H: HalfEdge[], vertices: number): Int32Array {
  // Half-edges grouped by the vertex they leave, each group turning counter-clockwise.
  const start = new Int32Array(vertices + 1);
  for (const h of H) start[h.from + 1]++;
  for (let v = 0; v < vertices; v++) start[v + 1] += start[v];
  const fill = start.slice();
  const fan = new Int32Array(H.length);
  const place = new Int32Array(H.length);
  const before = (a: HalfEdge, b: HalfEdge) =>
    Math.abs(a.ang - b.ang) < ANGLE_TOL ? a.kap < b.kap : a.ang < b.ang;
  for (let h = 0; h < H.length; h++) {
    const { from } = H[h];
    let at = fill[from]++;
    for (; at > start[from] && before(H[h], H[fan[at - 1]]); at--) fan[at] = fan[at - 1];
    fan[at] = h;
  }
  for (let i = 0; i < fan.length; i++) place[fan[i]] = i;
  const next = new Int32Array(H.length);
  for (let h = 0; h < H.length; h++) {
    const v = H[h].to;
    const at = place[h ^ 1];
    next[h] = fan[at > start[v] ? at - 1 : start[v + 1] - 1];
  }
  return next;
}

function traceCycles(H: HalfEdge[], vertices: number): Pick<Graph, 'cycles' | 'cycleOf'> {
  const next = successors(H, vertices);
  const cycleOf = new Int32Array(H.length).fill(-1);
  const cycles: number[][] = [];
  for (let first = 0; first < H.length; first++) {
    if (cycleOf[first] >= 0) continue;
    const cycle: number[] = [];
    for (let h = first; cycleOf[h] < 0; h = next[h]) {
      cycleOf[h] = cycles.length;
      cycle.push(h);
    }
    cycles.push(cycle);
  }
  return { cycles, cycleOf };
}

/** A piece with its two half-edges, made once however often the graph is traced. */
interface Piece extends ArrangementEdge {
  halves?: [HalfEdge, HalfEdge];
}

/**
 * Where a stray line was removed, the curve it had cut is made whole again. Scanning once is
 * enough: joining two pieces never makes another place joinable.
 */
function rejoin(src: ArrangementSource[], edges: Piece[], vertices: number): Piece[] {
  const ends = new Int32Array(vertices);
  const touching = new Int32Array(2 * vertices); // the last two pieces that end at each vertex
  const list = [...edges];
  const touch = (v: number, i: number) => {
    touching[2 * v + (ends[v]++ & 1)] = i;
  };
  list.forEach(({ v0, v1 }, i) => {
    touch(v0, i);
    touch(v1, i);
  });
  const meet = (a: Piece, b: Piece, v: number) => {
    if (a.v1 !== v || b.v0 !== v) return false;
    const gap = Math.abs(a.t1 - b.t0);
    return gap < 1e-9 || (src[a.s].closed && Math.abs(gap - src[a.s].T) < 1e-9);
  };
  const gone = new Set<Piece>();
  for (let i = 0; i < list.length; i++) {
    for (const v of [list[i].v0, list[i].v1]) {
      if (ends[v] !== 2 || gone.has(list[i])) continue;
      const [p, q] = [list[touching[2 * v]], list[touching[2 * v + 1]]];
      if (p === q || p.s !== q.s) continue;
      const [a, b] = meet(p, q, v) ? [p, q] : [q, p];
      if (!meet(a, b, v)) continue;
      gone.add(a).add(b);
      for (const end of [2 * a.v0, 2 * a.v0 + 1]) if (list[touching[end]] === a) touching[end] = list.length;
      for (const end of [2 * b.v1, 2 * b.v1 + 1]) if (list[touching[end]] === b) touching[end] = list.length;
      list.push({ s: a.s, t0: a.t0, t1: a.t1 + b.t1 - b.t0, v0: a.v0, v1: b.v1 });
    }
  }
  return gone.size ? list.filter(edge => !gone.has(edge)) : edges;
}

/** The graph without loose ends, bridges and stray lines. */
export function buildGraph(src: ArrangementSource[], V: Vec2[], pieces: Piece[]): Graph {
  const trace = (edges: Piece[]): Graph => {
    const H: HalfEdge[] = [];
    edges.forEach((edge, e) => {
      edge.halves ??= halfEdges(src, V, edge);
      edge.halves[0].e = edge.halves[1].e = e;
      H.push(edge.halves[0], edge.halves[1]);
    });
    return { src, V, edges, H, ...traceCycles(H, V.length) };
  };
  let graph = trace(pieces);
  for (let pass = 0; pass < 50; pass++) {
    // The same face on both sides: the piece bounds nothing.
    const kept = graph.edges.filter((_, e) => graph.cycleOf[2 * e] !== graph.cycleOf[2 * e + 1]);
    if (kept.length === graph.edges.length) break;
    graph = trace(kept);
  }
  const whole = rejoin(src, graph.edges, V.length);
  return whole === graph.edges ? graph : trace(whole);
}
