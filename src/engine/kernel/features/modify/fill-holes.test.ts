/*
 * Checks that filling or removing a hole that breaks out through a side of its body ends in an
 * error that says why, instead of adding material beyond that side.
 */
import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../occt/node';
import { built, cube } from '../built.test-kit';
import { rod } from './curved.test-kit';

beforeAll(loadKernel);

test.each([
  [{ type: 'fillhole', faces: [{ o: [4, 5, 9] }] }, 'open at its side'],
  [{ type: 'removefaces', faces: [{ p: [4, 5, 9] }] }, 'not a fillet or chamfer'],
])('a hole that runs into a side of its body is not filled beyond it: %j', (record, message) => {
  // With its axis at x 1 and a radius of 3, the wall passes through x 4, where both picks lie.
  const hole = rod('h', 3, 10, { at: [1, 5, 4], op: 'cut' });
  expect(() => built(cube, hole, { id: 'x', ...record })).toThrow(message);
});

test('a hole whose wall came in two pieces beside a step is filled whole or not at all', () => {
  const step = { id: 's', type: 'box', op: 'cut', w: 10, d: 20, h: 10, at: [13, 5, 6] };
  const hole = rod('h', 3, 12, { at: [6, 5, -1], op: 'cut' });
  const fill = { id: 'x', type: 'fillhole', faces: [{ o: [6, 8, 3] }] };
  expect(() => built(cube, step, hole, fill)).toThrow('open at its side');
});
