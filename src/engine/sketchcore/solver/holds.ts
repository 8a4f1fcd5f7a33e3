// What shall stay as it was drawn while a size changes, as long as that is possible.
import { dist, sub } from '../../../base/vec2';
import { entPt, paramSlots } from '../points';
import type { LineEntity, SketchConstraint, SketchEntity } from '../types';

const SAME = 1e-6;

export interface Held {
  /** What an offset was made from stays in its place when the distance changes. */
  sources?: boolean;
  /** Sides that lie on one level or upright line stay in line, as both tops of a U. */
  levels?: boolean;
  directions?: boolean;
  radii?: boolean;
}

const con = (t: SketchConstraint['t'], e: SketchEntity, more: Partial<SketchConstraint> = {}) => ({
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

export function holds(ents: SketchEntity[], cons: SketchConstraint[], held: Held): SketchConstraint[] {
  const copies = new Set<string>();
  const sources = new Set<string>();
  for (const { t, refs, off } of cons)
    if (t === 'offset' && !off) for (const [i, { e }] of refs.entries()) (i % 2 ? sources : copies).add(e);
  const each = ents.flatMap((e): SketchConstraint[] => {
    if (e.proj) return [];
    if (held.sources && sources.has(e.id) && !copies.has(e.id)) {
      return [con('fix', e, { vals: paramSlots(e).map(({ o, k }) => o[k] ?? 0) })];
    }
    // The radius of a copy follows from that of its source.
    const isFree = !held.radii || copies.has(e.id) || (e.t !== 'circle' && e.t !== 'arc');
    const rim = isFree ? [] : [con('keepr', e, { r: e.r })];
    return held.directions ? [...rim, ...directions(e)] : rim;
  });
  return held.levels ? [...each, ...levels(ents)] : each;
}

function levels(ents: SketchEntity[]): SketchConstraint[] {
  const lines = ents.filter(e => e.t === 'line' && !e.proj && !e.cons) as LineEntity[];
  return [1, 0].flatMap(k => {
    const first = new Map<number, LineEntity>();
    return lines.flatMap((e): SketchConstraint[] => {
      if (Math.abs(e.a[k] - e.b[k]) > SAME) return [];
      const at = Math.round(e.a[k] / SAME);
      const other = first.get(at);
      if (!other) first.set(at, e);
      const refs = [other, e].map(line => ({ e: line?.id ?? '', k: 'a' }));
      return other ? [con(k ? 'horizontal' : 'vertical', e, { refs })] : [];
    });
  });
}

function directions(e: SketchEntity): SketchConstraint[] {
  if (e.t === 'arc') return [...heading(e, 'c', 's'), ...heading(e, 'c', 'e')];
  if (e.t !== 'line') return [];
  if (Math.abs(e.a[1] - e.b[1]) < 1e-9) return [con('horizontal', e)];
  return Math.abs(e.a[0] - e.b[0]) < 1e-9 ? [con('vertical', e)] : heading(e, 'a', 'b');
}
