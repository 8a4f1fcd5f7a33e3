// Plates that lines cut into pieces, all of them picked, with holes between them that are not. However lines and holes
// move, the plate stays whole but for its holes, or it is said that an area is gone.
import { expect, test } from 'vitest';
import { type Dice, dice } from '../../../base/dice.test-kit';
import { boxesMeet } from '../../../base/box2';
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import type { ProfilePick, SketchEntity } from '../../sketchcore/types';
import { areasUsed, arrange, profileRegions } from '..';
import { rebuildsOf, sketchOf } from './random-areas.test-kit';

/** `SKETCHES=500 npm test -- joint-areas` for a longer run, `FROM=500` for others. */
const SKETCHES = Number(process.env.SKETCHES) || 15;
const FROM = Number(process.env.FROM) || 0;

/** In these, a hole and two lines come to cut a small corner off, or a line touches a hole. */
const CORNERS = [80125, 200017, 3000805];

interface Plate {
  w: number;
  h: number;
  holes: { c: Vec2; r: number }[];
  cuts: [Vec2, Vec2][];
}

function sized(d: Dice, { holes, cuts }: { holes: number; cuts: number }): Plate {
  const [w, h] = [d.between(50, 90), d.between(30, 60)];
  const made: Plate['holes'] = [];
  while (made.length < holes) {
    const r = d.between(2, 7);
    const c: Vec2 = [d.between(r + 1, w - r - 1), d.between(r + 1, h - r - 1)];
    if (made.every(other => dist(other.c, c) > other.r + r + 1)) made.push({ c, r });
  }
  const cut = (_: unknown, i: number): [Vec2, Vec2] =>
    i % 2 ? [[-5, d.between(3, h - 3)], [w + 5, d.between(3, h - 3)]] : [[d.between(3, w - 3), -5], [d.between(3, w - 3), h + 5]]; // biome-ignore format: two lines
  return { w, h, holes: made, cuts: Array.from({ length: cuts }, cut) };
}

const drawn = ({ w, h, holes, cuts }: Plate): SketchEntity[] => [
  { id: 'r', t: 'rect', a: [0, 0], b: [w, h] },
  ...holes.map(({ c, r }, i): SketchEntity => ({ id: `h${i}`, t: 'circle', c, r })),
  ...cuts.map(([a, b], i): SketchEntity => ({ id: `l${i}`, t: 'line', a, b })),
];

/** All areas of a plate but its holes. */
function pickedWhole(plate: Plate): ProfilePick {
  // Lines may also meet beside the plate.
  const isSolid = (p: Vec2) =>
    boxesMeet([...p, ...p], [0, 0, plate.w, plate.h]) && plate.holes.every(({ c, r }) => dist(p, c) > r);
  const { regions } = arrange(drawn(plate));
  const own = regions.flatMap(({ pt }, i) => (isSolid(pt!) ? [i] : []));
  const pick: ProfilePick = { profiles: own, profilePts: own.map(i => regions[i].pt), profileV: 2 };
  return { ...pick, areas: [areasUsed(sketchOf(drawn(plate)), pick)] };
}

/** What is found of a plate, and how large it is without its holes. */
function sizesOf(plate: Plate, pick: ProfilePick): { area: number; wanted: number } {
  const area = profileRegions(sketchOf(drawn(plate)), pick).reduce((sum, one) => sum + one.area!, 0);
  return { area, wanted: plate.w * plate.h - plate.holes.reduce((sum, { r }) => sum + Math.PI * r * r, 0) };
}

test('a triangle between three lines is no part of the plate where a hole moves over it', () => {
  const cuts: Plate['cuts'] = [[[20, -5], [20, 45]], [[-5, 20], [65, 20]], [[-5, 49], [49, -5]]]; // biome-ignore format: three lines
  const plate = (c: Vec2): Plate => ({ w: 60, h: 40, holes: [{ c, r: 6 }], cuts });
  const { area, wanted } = sizesOf(plate([21.5, 21.5]), pickedWhole(plate([50, 30])));
  expect(area).toBeCloseTo(wanted, 3);
});

test('a plate that was picked piece by piece is whole but for its holes, whatever moves', () => {
  const tally = { right: 0, said: 0, saidAndRight: 0 };
  const wrong: string[] = [];
  for (const seed of [...Array.from({ length: SKETCHES }, (_, i) => FROM + 1 + i), ...CORNERS]) {
    const d = dice(seed);
    const count = { holes: d.whole(1, 3), cuts: d.whole(1, 3) };
    const first = sized(d, count);
    const pick = pickedWhole(first);
    const build = rebuildsOf(pick);
    build(drawn(first));
    for (let step = 0; step < 6; step++) {
      const plate = step === 5 ? first : sized(d, count);
      const { area, wanted } = sizesOf(plate, pick);
      const { isLost, isSteady } = build(drawn(plate));
      if (!isSteady) wrong.push(`sketch ${seed}, change ${step}: others when it is built again`);
      const isRight = Math.abs(area - wanted) < 0.01;
      if (!isRight && (!isLost || step === 5))
        wrong.push(`sketch ${seed}, change ${step}: ${area.toFixed(2)} for ${wanted.toFixed(2)}`);
      else tally[isLost ? (isRight ? 'saidAndRight' : 'said') : 'right']++;
    }
  }
  console.info(tally, wrong);
  expect(wrong).toEqual([]);
  expect(tally.saidAndRight).toBeLessThan(0.01 * SKETCHES * 6 + 2);
});
