// Gives dimensions new values. Only what hangs on them moves, and what cannot be is refused.
import { type TiedPart, tiedTo } from '../tied';
import type { SketchConstraint, SketchEntity, SolveResult } from '../types';
import { adapt } from './adapt';
import { keepCuts } from './cuts';
import { type Change, type Held, holds, standsOnAxis } from './holds';
import { centres, meetings } from './meetings';
import { stretch } from './stretch';
import { tangled } from './tangled';

/** A larger change goes in several steps: far from its solution a sketch finds others, inside out. */
const STEP = 1.4;

/** Where the values do not fit together, everything stays as it was. */
export function resize(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  sizes: Map<SketchConstraint, number>,
): SolveResult {
  const changes = [...sizes].map(([dim, to]): Change => ({ dim, from: dim.v || to, to }));
  const refs = changes.flatMap(({ dim }) => dim.refs);
  const ties = [...cons, ...meetings(ents, cons)];
  const tiedBy = (all: SketchConstraint[]) => tiedTo(refs.map(ref => ref.e), ents, all); // biome-ignore format: a call
  // Who gives a hole its place from the origin, or from the edge of its round corner, means the hole alone.
  const middles = refs.some(ref => ref.e === 'O') ? [] : centres(ents, cons);
  const whole = tiedBy([...ties, ...middles]);
  if (whole.cons.some(c => middles.includes(c))) {
    const result = applyTo(whole, changes, ({ radii }) => !!radii);
    if (result.ok) return result;
  }
  return applyTo(tiedBy(ties), changes, () => true);
}

function applyTo(tied: TiedPart, changes: Change[], allowed: (held: Held) => boolean): SolveResult {
  const own = [...tied.ents, ...tied.anchors];
  const cuts = keepCuts(own, tied.cons);
  const part = [...own, ...cuts.sharp];
  const before = structuredClone(part);
  const restore = () => {
    for (const [n, e] of part.entries()) Object.assign(e, structuredClone(before[n]));
  };
  const were = changes.map(({ dim }) => dim.v);
  let err = 0;
  const options = whatToHold(changes, tied.cons, before).filter(allowed);
  const withCuts = cuts.sharp.length ? options.filter(({ radii }) => radii) : [];
  for (const held of [...withCuts.map(one => ({ ...one, cuts })), ...options]) {
    if (held.corner === 'foot' && !standsOnAxis(before)) continue;
    const ties = [...tied.cons, ...holds(before, tied.cons, changes, held)];
    for (const way of [alone, together]) {
      const result = way(part, ties, changes, restore);
      if (result.ok && !tangled(before, part)) return result;
      err ||= result.err;
      restore();
      changes.forEach(({ dim }, n) => {
        dim.v = were[n];
      });
    }
  }
  return { ok: false, err };
}

/** What is drawn level, square or round stays so; where that cannot be, as much of it as can. */
const HELD: Held[] = [
  { onAxis: true, corner: 'nearest', end: true, levels: true, directions: true, radii: true },
  { onAxis: true, corner: 'nearest', levels: true, directions: true, radii: true },
  { corner: true, end: true, levels: true, directions: true, radii: true },
  { corner: true, levels: true, directions: true, radii: true },
  { levels: true, directions: true, radii: true },
  { corner: 'foot', directions: true, radii: true },
  { directions: true, radii: true },
  { corner: 'foot', end: true, directions: 'square', radii: true },
  { corner: 'foot', directions: 'square', radii: true },
  { end: true, directions: 'square', radii: true },
  { directions: true },
  {},
];

const TURNING: Held = { directions: true, radii: true };

/** A hexagon grows about its middle. */
const ABOUT: Held = { centre: true, levels: true, directions: true, radii: true };

/** A new radius leaves the sides beside a rounded corner where they are. */
const ROUNDING: Held = { sides: true, directions: true, radii: true };

function whatToHold(changes: Change[], cons: SketchConstraint[], ents: SketchEntity[]): Held[] {
  if (changes.some(({ dim }) => dim.t === 'angle'))
    return changes.length > 1
      ? [{}]
      : [
          { ...TURNING, turns: 1, apex: true },
          { ...TURNING, turns: 0, apex: true },
          { ...TURNING, turns: 1 },
          { ...TURNING, turns: 0 },
          { radii: true },
          {},
        ];
  const isOffset = ({ dim: { t, refs } }: Change) =>
    t === 'offset' ||
    (t === 'pldist' &&
      cons.some(
        c => c.t === 'offset' && c.refs.some((r, i) => r.e === refs[0].e && c.refs[i + 1]?.e === refs[1].e),
      ));
  const isRound = ({ dim: { t, refs } }: Change, kind: 'circle' | 'arc') =>
    (t === 'rad' || t === 'diam') && ents.some(e => e.id === refs[0].e && e.t === kind);
  if (changes.every(one => isRound(one, 'circle'))) return [{ ...HELD[1], centre: true }, ABOUT, ...HELD];
  if (changes.every(one => isRound(one, 'arc'))) return [ROUNDING, ...HELD];
  return changes.every(isOffset)
    ? [{ levels: true, directions: true, radii: true, sources: true }, ...HELD]
    : HELD;
}

type Way = (
  part: SketchEntity[],
  cons: SketchConstraint[],
  changes: Change[],
  restore: () => void,
) => SolveResult;

const stepsOf = (changes: Change[]): number =>
  Math.max(...changes.map(({ from, to }) => Math.ceil(Math.abs(Math.log(to / from) / Math.log(STEP)))), 1);

/** The rest keeps its size. */
const alone: Way = (part, cons, changes, restore) => {
  const steps = stepsOf(changes);
  const setTo = (share: number) => {
    for (const { dim, from, to } of changes) dim.v = share < 1 ? from + (to - from) * share : to;
    return adapt(part, cons);
  };
  let i = 1;
  while (i < steps && setTo(i / steps).ok) i++;
  // The new values may fit although those on the way do not.
  if (i < steps) restore();
  return setTo(1);
};

/** What is free grows and shrinks with it: a notch deeper than its plate will be cannot keep its depth. */
const together: Way = (part, cons, changes) => {
  const steps = stepsOf(changes);
  let result: SolveResult = { ok: true, err: 0 };
  for (let i = 1; i <= steps && result.ok; i++) {
    for (const { dim, from, to } of changes) {
      const v = i < steps ? from * (to / from) ** (i / steps) : to;
      stretch(part, dim, v / dim.v!);
      dim.v = v;
    }
    result = adapt(part, cons);
  }
  return result;
};
