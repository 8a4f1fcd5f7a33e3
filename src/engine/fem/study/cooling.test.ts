import { expect, test } from 'vitest';
import { boxBody } from '../samples.test-kit';
import { type CooledBody, type CoolingInput, solveCoolingStudy } from './solve-cooling.job';
import { optionsOf, type StudyOptions } from './types';

const part = (power: number, tmax: number | null = null): CooledBody => ({
  name: 'U1',
  material: 'Aluminum',
  k: 167,
  power,
  tmax,
});
const cube = { key: 'a', ...boxBody([100, 100, 100]) };
const solve = (opts: Partial<StudyOptions>, parts = [part(10)], bodies: CoolingInput['bodies'] = [cube]) =>
  solveCoolingStudy({ bodies, parts, meshRes: 'coarse', opts: optionsOf({ opts }) });

// Still air, by hand: the four sides and the top and bottom give off 10 W at a rise of 31.3; with radiation 16.5.
test.each([
  [{ coolMode: 'forced', airSpeed: 2, radiation: false }, 34.6],
  [{ radiation: false }, 56.3],
  [{}, 41.5],
])('a cube that makes 10 W, with %j, comes to %d °C', (opts, hottest) => {
  const { maxT, cooling } = solve(opts);
  expect(Math.abs(maxT! - hottest)).toBeLessThan(0.3);
  expect(cooling!.heatOut).toBeCloseTo(10, 1);
  expect(cooling!.settled).toBe(true);
});

test('a part warms the one that it touches, through a face that the air does not cool', () => {
  const twin = { key: 'b', ...boxBody([100, 100, 100], [100, 0, 0]) };
  const { cooling, message, failed } = solve({}, [part(10, 30), part(0)], [cube, twin]);
  expect(cooling!.area).toBeCloseTo(100_000, 0);
  expect(cooling!.components[0].max - cooling!.components[1].avg).toBeLessThan(1);
  expect([failed, message]).toEqual([true, expect.stringMatching(/TOO HOT: U1 3\d °C \(limit 30\)$/)]);
});

test('a heat source that the mesh has lost is refused, not called cool', () => {
  const chip = { key: 'c', ...boxBody([0.4, 0.4, 0.4], [0.1, 0.1, 100]) };
  expect(() => solve({}, [part(0), part(2)], [cube, chip])).toThrow('has no cell of the mesh');
});
