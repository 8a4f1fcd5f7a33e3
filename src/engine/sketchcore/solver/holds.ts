// What shall stay as it was drawn while a size changes, as long as that is possible.
import type { Vec2 } from '../../../base/vec';
import { dist, len } from '../../../base/vec2';
import { distPtLine } from '../curves';
import { entPt, paramSlots } from '../points';
import type { Cuts } from './cuts';
import { diagonals } from './diagonals';
import { hubsOf, isRounding, keepSides, roundsOf, runsInto } from './rounding';
import { aslant, con, square, stays, type Wishes } from './wishes';
import type { ArcEntity, LineEntity, SketchConstraint, SketchEntity, SketchPointRef } from '../types';

const SAME = 1e-6;

/** A dimension whose value changes. */
export interface Change {
  dim: SketchConstraint;
  from: number;
  to: number;
}

/** How much of a part stays as it was drawn. */
export interface Held {
  radii?: boolean | 'firm';
  /** `square`: only those of level and upright lines, as a lever keeps its round ends when it becomes longer. */
  directions?: boolean | 'square';
  /** Sides that lie on one level or upright line stay in line, as both tops of a U. */
  levels?: boolean;
  /** The part itself; `end`: the nearer end of what is measured, too. */
  place?: boolean | 'end';
  /** Corners stay cut off by as much. */
  cuts?: Cuts;
}

export function holds(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  changes: Change[],
  held: Held,
): Wishes[] {
  const own = ents.filter(e => !e.proj);
  const { copies, sources } = offsetsOf(cons);
  const originals = changes.every(one => isOffset(one, cons))
    ? own.filter(e => sources.has(e.id) && !copies.has(e.id))
    : [];
  // The radius of a copy follows from that of its source.
  const free = new Set([...copies, ...sizedRounds(cons, changes)]);
  const rims = own.filter(e => (e.t === 'circle' || e.t === 'arc') && !free.has(e.id)) as ArcEntity[];
  const turning = changes.flatMap(({ dim }) => (dim.t === 'angle' ? [dim.refs[1].e] : []));
  const headed = own.filter(e => !turning.includes(e.id) && !held.cuts?.lines.has(e.id));
  const turned = diagonals(ents);
  const lines = linesOf(own).filter(e => !copies.has(e.id));
  const wishes: Wishes[] = [{ cons: originals.map(asItIs) }];
  if (held.directions) wishes.push({ cons: headed.flatMap(square) });
  if (held.radii)
    wishes.push({ cons: rims.map(e => con('keepr', e, { r: e.r })), firm: held.radii === 'firm' });
  const place = held.place ? placed(own, lines, changes, held) : [];
  // The sides of a lever turn when a hub becomes larger, and the hubs stay.
  if (changes.every(isRadius)) wishes.push(...place.splice(0));
  // Of two slanted sides that are alike, not one alone may keep its direction.
  if (held.directions === true)
    wishes.push({ cons: headed.filter(e => !turned.has(e)).flatMap(aslant), allOrNone: true });
  if (held.cuts) wishes.push({ cons: held.cuts.cons });
  if (held.levels) wishes.push({ cons: levels(own) });
  return [...wishes, ...place];
}

/** What keeps the part in its place, by what is measured. */
function placed(ents: SketchEntity[], lines: LineEntity[], changes: Change[], held: Held): Wishes[] {
  const corner = nearest(cornersOf(lines, ents, held.cuts));
  if (changes.every(isRadius)) {
    const sized: SketchEntity[] = roundsOf(ents).filter(({ id }) =>
      changes.some(c => c.dim.refs[0].e === id),
    );
    const hubs = hubsOf(ents, lines) as SketchEntity[];
    const isHub = (e: SketchEntity) => hubs.includes(e) && !isRounding(e, lines);
    const own = sized.filter(e => !isRounding(e, lines));
    const middles = new Set(sized.some(isHub) ? [...own, ...hubs] : own);
    const places = [...middles].flatMap(e => nearest([placeOf(e, 'c')]));
    if (!sized.every(e => e.t === 'arc')) return [{ cons: [...places, ...onAxes(lines), ...corner] }];
    // A new radius leaves the sides beside a rounded corner or an arch where they are.
    const sides = sized.some(isHub) ? [] : keepSides(lines, ents);
    // A slot lies about its middles, even where a side of it is on an axis.
    const feet = onAxes(lines.filter(e => endsOfSide(e, ents).length));
    return [{ cons: sides, allOrNone: true }, { cons: [...feet, ...places, ...corner] }];
  }
  const axes = onAxes(lines);
  const apexes = changes.flatMap(({ dim }) => (dim.t === 'angle' ? apexOf(ents, dim) : []));
  const end = held.place === 'end' && changes.length === 1 ? nearest(endsOf(ents, changes[0].dim)) : [];
  // Beside a corner that stays, an end that only keeps its height would squeeze what lies between.
  const ends = corner.length < 2 || end.length > 1 ? end : [];
  return [{ cons: [...apexes, ...axes, ...corner, ...ends] }];
}

const isRadius = ({ dim: { t } }: Change) => t === 'rad' || t === 'diam';

function offsetsOf(cons: SketchConstraint[]) {
  const refs = cons
    .filter(c => c.t === 'offset' && !c.off)
    .flatMap(c => c.refs.map((ref, i) => ({ i, ref })));
  const [copies, sources] = [0, 1].map(
    odd => new Set(refs.filter(({ i }) => i % 2 === odd).map(({ ref }) => ref.e)),
  );
  return { copies, sources };
}

const isOffset = ({ dim: { t, refs } }: Change, cons: SketchConstraint[]) =>
  t === 'offset' ||
  (t === 'pldist' &&
    cons.some(
      c => c.t === 'offset' && c.refs.some((r, i) => r.e === refs[0].e && c.refs[i + 1]?.e === refs[1].e),
    ));

const asItIs = (e: SketchEntity) => con('fix', e, { vals: paramSlots(e).map(({ o, k }) => o[k] ?? 0) });

function apexOf(ents: SketchEntity[], { refs }: SketchConstraint): SketchConstraint[] {
  const [first, second] = refs.map(({ e }) => ents.find(({ id }) => id === e));
  const ends = (e?: SketchEntity) => (e?.t === 'line' && !e.proj ? [placeOf(e, 'a'), placeOf(e, 'b')] : []);
  const met = ends(first).find(({ at }) => ends(second).some(other => dist(other.at, at) < SAME));
  return met ? stays(met.ref, met.at) : [];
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

function onAxes(lines: LineEntity[]): SketchConstraint[] {
  return [0, 1].flatMap((axis): SketchConstraint[] => {
    const foot = lines.find(e => liesOn(e, axis));
    return foot ? [stays({ e: foot.id, k: 'a' }, [0, 0])[axis]] : [];
  });
}

/** Those that do not run into something round. */
const endsOfSide = (e: LineEntity, ents: SketchEntity[]): Place[] =>
  (['a', 'b'] as const).flatMap(k =>
    roundsOf(ents).some(round => runsInto(e, k, round)) ? [] : [placeOf(e, k)],
  );

/**
 * A corner that is cut off counts where it would be. The tip of a gable is none that a part stands on, and where a side
 * runs into a hub, it is the hub that stays.
 */
function cornersOf(all: LineEntity[], ents: SketchEntity[], cuts?: Cuts): Place[] {
  const level = all.filter(e => square(e).length);
  const cut = all.filter(e => cuts?.lines.has(e.id)).flatMap(({ a, b }) => [a, b]);
  const ends = (level.length ? level : all).flatMap(e => endsOfSide(e, ents));
  const whole = ends.filter(({ at }) => cut.every(end => dist(end, at) > SAME));
  const places = [...whole, ...(cuts?.sharp ?? []).map(e => placeOf(e, 'p'))];
  return places.length ? places : hubsOf(ents, all).map(e => placeOf(e, 'c'));
}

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
  const even = rest.filter(({ off }) => off - first.off < SAME);
  return stays(first.ref, first.at).filter((_, axis) =>
    even.every(({ at }) => Math.abs(at[axis] - first.at[axis]) < SAME),
  );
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
