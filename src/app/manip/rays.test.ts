/*
 * Checks the geometry that turns a pointer ray into a handle's value, with rays whose answers can
 * be worked out by hand.
 */
import { expect, test } from 'vitest';
import type { Vec3 } from '../../base/vec';
import { axisParam, ringAngle, turn } from './rays';

test('the nearest point of an axis to a slanting ray', () => {
  // Aimed at (0, 0, 7), which lies on the axis itself.
  expect(axisParam({ p: [30, -40, 32], d: [-30, 40, -25] }, [0, 0, 2], [0, 0, 1])).toBeCloseTo(5);
  // One unit beside it at its nearest.
  expect(axisParam({ p: [1, -9, 4], d: [0, 1, 0] }, [0, 0, 0], [0, 0, 1])).toBeCloseTo(4);
  // Parallel to the axis, no point is nearest: `area` is 1 · 1 − 1 = 0.
  expect(axisParam({ p: [5, 0, 0], d: [0, 0, -1] }, [0, 0, 0], [0, 0, 1])).toBeNull();
});

test('angles on a ring grow counter-clockwise seen from the tip of its axis', () => {
  const from = (p: Vec3, n: Vec3) => ringAngle({ p, d: [-n[0], -n[1], -n[2]] }, [0, 0, 0], n);
  expect(from([0, 3, 9], [0, 0, 1])).toBeCloseTo(90);
  // An axis along x counts its angles from y, so a hit on z is at 90.
  expect(from([9, 0, 3], [1, 0, 0])).toBeCloseTo(90);
  expect(ringAngle({ p: [0, 0, 5], d: [1, 0, 0] }, [0, 0, 0], [0, 0, 1])).toBeNull();
  expect([270, -270, 190, 10].map(turn)).toEqual([-90, 90, -170, 10]);
});
