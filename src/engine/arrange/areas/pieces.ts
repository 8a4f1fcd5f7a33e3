// Cuts every curve where others cross it or end on it, and merges the ends into vertices.
import { boxesMeet } from '../../../base/box2';
import { cellsAround } from '../../../base/cells';
import { polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { crossings, paramOn } from './crossings';
import { type ArrangementSource, piecePts, pointAt, TOL } from './sources';

/** A piece of source `s` between the vertices `v0` and `v1`. */
export interface ArrangementEdge {
  s: number;
  t0: number;
  t1: number;
  v0: number;
  v1: number;
}

const apart = (p: Vec2, q: Vec2, d: number) => (p[0] - q[0]) ** 2 + (p[1] - q[1]) ** 2 >= d * d;

/** Calls `visit` for each two sources whose boxes meet, the earlier one first. */
function eachPair(src: ArrangementSource[], visit: (i: number, j: number) => void): void {
  const order = src.map((_, i) => i).sort((i, j) => src[i].box[0] - src[j].box[0]);
  const open: number[] = [];
  for (const j of order) {
    const box = src[j].box;
    let kept = 0;
    for (const i of open) {
      if (src[i].box[2] < box[0]) continue;
      open[kept++] = i;
      if (boxesMeet(src[i].box, box)) visit(Math.min(i, j), Math.max(i, j));
    }
    open.length = kept;
    open.push(j);
  }
}

/** Rounding, as a part of a curve. */
const AT_END = 1e-12;

function cutParams(src: ArrangementSource[]): number[][] {
  const cuts: number[][] = src.map(s => (s.closed ? [] : [0, s.T]));
  const ends = src.map(s => (s.closed ? [] : [pointAt(s, 0), pointAt(s, s.T)]));
  // Its ends are there already: of thousands of lines from one point, each would note all the others.
  const cut = (s: number, t: number) => {
    if (src[s].closed || (t > AT_END && t < src[s].T - AT_END)) cuts[s].push(t);
  };
  const isText = (s: ArrangementSource) => s.k === 'P' && s.src.t === 'poly' && s.src.text;
  const endsOn = (a: number, b: number) => {
    for (const end of ends[a]) {
      const t = paramOn(src[b], end);
      if (t >= 0) cut(b, t);
    }
  };
  eachPair(src, (i, j) => {
    const [a, b] = [src[i], src[j]];
    if (a.id === b.id && isText(a) && isText(b)) return;
    const pairs = crossings(a, b);
    for (let k = 0; k < pairs.length; k += 2) {
      cut(i, pairs[k]);
      cut(j, pairs[k + 1]);
    }
    endsOn(i, j);
    endsOn(j, i);
  });
  return cuts;
}

/** Sorted cuts without those that fall on the one before; a closed curve's last piece wraps around. */
function tidyCuts(s: ArrangementSource, cuts: number[]): number[] {
  if (s.closed) cuts = cuts.map(t => t % s.T);
  cuts.sort((a, b) => a - b);
  const pts = cuts.map(t => pointAt(s, t));
  const kept: number[] = [];
  const keptPts: Vec2[] = [];
  cuts.forEach((t, i) => {
    // Cuts far apart on a small arc are two, however near to each other their points lie.
    const farAlong = s.k === 'A' && i > 0 && (t - cuts[i - 1]) * s.sw > 0.5;
    if (i > 0 && !farAlong && !apart(pts[i], pts[i - 1], 2 * TOL)) return;
    kept.push(t);
    keptPts.push(pts[i]);
  });
  if (!s.closed) return kept;
  if (kept.length > 1 && !apart(keptPts[0], keptPts[kept.length - 1], 2 * TOL)) kept.pop();
  if (!kept.length) kept.push(0);
  kept.push(kept[0] + s.T);
  return kept;
}

/** Points nearer than 2 `TOL` get the same index. */
class Vertices {
  readonly points: Vec2[] = [];
  private readonly first: Int32Array;
  private readonly next: number[] = [];

  /** A table for thousands of points costs more than a small sketch. */
  constructor(expected: number) {
    this.first = new Int32Array(2 ** Math.min(14, Math.ceil(Math.log2(2 * expected + 32)))).fill(-1);
  }

  at(p: Vec2): number {
    const cell = 4 * TOL;
    const reach = 2 * TOL;
    for (const x of cellsAround(p[0], reach, cell))
      for (const y of cellsAround(p[1], reach, cell))
        for (let v = this.first[this.slot(x, y)]; v >= 0; v = this.next[v])
          if (!apart(p, this.points[v], reach)) return v;
    const slot = this.slot(Math.floor(p[0] / cell), Math.floor(p[1] / cell));
    this.next.push(this.first[slot]);
    this.first[slot] = this.points.length;
    return this.points.push(p) - 1;
  }

  private slot(x: number, y: number): number {
    const h = Math.imul(x, 0x9e3779b1) ^ Math.imul(y, 0x85ebca6b);
    return (h ^ (h >>> 15)) & (this.first.length - 1);
  }
}

/** Keeps one of each run of pieces drawn over each other: the one of the earliest source. */
function withoutDoubles(
  src: ArrangementSource[],
  edges: ArrangementEdge[],
  vertices: number,
): ArrangementEdge[] {
  const seen = new Map<number, Vec2[]>();
  return edges.filter(({ s, t0, t1, v0, v1 }) => {
    const key = Math.min(v0, v1) * vertices + Math.max(v0, v1);
    const middle = pointAt(src[s], (t0 + t1) / 2);
    const others = seen.get(key);
    if (!others) seen.set(key, [middle]);
    else if (others.some(p => !apart(p, middle, 4 * TOL))) return false;
    else others.push(middle);
    return true;
  });
}

export function cutSources(src: ArrangementSource[]): { V: Vec2[]; edges: ArrangementEdge[] } {
  const edges: ArrangementEdge[] = [];
  const cuts = cutParams(src);
  const vertices = new Vertices(cuts.reduce((sum, own) => sum + own.length, 0));
  src.forEach((source, s) => {
    const at = tidyCuts(source, cuts[s]);
    const whole = source.closed && at.length === 2;
    const ids = at.map(t => vertices.at(pointAt(source, t)));
    for (let i = 0; i + 1 < at.length; i++) {
      const [t0, t1, v0, v1] = [at[i], at[i + 1], ids[i], ids[i + 1]];
      if (v0 !== v1 || whole || polyLength(piecePts(source, t0, t1)) >= 4 * TOL)
        edges.push({ s, t0, t1, v0, v1 });
    }
  });
  return { V: vertices.points, edges: withoutDoubles(src, edges, vertices.points.length) };
}
