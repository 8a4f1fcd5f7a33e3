// Gives dimensions new values. Only what hangs on them moves, and what cannot be is refused.
import { type TiedPart, tiedTo } from '../tied';
import type { SketchConstraint, SketchEntity, SketchPointRef, SolveResult } from '../types';
import { adapt } from './adapt';
import { type DrawnTies, staysAsDrawn } from './as-drawn';
import { whatStays } from './keep';
import { centres, meetings } from './meetings';
import { stretch } from './stretch';
import { tangled } from './tangled';
import { upright } from './upright';
import type { Change } from './wishes';

/** A larger change goes in several steps: far from its solution a sketch finds others, inside out. */
const STEP = 1.4;

/** Where the values do not fit together, everything stays as it was. `drawn`: the same before other sizes changed. */
export function resize(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  sizes: Map<SketchConstraint, number>,
  drawn?: { entities: SketchEntity[]; constraints: SketchConstraint[] },
): SolveResult {
  const before = drawn && {
    ents: drawn.entities,
    cons: new Map(cons.map((c, i) => [c, drawn.constraints[i]])),
  };
  const changes = [...sizes].map(([dim, to]): Change => ({ dim, from: dim.v || to, to }));
  const refs = changes.flatMap(({ dim }) => dim.refs);
  const ties = [...cons, ...meetings(ents, cons)];
  const tiedBy = (all: SketchConstraint[]) => tiedTo(refs.map(ref => ref.e), ents, all); // biome-ignore format: a call
  // Who gives a hole its place from the origin, or from the edge of its round corner, means the hole alone.
  const middles = refs.some(ref => ref.e === 'O') ? [] : centres(ents, cons);
  // Another radius takes the hole in a corner along, and not the corner inside.
  const isHole = ({ e: id }: SketchPointRef) => ents.some(e => e.id === id && e.t === 'circle');
  const isRadius = changes.every(({ dim: { t } }) => t === 'rad' || t === 'diam');
  const along = isRadius ? middles.filter(c => c.refs.some(isHole)) : middles;
  const whole = tiedBy([...ties, ...along]);
  if (whole.cons.some(c => along.includes(c))) {
    const result = applyUpright(whole, changes, true, before);
    if (result.ok) return result;
  }
  return applyUpright(tiedBy(ties), changes, false, before);
}

function applyUpright(
  { ents, anchors, cons }: TiedPart,
  changes: Change[],
  firm: boolean,
  drawn: DrawnTies | undefined,
): SolveResult {
  return upright([...ents, ...anchors], cons, all =>
    applyTo({ ents: all.slice(0, ents.length), anchors: all.slice(ents.length), cons }, changes, firm, drawn),
  );
}

/** `firm`: no radius may change with what is no radius. */
function applyTo(
  tied: TiedPart,
  changes: Change[],
  firm: boolean,
  drawn: DrawnTies | undefined,
): SolveResult {
  const part = [...tied.ents, ...tied.anchors];
  const before = structuredClone(part);
  const were = changes.map(({ dim }) => dim.v);
  const restore = () => {
    for (const [n, e] of part.entries()) Object.assign(e, structuredClone(before[n]));
    for (const [n, { dim }] of changes.entries()) dim.v = were[n];
  };
  let err = 0;
  const keeping = (stay: SketchConstraint[]) => {
    for (const way of [alone, together]) {
      const result = way(part, [...tied.cons, ...stay], changes, restore);
      if (result.ok && !tangled(before, part)) return result;
      err ||= result.err;
      restore();
    }
    return null;
  };
  const asDrawn = drawn && staysAsDrawn(drawn, before, tied.cons, changes, firm);
  const made = asDrawn && keeping(asDrawn);
  if (made) return made;
  const stay = whatStays(before, tied.cons, changes, firm);
  for (const isKept of firm ? FEWER.slice(0, 2) : FEWER) {
    const kept = stay && keeping(stay.filter(isKept));
    if (kept) return kept;
  }
  return { ok: false, err };
}

/** What stays is found at the first millimetre. Where it cannot stay all the way, less of it does. */
const FEWER: ((c: SketchConstraint) => boolean)[] = [
  () => true,
  ({ t }) => t === 'keepr' || t === 'horizontal' || t === 'vertical',
  ({ t, refs }) => refs.length < 2 && (t === 'horizontal' || t === 'vertical'),
  () => false,
];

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
