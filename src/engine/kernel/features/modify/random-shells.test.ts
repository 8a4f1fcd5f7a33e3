// Random turned parts with flats, keyways, slots and holes, hollowed out: the wall is where it has to be, or the
// shell says that there is no room.
import { beforeAll, expect, test } from 'vitest';
import { dice } from '../../../../base/dice.test-kit';
import { regenerate } from '../..';
import { solidsOf } from '../../occt';
import { loadKernel } from '../../occt/node';
import { pointsWithin } from '../../occt/offsets/within';
import type { FeatureRecord } from '../../types';
import '../index';
import { judged, randomPart, randomWall } from './random-shells.test-kit';

/** `PARTS=500 npm test -- random-shells` for a longer run, from the part `FIRST` on. */
const PARTS = Number(process.env.PARTS) || 10;
const FIRST = Number(process.env.FIRST) || 1;
/**
 * Notches whose floor or side is open: two under a wall that grows outwards, one that is cut up wrongly at first. Then a
 * sliver between two walls, a hollow whose faces the kernel joins wrongly, and a notch that stayed closed when opened.
 * The last one found no end.
 */
const HARD = process.env.PARTS ? [] : [23, 97, 66, 85, 131, 5006, 90072];

beforeAll(loadKernel);

test('walls of cut rounds are whole, and no thicker than they should be', () => {
  const wrong: string[] = [];
  const tally = { made: 0, refused: 0 };
  for (const seed of [...Array.from({ length: PARTS }, (_, i) => FIRST + i), ...HARD]) {
    const d = dice(seed);
    const part = randomPart(d);
    const { bodies } = regenerate(part.records as FeatureRecord[]);
    if (bodies.length !== 1 || solidsOf(bodies[0].shape).length !== 1) continue;
    const [{ key, shape }] = bodies;
    const wall = randomWall(d, part, shape);
    const { thickness, direction, open } = wall;
    const shell = { id: 's', type: 'shell', body: key, thickness, direction, faces: open.map(face => pointsWithin(face)[0]) }; // biome-ignore format: a record
    const { bodies: after, errors } = regenerate([...part.records, shell] as FeatureRecord[]);
    const { missing, surplus, room } = judged(
      d,
      part,
      shape,
      wall,
      errors.s ? undefined : after[0].shape,
      100,
    );
    errors.s ? tally.refused++ : tally.made++;
    if (missing || surplus || (errors.s && room && direction === 'inside'))
      wrong.push(`${seed} ${part.name}, ${direction} ${thickness}: ${errors.s ?? `${missing}, ${surplus}`}`);
  }
  console.info(tally, wrong);
  expect(wrong).toEqual([]);
  expect(tally.made).toBeGreaterThan(PARTS / 2);
});
