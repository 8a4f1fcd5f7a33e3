// Constraints that keep something as it was drawn.
import type { Vec2 } from '../../../base/vec';
import { dist, sub } from '../../../base/vec2';
import { entPt } from '../points';
import type { SketchConstraint, SketchEntity, SketchPointRef } from '../types';

/** Each is kept if those before it leave it open; of some all or none. */
export interface Wishes {
  cons: SketchConstraint[];
  allOrNone?: boolean;
  /** What cannot be kept is no solution. */
  firm?: boolean;
}

export const con = (t: SketchConstraint['t'], e: SketchEntity, more: Partial<SketchConstraint> = {}) => ({
  id: '',
  t,
  refs: [{ e: e.id }],
  ...more,
});

function heading(e: SketchEntity, from: string, to: string): SketchConstraint[] {
  const [p, q] = [entPt(e, from)!, entPt(e, to)!];
  if (dist(p, q) < 1e-9) return [];
  const [x, y] = sub(q, p);
  return [con('heading', e, { refs: [from, to].map(k => ({ e: e.id, k })), v: Math.atan2(y, x) })];
}

/** Apart from left to right and upwards, since often only one of them is open. */
export function stays(ref: SketchPointRef, at: Vec2): SketchConstraint[] {
  return (['h', 'v'] as const).map(mode => ({ id: '', t: 'fix', refs: [ref], mode, at: [...at] }));
}

export function square(e: SketchEntity): SketchConstraint[] {
  if (e.t !== 'line') return [];
  if (Math.abs(e.a[1] - e.b[1]) < 1e-9) return [con('horizontal', e)];
  return Math.abs(e.a[0] - e.b[0]) < 1e-9 ? [con('vertical', e)] : [];
}

export function aslant(e: SketchEntity): SketchConstraint[] {
  if (e.t === 'arc') return [...heading(e, 'c', 's'), ...heading(e, 'c', 'e')];
  return e.t === 'line' && !square(e).length ? heading(e, 'a', 'b') : [];
}
