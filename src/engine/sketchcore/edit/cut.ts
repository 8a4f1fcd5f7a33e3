// Takes pieces out of curves, makes them longer, and cuts them in two.
import type { Vec2 } from '../../../base/vec';
import { add, dist, dot, mul, sub, unit } from '../../../base/vec2';
import { arcSweep, lineDir } from '../curves';
import { nid } from '../points';
import type { ArcEntity, LineEntity, SketchEntity } from '../types';
import { intersectionsOn } from './crossings';
import { paramOn } from './nearest';

export interface TrimResult {
  remove: string[];
  add: SketchEntity[];
}

/** A cut nearer to an end, as a fraction of the curve, is at the end. */
const END = 1e-6;

/** The piece of a line or an arc between two fractions of it. */
function piece<E extends LineEntity | ArcEntity>(e: E, from: number, to: number): E {
  const made: LineEntity | ArcEntity = { ...structuredClone(e), id: nid() };
  if (made.t === 'line') {
    if (from > 0) made.a = add(e.a, mul(lineDir(made), from));
    if (to < 1) made.b = add(e.a, mul(sub(e.b, e.a), to));
  } else {
    const sweep = arcSweep(made);
    if (to < 1) made.a1 = made.a0 + sweep * to;
    if (from > 0) made.a0 += sweep * from;
  }
  return made as E;
}

/** Removes what lies under the pick, up to the next crossing on either side. */
export function trimAt(ents: SketchEntity[], e: SketchEntity, pick: Vec2): TrimResult {
  const result: TrimResult = { remove: [e.id], add: [] };
  if (e.t !== 'line' && e.t !== 'arc' && e.t !== 'circle') return result;
  const cutters = ents.filter(o => o !== e && !o.cons);
  const crossed = intersectionsOn(e, cutters).map(p => paramOn(e, p));
  const cuts = e.t === 'circle' ? crossed : crossed.filter(t => t > END && t < 1 - END);
  const at = paramOn(e, pick);
  const below = cuts.filter(t => t < at);
  const above = cuts.filter(t => t > at);
  if (e.t === 'circle') {
    if (cuts.length < 2) return result;
    const a0 = Math.min(...(above.length ? above : cuts));
    const a1 = Math.max(...(below.length ? below : cuts));
    const arc: ArcEntity = { id: nid(), t: 'arc', c: [...e.c], r: e.r, a0, a1 };
    if (e.cons) arc.cons = true;
    result.add.push(arc);
    return result;
  }
  const lo = Math.max(0, ...below);
  const hi = Math.min(1, ...above);
  if (lo > 0) result.add.push(piece(e, 0, lo));
  if (hi < 1) result.add.push(piece(e, hi, 1));
  return result;
}

const FARTHEST = 1e5;

/** The line with the end nearer to the pick moved on to the next curve; null when there is none. */
export function extendAt(ents: SketchEntity[], e: SketchEntity, pick: Vec2): LineEntity | null {
  if (e.t !== 'line') return null;
  const k = dist(pick, e.b) < dist(pick, e.a) ? 'b' : 'a';
  const end = e[k];
  const ahead = unit(sub(end, e[k === 'b' ? 'a' : 'b']));
  const ray: LineEntity = { id: '', t: 'line', a: [...end], b: add(end, mul(ahead, FARTHEST)) };
  let nearest: Vec2 | null = null;
  let least = Infinity;
  for (const p of intersectionsOn(
    ray,
    ents.filter(o => o !== e),
  )) {
    const d = dot(sub(p, end), ahead);
    if (d <= 1e-6 || d >= least) continue;
    least = d;
    nearest = p;
  }
  return nearest && { ...structuredClone(e), [k]: nearest };
}

/** The two pieces on either side of the crossing nearest to the pick. */
export function breakAt(ents: SketchEntity[], e: SketchEntity, pick: Vec2): SketchEntity[] | null {
  if (e.t !== 'line' && e.t !== 'arc') return null;
  const away = (p: Vec2) => dist(p, pick);
  const [first, ...others] = intersectionsOn(e, ents);
  if (!first) return null;
  const at = paramOn(
    e,
    others.reduce((best, p) => (away(p) < away(best) ? p : best), first),
  );
  return at > END && at < 1 - END ? [piece(e, 0, at), piece(e, at, 1)] : null;
}
