import { beforeAll, expect, test } from 'vitest';
import { boxBetween, cut, cylinder, facesOf, rotated } from '..';
import { loadKernel } from '../node';

beforeAll(loadKernel);

test('many grooves that all cross in the middle do not crash the kernel', () => {
  const disc = cylinder(50, 10, [0, 0, 0], [0, 0, 1]);
  const groove = boxBetween([-60, -0.4, 8], [60, 0.4, 12]);
  const grooves = Array.from({ length: 48 }, (_, i) => rotated(groove, (180 * i) / 48, [0, 0, 0], [0, 0, 1]));
  // Between two grooves stands a wedge with a top and two sides, at each end.
  expect(facesOf(cut(disc, grooves)).length).toBe(3 + 2 * 48 * 3);
});
