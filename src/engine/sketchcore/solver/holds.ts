// What shall stay as it was drawn while a size changes, as long as that is possible.
import type { Vec2 } from '../../../base/vec';
import { dist, len, sub } from '../../../base/vec2';
import { distPtLine } from '../curves';
import { entPt, paramSlots } from '../points';
import type { Cuts } from './cuts';
import { diagonals } from './diagonals';
import { keepSides } from './rounding';
import type { LineEntity, SketchConstraint, SketchEntity, SketchPointRef } from '../types';

const SAME = 1e-6;

/** A dimension whose value changes. */
export interface Change {
  dim: SketchConstraint;
  from: number;
  to: number;
}

export interface Held {
  /** Sides that lie on an axis stay on it. */
  onAxis?: boolean;
  /** All sides stay where they are, up to where they run into an arc. */
  sides?: boolean;
  /** The corner of the part nearest the origin: `foot` one on a side that lies on an axis, true such a one before others. */
  corner?: boolean | 'nearest' | 'foot';
  /** The middle of each circle that is measured. */
  centre?: boolean;
  /** The end of what is measured that lies nearer the origin. */
  end?: boolean;
  /** Which of the two lines of an angle may turn; all others keep their directions. */
  turns?: 0 | 1;
  /** The corner of an angle stays where it is. */
  apex?: boolean;
  /** What an offset was made from stays in its place when the distance changes. */
  sources?: boolean;
  /** Sides that lie on one level or upright line stay in line, as both tops of a U. */
  levels?: boolean;
  /** `square`: only those of level and upright lines, as a lever keeps its round ends when it becomes longer. */
  directions?: boolean | 'square';
  radii?: boolean;
  /** Corners stay cut off by as much. */
  cuts?: Cuts;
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

export function holds(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  changes: Change[],
  held: Held,
): SketchConstraint[] {
  const copies = new Set<string>();
  const sources = new Set<string>();
  for (const { t, refs, off } of cons)
    if (t === 'offset' && !off) for (const [i, { e }] of refs.entries()) (i % 2 ? sources : copies).add(e);
  const turned = diagonals(ents);
  const rounds = held.radii ? sizedRounds(cons, changes) : new Set();
  const turning = held.turns === undefined ? [] : changes.map(({ dim }) => dim.refs[held.turns!]?.e);
  const each = ents.flatMap((e): SketchConstraint[] => {
    if (e.proj) return [];
    if (held.sources && sources.has(e.id) && !copies.has(e.id)) {
      return [con('fix', e, { vals: paramSlots(e).map(({ o, k }) => o[k] ?? 0) })];
    }
    // The radius of a copy follows from that of its source.
    const isFree = !held.radii || copies.has(e.id) || rounds.has(e.id) || (e.t !== 'circle' && e.t !== 'arc');
    const rim = isFree ? [] : [con('keepr', e, { r: e.r })];
    if (!held.directions || turning.includes(e.id) || held.cuts?.lines.has(e.id)) return rim;
    return [...rim, ...directions(e, turned.has(e) || held.directions === 'square')];
  });
  const made = [...each, ...(held.cuts?.cons ?? [])];
  if (held.levels) made.push(...levels(ents));
  const lines = linesOf(ents).filter(e => !copies.has(e.id));
  if (held.onAxis) made.push(...onAxes(lines));
  if (held.sides) made.push(...keepSides(lines, ents));
  const corner = held.corner ? nearest(cornersOf(lines, held.corner)) : [];
  const end = held.end && changes.length === 1 ? nearest(endsOf(ents, changes[0].dim)) : [];
  made.push(...corner);
  // Beside a corner that stays, an end that only keeps its height would squeeze what lies between.
  if (!isFixed(corner) || isFixed(end)) made.push(...end);
  if (held.centre) {
    const round = ents.filter(e => e.t === 'circle' && changes.some(({ dim }) => dim.refs[0].e === e.id));
    made.push(...round.flatMap(e => nearest([placeOf(e, 'c')])));
  }
  if (held.apex) made.push(...apexOf(ents, changes[0].dim));
  return made;
}

function apexOf(ents: SketchEntity[], { refs }: SketchConstraint): SketchConstraint[] {
  const [first, second] = refs.map(({ e }) => ents.find(({ id }) => id === e));
  const ends = (e?: SketchEntity) => (e?.t === 'line' && !e.proj ? [placeOf(e, 'a'), placeOf(e, 'b')] : []);
  const met = ends(first).find(({ at }) => ends(second).some(other => dist(other.at, at) < SAME));
  return met ? [{ id: '', t: 'fix', refs: [met.ref], at: met.at }] : [];
}

/** The curves whose radii change with the dimensions. */
function sizedRounds(cons: SketchConstraint[], changes: Change[]): Set<string> {
  const found = new Set(
    changes.filter(({ dim: { t } }) => t === 'rad' || t === 'diam').map(({ dim }) => dim.refs[0].e),
  );
  const equal = cons.filter(c => c.t === 'equal' && !c.off);
  for (const e of found)
    for (const { refs } of equal) if (refs.some(r => r.e === e)) for (const r of refs) found.add(r.e);
  return found;
}

/** A point that a part could be held at, and how far off the origin it lies. */
interface Place {
  ref: SketchPointRef;
  at: Vec2;
  off: number;
}

const placeOf = (e: SketchEntity, k: string, off?: number): Place => {
  const at = entPt(e, k)!;
  return { ref: { e: e.id, k }, at, off: off ?? len(at) };
};

const linesOf = (ents: SketchEntity[]) =>
  ents.filter(e => e.t === 'line' && !e.cons && !e.proj) as LineEntity[];
const liesOn = ({ a, b }: LineEntity, axis: number) => Math.abs(a[axis]) + Math.abs(b[axis]) < SAME;
const footOf = (lines: LineEntity[]) => lines.filter(e => liesOn(e, 0) || liesOn(e, 1));
export const standsOnAxis = (ents: SketchEntity[]): boolean => footOf(linesOf(ents)).length > 0;

function onAxes(lines: LineEntity[]): SketchConstraint[] {
  return [0, 1].flatMap((axis): SketchConstraint[] => {
    const foot = lines.find(e => liesOn(e, axis));
    const refs = [
      { e: 'O', k: 'p' },
      { e: foot?.id ?? '', k: 'a' },
    ];
    return foot ? [{ id: '', t: 'dist', refs, mode: axis ? 'v' : 'h', v: 0 }] : [];
  });
}

function cornersOf(lines: LineEntity[], which: Held['corner']): Place[] {
  const foot = which === 'nearest' ? [] : footOf(lines);
  return (foot.length || which === 'foot' ? foot : lines).flatMap(e => [placeOf(e, 'a'), placeOf(e, 'b')]);
}

const isFixed = (made: SketchConstraint[]) => made.some(({ t }) => t === 'fix');

function endsOf(ents: SketchEntity[], { t, refs }: SketchConstraint): Place[] {
  if (!['len', 'dist', 'pldist'].includes(t)) return [];
  const places = (t === 'len' ? ['a', 'b'].map(k => ({ ...refs[0], k })) : refs).flatMap(({ e: id, k }) => {
    const e = ents.find(one => one.id === id);
    if (!e || e.proj) return [];
    return e.t === 'line' && k === undefined
      ? [placeOf(e, 'a', Math.abs(distPtLine([0, 0], e)))]
      : [placeOf(e, String(k))];
  });
  return places.length > 1 ? places : [];
}

/**
 * Without it a part would grow to both sides, away from holes that nothing ties to it. One that lies evenly about the
 * origin shall; where it does so only from left to right, its foot stays on its height.
 */
function nearest(places: Place[]): SketchConstraint[] {
  const [first, ...rest] = places.sort((p, q) => p.off - q.off);
  if (!first) return [];
  const even = rest.filter(({ off, at }) => off - first.off < SAME && dist(at, first.at) > SAME);
  if (!even.length) return [{ id: '', t: 'fix', refs: [first.ref], at: first.at }];
  const refs = [{ e: 'O', k: 'p' }, first.ref];
  return [0, 1].flatMap((axis): SketchConstraint[] => {
    const isShared = even.every(({ at }) => Math.abs(at[axis] - first.at[axis]) < SAME);
    return isShared ? [{ id: '', t: 'dist', refs, mode: axis ? 'v' : 'h', v: Math.abs(first.at[axis]) }] : [];
  });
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

function directions(e: SketchEntity, square: boolean): SketchConstraint[] {
  if (e.t === 'arc') return square ? [] : [...heading(e, 'c', 's'), ...heading(e, 'c', 'e')];
  if (e.t !== 'line') return [];
  if (Math.abs(e.a[1] - e.b[1]) < 1e-9) return [con('horizontal', e)];
  if (Math.abs(e.a[0] - e.b[0]) < 1e-9) return [con('vertical', e)];
  return square ? [] : heading(e, 'a', 'b');
}
