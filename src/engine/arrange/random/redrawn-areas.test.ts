// Rooms of a plate are picked, and the plate is edited as people do. What each room became is known from a mark in it.
import { expect, test } from 'vitest';
import { dice } from '../../../base/dice.test-kit';
import type { ProfilePick } from '../../sketchcore/types';
import { areasUsed, arrange, regionHas } from '..';
import { rebuildsOf, sketchOf, SLIVER } from './random-areas.test-kit';
import { drawn, edit, EDITS, marksOf, plate, type Plate } from './redrawn-areas.test-kit';

/** `SKETCHES=500 npm test -- redrawn-areas` for a longer run, `FROM=500` for others. */
const SKETCHES = Number(process.env.SKETCHES) || 20;
const FROM = Number(process.env.FROM) || 0;

/**
 * In these, neighbours come to share more of their border, or a wall is back between two of them with another hole, or
 * a hole is deleted while the sizes change, or a line runs across what was drawn in the place of one, or a wall goes
 * while a hole is drawn.
 */
const FOUND = [610046, 900294, 900316, 910931, 912021, 970786];

/** The area of each mark, and which areas lie in it. Lines across do not count. */
function truthOf(now: Plate) {
  const { regions } = arrange(drawn(now));
  const whole = arrange(drawn({ ...now, more: [] })).regions;
  const at: Record<string, number> = {};
  for (const [key, p] of Object.entries(marksOf(now)))
    at[key] = whole.findIndex(region => regionHas(region, p));
  const owners = regions.map(({ pt }) => whole.findIndex(region => regionHas(region, pt!)));
  return { regions, at, owners };
}

/** A hole that is gone belongs to its room. */
const isGone = ({ parts }: Plate, key: string): boolean => !!parts[key] && parts[key].there !== 'yes';

test('a room of a plate stays picked however the plate is edited, or is said to be lost', () => {
  const tally = { right: 0, merged: 0, said: 0, needless: 0 };
  const wrong: string[] = [];
  for (const seed of [...Array.from({ length: SKETCHES }, (_, i) => FROM + 1 + i), ...FOUND]) {
    const d = dice(seed + 7000);
    const now = plate(d);
    const first = truthOf(now);
    const keys = Object.keys(first.at).filter(key => first.at[key] >= 0);
    let chosen = [...new Set([d.pick(keys), ...(d.next() < 0.3 ? [d.pick(keys)] : [])])];
    const places = chosen.map(key => first.at[key]);
    const profilePts = places.map(i => first.regions[i].pt);
    const pick: ProfilePick = { profiles: places, profilePts, profileV: 2 };
    pick.areas = [areasUsed(sketchOf(drawn(now)), pick)];
    const done: string[] = [];
    let joined = chosen.length;
    const build = rebuildsOf(pick);
    let wasLost = false;
    let wasUnclear = false;
    for (let step = 0; step < 10; step++) {
      const isOne = d.next() < 0.75;
      const kinds = Object.keys(EDITS).filter(name => isOne || name !== 'line across');
      const edits = Array.from({ length: isOne ? 1 : d.whole(2, 3) }, () => d.pick(kinds));
      for (const name of edits) edit(now, name, d);
      done.push(edits.join('+'));

      const { isLost, change, indices: found, isSteady } = build(drawn(now));
      if (!isSteady) wrong.push(`sketch ${seed}, change ${step}: others when it is built again`);

      const { regions, at, owners } = truthOf(now);
      const own = chosen.map(key => at[key]);
      const isOpen = chosen.some(
        (key, i) => own[i] < 0 || (isGone(now, key) && own.filter(one => one === own[i]).length === 1),
      );
      const rooms = Object.keys(at).filter(
        key => at[key] >= 0 && own.includes(at[key]) && (chosen.includes(key) || !isGone(now, key)),
      ).length;
      const isMerged = rooms > chosen.length;
      // From here on it would be a matter of taste: a line across may lie where a wall was.
      if (now.more.length && (isMerged || isOpen || wasUnclear)) break;
      const isAsWanted = regions.every(
        ({ area }, i) => area < SLIVER || found.includes(i) === (owners[i] >= 0 && own.includes(owners[i])),
      );
      if (isLost || change === 'unclear') tally[isOpen || isMerged || wasLost ? 'said' : 'needless']++;
      else if (isOpen || !isAsWanted || (rooms > joined && change !== 'merged'))
        wrong.push(`sketch ${seed}, change ${step}, ${done.slice(-4).join(' > ')}: ${found} for ${chosen}`);
      else tally[isMerged ? 'merged' : 'right']++;
      if (change === 'merged' || (!isLost && change !== 'unclear')) joined = Math.max(chosen.length, rooms);
      if (!isLost) chosen = chosen.filter(key => !isGone(now, key));
      wasLost = isLost;
      wasUnclear = change === 'unclear';
    }
  }
  console.info(tally, wrong);
  expect(wrong).toEqual([]);
  expect(tally.needless).toBeLessThan(0.04 * SKETCHES * 10 + 2);
});
