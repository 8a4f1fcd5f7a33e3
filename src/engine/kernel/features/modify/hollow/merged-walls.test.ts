// Holes that lie nearer together than both their walls are thick: the walls are one there, and weigh once.
import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../../occt/node';
import { built } from '../../built.test-kit';

beforeAll(loadKernel);

const bore = (radius: number, low: number, high: number, y = 0) => ({
  type: 'cylinder',
  op: 'cut',
  radius,
  height: high - low,
  at: [0, y, low],
});
const spacer = { type: 'cylinder', radius: 20, height: 40 };
const block = { type: 'box', w: 45, d: 34, h: 34 };

test.each([
  [
    'from both ends',
    [spacer, bore(8, -1, 14), bore(8, 17, 41)],
    { thickness: 2, faces: [] },
    Math.PI * (20 ** 2 * 40 - 8 ** 2 * (14 + 23) - (18 ** 2 - 10 ** 2) * 36),
  ],
  // The walls around them, of radius 8.4 and 6.4, share a lens of 18.13 mm² over a height of 7.8.
  [
    'side by side',
    [block, bore(6, 15, 35, -7), bore(4, -1, 18, 6.4)],
    { thickness: 2.4, faces: [[18, -17, 3]] },
    18355.29,
  ],
])('walls around holes %s run into each other', (_, part, how, left) => {
  const { volumes } = built(...part, { type: 'shell', ...how });
  expect(volumes).toEqual([expect.closeTo(left, 1)]);
});
