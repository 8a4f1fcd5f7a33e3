// Random sketches whose curves cross, with areas picked in them. Sizes change and come back: a pick stays on its
// area, or is said to be lost.
import { expect, test } from 'vitest';
import { dice } from '../../../base/dice.test-kit';
import type { ProfilePick } from '../../sketchcore/types';
import { areasUsed, arrange, hasLost, profileIndices, regionHas } from '..';
import {
  became,
  drawn,
  resized,
  type Shape,
  SLIVER,
  shapes,
  sketchOf,
  withBlockLetters,
} from './random-areas.test-kit';

/** `SKETCHES=500 npm test -- random-areas` for a longer run, `FROM=500` for others. */
const SKETCHES = Number(process.env.SKETCHES) || 8;
const FROM = Number(process.env.FROM) || 0;

/** Here two areas were picked whose neighbour is gone at some sizes, and comes back. */
const NEIGHBOUR = 400003;

const isThere = ({ middle, others }: ReturnType<typeof became>, found: number[]) =>
  middle.some(i => found.includes(i)) || others().some(i => found.includes(i));

test('a piece of a frame is lost when a shape that ended it has left the frame to the rest of it', () => {
  const sized = (x: number, y: number, r: number): Shape[] => [
    { kind: 'frame', id: 'frame', sizes: [6.92, -30.34, 36.32, 21.14, 2.88] },
    { kind: 'slot', id: 'slot', sizes: [-7.03, -14.92, 1.32, 4.66, 14.52] },
    { kind: 'polygon', id: 'polygon', sizes: [x, y, r, 0.42] },
  ];
  const first = drawn(sized(17.76, -21.26, 8.58));
  const { regions } = arrange(first);
  const piece = regions.findIndex(region => regionHas(region, [8.13, -22.29]));
  const pick: ProfilePick = { profiles: [piece], profilePts: [regions[piece].pt], profileV: 2 };
  pick.areas = [areasUsed(sketchOf(first), pick)];
  expect(hasLost(pick.areas[0], sketchOf(drawn(sized(-10.85, 7.56, 22.66))), pick)).toBe(true);
});

test('a picked area stays that area whatever its sketch is sized, or is said to be lost', () => {
  withBlockLetters();
  const tally = { right: 0, pieces: 0, lost: 0 };
  const wrong: string[] = [];
  const needless: string[] = [];
  for (const seed of [...Array.from({ length: SKETCHES }, (_, i) => FROM + 1 + i), NEIGHBOUR]) {
    const d = dice(seed);
    const first = shapes(d);
    const { regions } = arrange(drawn(first));
    const large = regions.flatMap(({ area }, i) => (area > SLIVER ? [i] : []));
    if (!large.length) continue;
    const chosen = [...new Set(Array.from({ length: d.whole(1, 3) }, () => d.pick(large)))];
    const pick: ProfilePick = { profiles: chosen, profilePts: chosen.map(i => regions[i].pt), profileV: 2 };
    const build = (shapes: Shape[]) => {
      const sketch = sketchOf(drawn(shapes));
      const isLost = !!pick.areas && hasLost(pick.areas[0], sketch, pick);
      const found = profileIndices(sketch, pick);
      if (!isLost) pick.areas = [areasUsed(sketch, pick)];
      return { isLost, found };
    };
    build(first);
    let now = first;
    for (let step = 0; step < 4; step++) {
      now = resized(step % 2 ? now : first, d);
      const { isLost, found } = build(now);
      const where = `sketch ${seed}, change ${step}`;
      const truth = chosen.map(i => became(first, now, i));
      const areas = arrange(drawn(now)).regions;
      const middles = truth.flatMap(({ middle }) => middle);
      const strange = found.filter(i => !middles.includes(i) && areas[i].area > SLIVER);
      const allowed = strange.length ? truth.flatMap(({ others }) => others()) : [];
      const isWrong = strange.some(i => !allowed.includes(i));
      if (isWrong) wrong.push(`${where}: ${found} for ${middles}`);
      else if (!isLost && truth.some(one => one.middle.length && !isThere(one, found)))
        wrong.push(`${where}: only ${found} of ${middles}`);
      else if (isLost && truth.every(({ middle }) => middle.length)) needless.push(where);
      else tally[isLost ? 'lost' : strange.length ? 'pieces' : 'right']++;
    }
    const back = build(first);
    if (back.isLost || back.found.toSorted().join() !== chosen.toSorted().join())
      wrong.push(`sketch ${seed}, back`);
  }
  console.info({ ...tally, needless: needless.length, wrong: wrong.length }, needless.join(' · '), wrong);
  expect(wrong).toEqual([]);
  expect(needless.length).toBeLessThan(0.07 * SKETCHES * 4 + 1);
});
