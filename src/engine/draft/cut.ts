// Trims an entity back to what crosses it, or extends it to what lies ahead.
import type { Vec2 } from '../../base/vec';
import { dist, normAng, TAU } from '../../base/vec2';
import { extendAt, intersectionsOn, type LineEntity, trimAt } from '../sketchcore';
import { ang, arcAt, least, nearestPiece, sweep } from './curves';
import { styleOf } from './document';
import { bare, sidesOf, simple } from './pieces';
import type { Arc, Draft, Line, Shape } from './types';

const edgesOf = (e: Shape, others: Shape[], D: Draft) => others.flatMap(o => (o === e ? [] : simple(o, D)));

/** What stays when the part at `p` goes: nothing when nothing crosses, null for other kinds. */
export function trim(e: Shape, p: Vec2, cutters: Shape[], D: Draft): (Line | Arc)[] | null {
  if (e.t === 'pline') {
    const sides = sidesOf(e);
    const picked = nearestPiece(sides, p);
    if (!picked) return null;
    const left = trim(picked, p, [...cutters.filter(o => o !== e), ...sides], D)!;
    return [...sides.filter(side => side !== picked), ...left];
  }
  if (e.t !== 'line' && e.t !== 'arc' && e.t !== 'circle') return null;
  const { add } = trimAt(edgesOf(e, cutters, D), simple(e, D)[0], p);
  return add.map(piece => ({ ...bare(piece as Line | Arc), ...styleOf(e) }));
}

/** The end nearer to `p` moved on to the first boundary; null when it meets none. */
export function extend(e: Shape, p: Vec2, bounds: Shape[], D: Draft): Shape | null {
  const edges = edgesOf(e, bounds, D);
  if (e.t === 'line') {
    const longer = extendAt(edges, simple(e, D)[0] as LineEntity, p);
    return longer && { ...e, a: longer.a, b: longer.b };
  }
  if (e.t !== 'arc') return null;
  const atEnd = dist(p, arcAt(e, 1)) < dist(p, arcAt(e, 0));
  const turns = intersectionsOn({ id: '', t: 'circle', c: e.c, r: e.r }, edges)
    .map(q => normAng(atEnd ? ang(e.c, q) - e.a1 : e.a0 - ang(e.c, q)))
    .filter(turn => turn > 1e-7 && turn < TAU - sweep(e) - 1e-7);
  const first = least(turns, turn => turn);
  if (first === undefined) return null;
  return atEnd ? { ...e, a1: e.a1 + first } : { ...e, a0: e.a0 - first };
}
