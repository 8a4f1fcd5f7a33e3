// Gives dimensions new values. Only what hangs on them moves, and what cannot be is refused.
import { type TiedPart, tiedTo } from '../tied';
import type { SketchConstraint, SketchEntity, SolveResult } from '../types';
import { adapt } from './adapt';
import { keepCuts } from './cuts';
import { independent } from './freedom';
import { type Change, type Held, holds } from './holds';
import { centres, meetings } from './meetings';
import { stretch } from './stretch';
import { tangled } from './tangled';
import type { Wishes } from './wishes';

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
    const result = applyTo(whole, changes, FIRM);
    if (result.ok) return result;
  }
  return applyTo(tiedBy(ties), changes, HELD);
}

function applyTo(tied: TiedPart, changes: Change[], options: Held[]): SolveResult {
  const own = [...tied.ents, ...tied.anchors];
  const cuts = keepCuts(own, tied.cons);
  const part = [...own, ...cuts.sharp];
  const before = structuredClone(part);
  const restore = () => {
    for (const [n, e] of part.entries()) Object.assign(e, structuredClone(before[n]));
  };
  const were = changes.map(({ dim }) => dim.v);
  let err = 0;
  const withCuts = cuts.sharp.length ? options.filter(({ directions }) => directions) : [];
  for (const held of [...withCuts.map(one => ({ ...one, cuts })), ...options]) {
    const ties = [...tied.cons];
    for (const wishes of holds(before, tied.cons, changes, held))
      ties.push(...leftOpen(before, ties, changes, wishes));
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

function leftOpen(
  ents: SketchEntity[],
  ties: SketchConstraint[],
  changes: Change[],
  { cons, firm, allOrNone }: Wishes,
): SketchConstraint[] {
  if (firm) return cons;
  const left = independent(ents, ties, cons);
  if (!allOrNone) return left;
  // What follows from the ties anyway is no loss; what a new size forbids is.
  const others = ties.filter(c => changes.every(({ dim }) => dim !== c));
  return independent(ents, others, cons).length > left.length ? [] : left;
}

const USUAL: Held = { radii: true, directions: true, levels: true, place: 'end' };

/** What is drawn level, square or round stays so, and the part in its place; where that cannot be, less of it. */
const HELD: Held[] = [
  USUAL,
  { ...USUAL, place: true },
  { ...USUAL, directions: 'square' },
  { ...USUAL, place: false },
  { radii: true, directions: 'square' },
  { directions: true },
  {},
];

const FIRM = HELD.filter(({ radii }) => radii).map((held): Held => ({ ...held, radii: 'firm' }));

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
