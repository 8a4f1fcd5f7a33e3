// Follows areas from one state of a sketch to another: its curves are moved over in steps too small for any of
// them to pass over a point in the area.
import { addTo } from '../../../base/maps';
import type { Vec2 } from '../../../base/vec';
import { dist, polar, TAU } from '../../../base/vec2';
import { arrangeCurves } from '../areas/arrange';
import { regionHas } from '../areas/faces';
import { type ArrangementSource, pointAt, polyline, TOL } from '../areas/sources';
import type { Way } from './stages';

/** A curve on its way from one state to the other. */
export interface Mover extends Way {
  first?: ArrangementSource;
  last?: ArrangementSource;
}

const keyOf = ({ id, side, letter }: ArrangementSource) => `${id}/${side}#${letter}`;

/**
 * The same curves at two times. One that came with an edit, such as the rounding of a corner, grows from the place
 * where its neighbours met. Null where one came from nowhere.
 */
export function movers(first: ArrangementSource[], last: ArrangementSource[]): Mover[] | null {
  const before = new Map<string, ArrangementSource[]>();
  for (const s of first) addTo(before, keyOf(s), s);
  const both: Mover[] = [];
  const anew: ArrangementSource[] = [];
  for (const s of last) {
    const was = before.get(keyOf(s))?.shift();
    if (!was) anew.push(s);
    else if (was.k !== s.k || was.closed !== s.closed) return null;
    else {
      const n = pieces(was, s);
      both.push({ first: was, last: s, from: pointsOf(was, n), to: pointsOf(s, n) });
    }
  }
  const now = both.flatMap(({ from, to }) =>
    [0, from.length - 1].map(i => ({ here: to[i], there: from[i] })),
  );
  const grown = anew.map(s => ({ s, at: meeting(s, now) }));
  if (grown.some(({ at }) => !at)) return null;
  const then = now.map(({ here, there }) => ({ here: there, there: here }));
  const gone = [...before.values()].flat().map(s => ({ s, at: meeting(s, then) }));
  return [
    ...both,
    ...grown.map(({ s, at }) => ({
      last: s,
      from: Array(pieces(s, s) + 1).fill(at),
      to: pointsOf(s, pieces(s, s)),
    })),
    ...gone.flatMap(({ s, at }) =>
      at ? { first: s, from: pointsOf(s, pieces(s, s)), to: Array(pieces(s, s) + 1).fill(at) } : [],
    ),
  ];
}

/** Where the two curves that this one joins meet at the other time. */
function meeting(s: ArrangementSource, ends: { here: Vec2; there: Vec2 }[]): Vec2 | null {
  if (s.closed) return null;
  const [a, b] = [pointAt(s, 0), pointAt(s, s.T)].map(p => ends.find(({ here }) => dist(here, p) < 2 * TOL));
  return a && b && dist(a.there, b.there) < 2 * TOL ? a.there : null;
}

const pointsOf = (s: ArrangementSource, n: number): Vec2[] =>
  Array.from({ length: n + 1 }, (_, i) => pointAt(s, i === n ? (s.closed ? 0 : s.T) : (i * s.T) / n));

/** Into how many straight pieces a curve is cut. Letters and splines keep their points. */
function pieces(a: ArrangementSource, b: ArrangementSource): number {
  if (a.k === 'A' && b.k === 'A') return Math.ceil((72 * Math.max(a.sw, b.sw)) / TAU);
  return Math.max(a.T, b.T);
}

export const reversed = (all: Mover[][]): Mover[][] =>
  all
    .map(stage =>
      stage.map(({ first, last, from, to }) => ({ first: last, last: first, from: to, to: from })),
    )
    .reverse();

/** Lays out all straight pieces at one time: x and y of one end and the other, then how far each of these goes. */
function lay(segs: Float64Array, all: Mover[], t: number): void {
  let k = 0;
  for (const { from, to } of all)
    for (let i = 1; i < from.length; i++, k += 8)
      for (let end = 0; end < 2; end++)
        for (let axis = 0; axis < 2; axis++) {
          const a = from[i - 1 + end][axis];
          const b = to[i - 1 + end][axis];
          segs[k + 2 * end + axis] = a + t * (b - a);
          segs[k + 4 + 2 * end + axis] = b - a;
        }
}

/** The distance of a point from a straight piece, squared. */
function apart(segs: Float64Array, k: number, x: number, y: number): number {
  const px = x - segs[k];
  const py = y - segs[k + 1];
  const dx = segs[k + 2] - segs[k];
  const dy = segs[k + 3] - segs[k + 1];
  const along = px * dx + py * dy;
  const length = dx * dx + dy * dy;
  const part = along <= 0 ? 0 : along >= length ? 1 : along / length;
  return (px - part * dx) ** 2 + (py - part * dy) ** 2;
}

/** The distance from the nearest curve; 0 where it is less than `least`. */
function room(segs: Float64Array, [x, y]: Vec2, least = 0): number {
  const enough = least * least;
  let found = Infinity;
  for (let k = 0; k < segs.length; k += 8) {
    const d = apart(segs, k, x, y);
    if (d >= found) continue;
    if (d <= enough) return 0;
    found = d;
  }
  return Math.sqrt(found);
}

/** Climbs to a place with more room around it. No step reaches a curve. */
function roomier(segs: Float64Array, start: Vec2): Vec2 {
  let best = start;
  let most = room(segs, best);
  for (let step = 0.9 * most, tries = 0; step > 0.1 * most && tries < 12; tries++) {
    const before = most;
    for (let i = 0; i < 6 && most === before; i++) {
      const p = polar(best, step, (i * TAU) / 6 + tries);
      const free = room(segs, p, 1.02 * most);
      if (free) [best, most] = [p, free];
    }
    step = most > before ? 0.9 * most : step / 2;
  }
  return best;
}

/** How long a point may stay, or go along with the nearest curve, before a curve can reach it. */
function stride(segs: Float64Array, free: Float64Array, [x, y]: Vec2): { time: number; way: Vec2 } {
  let nearest = 0;
  let least = Infinity;
  for (let k = 0; k < segs.length; k += 8) {
    const d = apart(segs, k, x, y);
    free[k / 8] = d;
    if (d < least) [nearest, least] = [k, d];
  }
  const along: Vec2 = [
    (segs[nearest + 4] + segs[nearest + 6]) / 2,
    (segs[nearest + 5] + segs[nearest + 7]) / 2,
  ];
  const timeFor = ([vx, vy]: Vec2) => {
    let time = Infinity;
    for (let k = 0; k < segs.length; k += 8) {
      const a = (segs[k + 4] - vx) ** 2 + (segs[k + 5] - vy) ** 2;
      const b = (segs[k + 6] - vx) ** 2 + (segs[k + 7] - vy) ** 2;
      time = Math.min(time, free[k / 8] / (Math.max(a, b) || 1e-18));
    }
    return Math.sqrt(time);
  };
  const [still, moving] = [timeFor([0, 0]), timeFor(along)];
  return moving > still ? { time: moving, way: along } : { time: still, way: [0, 0] };
}

/** The widest place of the area that a point lies in. */
function widest(all: Mover[], t: number, p: Vec2): Vec2 | null {
  const curves = all.flatMap(({ first, last, from, to }) => {
    const pts = from.map(([x, y], i): Vec2 => [x + t * (to[i][0] - x), y + t * (to[i][1] - y)]);
    const { id, closed } = (first ?? last)!;
    return polyline(id, pts, closed, { t: 'poly' });
  });
  return arrangeCurves(curves).regions.find(region => regionHas(region, p))?.pt ?? null;
}

/** The shortest time that is worth a step: an area that closes takes ever shorter ones. */
const SHORTEST = 2e-3;

/** Where a point in an area has come to when the curves have moved; null where the area closed or opened. */
export const follow = (path: Mover[][], start: Vec2): Vec2 | null =>
  path.reduce<Vec2 | null>((p, stage) => p && followStage(stage, p), start);

function followStage(all: Mover[], start: Vec2): Vec2 | null {
  let p = start;
  let t = 0;
  let looked = -1;
  const count = all.reduce((sum, { from }) => sum + from.length - 1, 0);
  const segs = new Float64Array(8 * count);
  const free = new Float64Array(count);
  for (let steps = 0; steps < 200; steps++) {
    lay(segs, all, t);
    p = roomier(segs, p);
    if (t === 1) return p;
    let next = stride(segs, free, p);
    if (next.time < SHORTEST || (next.time < 0.02 && t > looked + 0.05)) {
      looked = t;
      const wide = widest(all, t, p);
      if (!wide) return null;
      const other = roomier(segs, wide);
      const further = stride(segs, free, other);
      if (further.time > next.time) [p, next] = [other, further];
    }
    if (next.time < SHORTEST) return null;
    const on = Math.min(1 - t, 0.9 * next.time);
    p = [p[0] + on * next.way[0], p[1] + on * next.way[1]];
    t = on === 1 - t ? 1 : t + on;
  }
  return null;
}
