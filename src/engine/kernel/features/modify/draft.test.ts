// Volumes are worked out from the sizes.
import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../occt/node';
import { block, built, made, plate } from '../built.test-kit';

// The kernel has to be ready before a test builds a part, so the runner waits here until it has
// loaded.
beforeAll(loadKernel);

const { PI, tan } = Math;
const degrees = PI / 180;

// The side at x = 10 turns about the line where it meets the neutral plane. By default that is z =
// 0, so its top leans in by 10 · tan 5° = 0.87 and a wedge of ½ · 10 · 0.87 · 10 = 43.7 goes.
// About z = 10 the foot moves out instead, which adds as much.
test.each<[string, object, number]>([
  ['narrows away from its plane', {}, -500 * tan(5 * degrees)],
  ['the other way', { flip: true }, 500 * tan(5 * degrees)],
  ['about the top', { plane: { o: [0, 0, 10], n: [0, 0, 1] } }, 500 * tan(5 * degrees)],
])('draft %s', (_, fields, added) => {
  expect(made('draft', { faces: [[10, 5, 5]], angle: 5, ...fields }).volumes[0]).toBeCloseTo(1000 + added, 2);
});

test('a part with a drilled hole can be tilted: its cone ends in a tip', () => {
  const hole = { id: 'h', type: 'hole', points: [[0, 0, 10]], diameter: 6, depth: 3, drillpoint: 'angle' };
  const draft = { id: 'd', type: 'draft', faces: [[20, 5, 5]], angle: 4 };
  const [drilled, tilted] = [built(plate, hole), built(plate, hole, draft)].map(({ volumes }) => volumes[0]);
  expect(drilled - tilted).toBeCloseTo(2000 * tan(4 * degrees), 2);
});

test.each([0, 900])('a side with half a bore in its middle can be tilted, also %d mm from the origin', x => {
  const bore = { id: 'b', type: 'cylinder', op: 'cut', radius: 3, height: 10, at: [x, 10, 0] };
  const draft = { id: 'd', type: 'draft', faces: [[x + 7, 10, 5]], angle: 4 };
  const { volumes } = built(block('p', [x - 10, -10], [x + 10, 10], 10), bore, draft);
  // The bore parts the side, and just the picked piece, 7 wide, is tilted. At a depth d the bore
  // is narrower by about d²/6 on that side. With d = z · t, summed over z from 0 to 10, this gives
  // 350 t and 10⁴ t³/72.
  const t = tan(4 * degrees);
  // Where the bore is narrower, there is more to take away.
  expect(volumes[0]).toBeCloseTo(4000 - 45 * PI - 350 * t - (1e4 * t ** 3) / 72, 2);
});

test('without an angle nothing is tilted', () => {
  expect(() => made('draft', { faces: [[10, 5, 5]], angle: 0 })).toThrow('Angle is zero');
});
