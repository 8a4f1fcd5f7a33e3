import { expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import { boxBody, turned } from '../samples.test-kit';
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
  expect(cooling!.components[0].max! - cooling!.components[1].avg).toBeLessThan(1);
  expect([failed, message]).toEqual([true, expect.stringMatching(/TOO HOT: U1 3\d °C \(limit 30\)$/)]);
});

const ASKEW: Vec3[] = [[1, 0, 0], [0, 0.8, -0.6], [0, 0.6, 0.8]]; // biome-ignore format: a table
const GALE = { coolMode: 'forced', airSpeed: 5, radiation: false } as const;
/** A chip under a plate of aluminium with a post, half a millimetre apart: a fifth of the usual cell. */
const stack = [
  { key: 'chip', ...boxBody([14, 14, 1.4], [13, 13, 0]) },
  { key: 'sink', ...boxBody([40, 40, 3], [0, 0, 1.9]) },
  { key: 'post', ...boxBody([8, 8, 57], [0, 0, 4.9]) },
];

test('a pad much thinner than the usual cell holds back the heat as its thickness says', () => {
  const pad = { key: 'pad', ...boxBody([14, 14, 0.5], [13, 13, 1.4]) };
  const parts = [part(8), part(0), part(0), { ...part(0), k: 3 }];
  const { cooling, warnings } = solve(GALE, parts, [...stack, pad]);
  const [chip, sink] = cooling!.components;
  // The air takes 0.6 W from the chip; the rest needs 6.3 °C to cross 0.5 mm of 196 mm² at 3 W/(m·°C).
  expect(Math.abs(chip.max! - sink.max! - 6.3)).toBeLessThan(0.8);
  expect(warnings).toEqual([]);
});

test('a heat sink that does not touch stays cold, or the closed gap is told', () => {
  expect(solve(GALE, [part(1), part(0), part(0)], stack).cooling!.components[1].max).toBeCloseTo(25, 1);
  const row = [0, 100.2, 241.6, 414.8].map((x, i, all) => ({
    key: `${i}`,
    ...boxBody([(all[i + 1] ?? 500) - x - 0.2, 100, 100], [x, 0, 0]),
  }));
  expect(
    solve(
      GALE,
      [1, 0, 0, 0].map(watts => part(watts)),
      row,
    ).warnings,
  ).toEqual([expect.stringContaining('The mesh closes a gap')]);
});

test.each([
  ['on its legs', 2.1, true],
  ['on legs below the board', -3.8, true],
  ['taken off the board', 11.6, false],
])('a chip %s warms the board: %j', (_, z, warms) => {
  const bodies = [
    { key: 'pcb:board', ...boxBody([50, 35, 1.6]) },
    { key: 'pcb:U1', ...boxBody([6.6, 10.2, 3.3], [21.7, 12.9, z]) },
  ];
  const parts = [{ ...part(0), k: 0.3 }, { ...part(0.7), k: 0.9 }]; // biome-ignore format: short
  const askew = bodies.map(body => ({ ...body, pos: turned(body.pos, ASKEW) }));
  for (const laid of [bodies, askew]) {
    const [board, chip] = solve({}, parts, laid).cooling!.components;
    expect(chip.max! - board.max! < 10).toBe(warms);
  }
});

test('a heat source that the mesh has lost is refused, not called cool', () => {
  const chip = { key: 'c', ...boxBody([0.04, 0.04, 0.04], [0.01, 0.01, 100]) };
  expect(() => solve({}, [part(0), part(2)], [cube, chip])).toThrow('has no cell of the mesh');
});

test('copper on a board carries heat by its own thickness, whatever the cells have', () => {
  /** A chip at one end of a strip along the board. */
  const hottest = (thick: number, k: number) => {
    const bodies = [
      boxBody([60, 40, 1.6]),
      boxBody([56, 4, thick], [4, 18, 1.6]),
      boxBody([6, 6, 2], [4, 17, 1.6 + thick]),
    ].map((body, i) => ({ key: `${i}`, ...body }));
    const { maxT, warnings } = solve({}, [{ ...part(0), k: 0.3 }, { ...part(0), k }, part(1)], bodies);
    expect(warnings).toEqual([]);
    return maxT!;
  };
  // What carries as much, thick enough for cells of its own.
  const [foil, bar, solid] = [hottest(0.035, 390), hottest(0.4, (390 * 0.035) / 0.4), hottest(0.4, 390)];
  expect(Math.abs(foil - bar)).toBeLessThan(0.2 * (bar - solid));
});

test('where steel stands in for an unknown material, nothing is within its limit', () => {
  const { message, failed } = solve({}, [{ ...part(10, 90), guessed: true }]);
  expect([failed, message]).toEqual([false, expect.not.stringContaining('within its limit')]);
});
