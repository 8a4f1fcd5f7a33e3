// Chooses what stays while a size changes, so that the sketch has no choice left.
import type { SketchConstraint, SketchEntity } from '../types';
import { independent } from './freedom';
import { leastChange, type Missed } from './least-change';
import { type Change, type Wish, wishesFor } from './wishes';

/** Shares of the change that are no more than what the search leaves behind. */
const NOTHING = 0.02;
const ALIKE = 0.005;

type Tried = Wish & Missed;

/** Null where `firm` is asked for, and a radius would have to change with what is no radius. */
export function whatStays(
  ents: SketchEntity[],
  ties: SketchConstraint[],
  changes: Change[],
  firm: boolean,
): SketchConstraint[] | null {
  const wishes = wishesFor(ents, ties, changes);
  const missed = leastChange(ents, ties, changes, wishes);
  if (!missed) return [];
  const tried = wishes.map((wish, i): Tried => ({ ...wish, ...missed[i] }));
  const isRadius = changes.some(({ dim: { t } }) => t === 'rad' || t === 'diam');
  if (firm && !isRadius && tried.some(({ con, share }) => con.t === 'keepr' && share > NOTHING)) return null;

  const whole = tried.filter(({ share }) => share < NOTHING).sort((p, q) => q.cost - p.cost);
  const kept = independent(ents, ties, whole.map(({ con }) => con)); // biome-ignore format: a call
  const others = ties.filter(c => changes.every(({ dim }) => dim !== c));
  for (const batch of alike(tried.filter(one => one.share >= NOTHING && !isHalfway(one)))) {
    const left = independent(ents, [...ties, ...kept], batch);
    // Of some that are alike, none is kept alone.
    const isTorn = batch.length > 1 && independent(ents, [...others, ...kept], batch).length > left.length;
    if (!isTorn) kept.push(...left);
  }
  return [...kept, ...independent(ents, [...ties, ...kept], tried.filter(isHalfway).map(goesHalf))]; // biome-ignore format: a call
}

/** What lies evenly about the origin grows to both sides. */
const isHalfway = ({ con, share }: Tried) => con.t === 'fix' && Math.abs(share - 0.5) < 0.03;
const goesHalf = ({ con, share, by }: Tried): SketchConstraint => ({
  ...con,
  at: con.at!.map(v => v + (by * 0.5) / share) as [number, number],
});

/** Those that are missed least first, and together those that are missed alike and cost the same. */
function alike(tried: Tried[]): SketchConstraint[][] {
  const rounded = tried.map(one => ({ ...one, share: Math.round(one.share * 100) / 100 }));
  const batches: SketchConstraint[][] = [];
  let first: Tried | undefined;
  for (const one of rounded.sort((p, q) => p.share - q.share || q.cost - p.cost)) {
    const isSame =
      first && one.share - first.share < ALIKE && Math.abs(one.cost - first.cost) < 1e-6 * one.cost;
    if (isSame) batches[batches.length - 1].push(one.con);
    else {
      first = one;
      batches.push([one.con]);
    }
  }
  return batches;
}
