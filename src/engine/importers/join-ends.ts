// Files keep a few decimals, so ends that met in the drawing lie some thousandths apart. They are put together
// again: areas and constraints know a corner by its ends being one.
import { cellsAround } from '../../base/cells';
import { addTo } from '../../base/maps';
import { SAME_IN_SKETCHES } from '../../base/same-point';
import type { Vec2 } from '../../base/vec';
import { add, areParallel, crs, dist, dot, len, mid, mul, sub, unit } from '../../base/vec2';
import type { ArcEntity, CurveSegment, LineEntity, SketchEntity } from '../sketchcore';
import { arcPts } from '../sketchcore/curves';
import { openSegment } from '../sketchcore/segments';

/** Millimetres between two ends that are one: what rounding to 3 decimals of an inch leaves. */
const REACH = 0.06;
/** Of the shorter curve: a short piece keeps its two ends. */
const SHARE = 0.1;

interface End {
  e: SketchEntity;
  at: 'p0' | 'p1';
  p: Vec2;
  length: number;
}

/** Moves ends of these curves by up to `REACH`. */
export function joinEnds(ents: SketchEntity[]): void {
  const ends = ents.flatMap(e => {
    const segment = openSegment(e);
    return segment ? (['p0', 'p1'] as const).map((at): End => endOf(e, segment, at)) : [];
  });
  const met = new Set<End>();
  const gaps = nearPairs(ends).sort((a, b) => a.gap - b.gap);
  const moved = new Map<SketchEntity, Partial<Record<End['at'], Vec2>>>();
  const move = (end: End, to: Vec2) => moved.set(end.e, { ...moved.get(end.e), [end.at]: to });
  for (const { a, b, gap } of gaps) {
    if (met.has(a) && met.has(b)) continue;
    if (gap > SAME_IN_SKETCHES / 10) {
      // A third end goes to where the two have met.
      const to = met.has(a) ? placeOf(a, moved) : met.has(b) ? placeOf(b, moved) : meeting(a, b);
      for (const end of [a, b]) if (!met.has(end)) move(end, to);
    }
    met.add(a).add(b);
  }
  for (const [e, to] of moved) moveEnds(e, to);
}

const placeOf = ({ e, at, p }: End, moved: Map<SketchEntity, Partial<Record<End['at'], Vec2>>>): Vec2 =>
  moved.get(e)?.[at] ?? p;

function endOf(e: SketchEntity, segment: CurveSegment, at: End['at']): End {
  const chord = dist(segment.p0, segment.p1);
  return { e, at, p: segment[at], length: e.t === 'arc' ? Math.max(chord, e.r) : chord };
}

/** Each end with the nearest one that it can meet: it is joined to none that lies farther away. */
function nearPairs(ends: End[]): { a: End; b: End; gap: number }[] {
  const cells = new Map<string, End[]>();
  for (const end of ends) addTo(cells, end.p.map(v => Math.floor(v / (4 * REACH))).join(' '), end);
  const order = new Map(ends.map((end, i) => [end, i]));
  return ends.flatMap(end => {
    const [xs, ys] = end.p.map(v => cellsAround(v, REACH, 4 * REACH));
    const near = xs.flatMap(x => ys.flatMap(y => [cells.get(`${x} ${y}`) ?? []]));
    const other = nearest(end, near);
    if (!other) return [];
    const [a, b] = order.get(other)! < order.get(end)! ? [other, end] : [end, other];
    return [{ a, b, gap: dist(a.p, b.p) }];
  });
}

function nearest(b: End, near: End[][]): End | undefined {
  let [found, least] = [undefined as End | undefined, Math.min(REACH, SHARE * b.length)];
  for (const ends of near)
    for (const a of ends) {
      const gap = dist(a.p, b.p);
      if (gap >= least || gap >= SHARE * a.length || a.e === b.e) continue;
      // Of thousands in one place, the first will do.
      if (!gap) return a;
      [found, least] = [a, gap];
    }
  return found;
}

/** Where two ends meet without turning a line or changing a radius, as far as that can be. */
function meeting(a: End, b: End): Vec2 {
  const [first, second] = a.e.t === 'line' ? [a, b] : [b, a];
  const line = first.e.t === 'line' ? first.e : null;
  const near = (p: Vec2 | null) => p && dist(p, a.p) < REACH && dist(p, b.p) < REACH && p;
  if (line && second.e.t === 'line') return near(crossing(line, second.e)) || a.p;
  if (line) return second.e.t === 'arc' ? near(onArc(second.e, first.p, line)) || second.p : first.p;
  return first.e.t === 'arc' ? first.p : mid(a.p, b.p);
}

function crossing(l: LineEntity, m: LineEntity): Vec2 | null {
  const [u, v] = [sub(l.b, l.a), sub(m.b, m.a)];
  return areParallel(u, v) ? null : add(l.a, mul(u, crs(sub(m.a, l.a), v) / crs(u, v)));
}

/** Where the line runs into the arc; beside a line that only touches it, the nearest place on the arc. */
function onArc({ c, r }: ArcEntity, p: Vec2, { a, b }: LineEntity): Vec2 {
  const u = unit(sub(b, a));
  const out = sub(p, c);
  const along = dot(out, u);
  const root = Math.sqrt(along ** 2 - dot(out, out) + r * r);
  const way = -along + (along < 0 ? -root : root);
  return Math.abs(way) < REACH / 2 ? add(p, mul(u, way)) : add(c, mul(unit(out), r));
}

function moveEnds(e: SketchEntity, { p0, p1 }: Partial<Record<End['at'], Vec2>>): void {
  if (e.t === 'line' || e.t === 'conic') {
    e.a = p0 ?? e.a;
    e.b = p1 ?? e.b;
  } else if (e.t === 'arc') bend(e, p0 ?? arcPts(e).s, p1 ?? arcPts(e).e);
  else if (e.t === 'spline' || e.t === 'spline2') {
    if (p0) e.pts[0] = p0;
    if (p1) e.pts[e.pts.length - 1] = p1;
  }
}

/** Through both places, with its centre as near as can be to where it was. */
function bend(e: ArcEntity, from: Vec2, to: Vec2): void {
  const offCircle = Math.max(...[from, to].map(p => Math.abs(dist(p, e.c) - e.r)));
  const chord = sub(to, from);
  if (offCircle > 1e-9 && len(chord) > 0) {
    const u = unit(chord);
    const shift = dot(sub(mid(from, to), e.c), u);
    if (Math.abs(shift) > 5 * REACH) return; // nearly a full turn: it would go elsewhere
    e.c = add(e.c, mul(u, shift));
    e.r = dist(e.c, from);
  }
  const angle = (p: Vec2) => Math.atan2(p[1] - e.c[1], p[0] - e.c[0]);
  [e.a0, e.a1] = [angle(from), angle(to)];
}
