import { beforeAll, expect, test } from 'vitest';
import { isValid, volume } from '../../kernel/occt';
import { loadKernel } from '../../kernel/occt/node';
import { regenerate } from '../../kernel/regenerate';
import type { FeatureRecord, RegenResult } from '../../kernel/types';
import { flange, flat, hole, plate, sheet, sketch } from '../sheets.test-kit';
import { isBesideSheets } from './steps';
import { randomTray } from '../random/trays.test-kit';

beforeAll(loadKernel);

function built(records: object[], folded?: RegenResult) {
  const result = regenerate(records as FeatureRecord[], records.length, folded && { flat: 'all', folded });
  const [{ shape }] = result.bodies;
  expect(isValid(shape)).toBe(true);
  return { result, volume: volume(shape), word: result.errors.c ?? result.warnings.c };
}

// SEEDS=500-900 tries others.
const [first, last] = (process.env.SEEDS ?? '1-8').split('-').map(Number);
const seeds = Array.from({ length: last - first + 1 }, (_, i) => first + i);

test.each(seeds)(
  'tray %d has the blank of the bend formula, and loses as much flat as folded, or says so',
  seed => {
    const { records, cut, blank, stretch } = randomTray(seed);
    const [whole, drilled] = [records, [...records, ...cut]].map(list => {
      const folded = built(list);
      return { folded, flat: built(list, folded.result) };
    });
    expect(whole.flat.volume / blank).toBeCloseTo(1, 5);
    const [loss, flatLoss] = [
      whole.folded.volume - drilled.folded.volume,
      whole.flat.volume - drilled.flat.volume,
    ];
    const agrees = flatLoss > 0.97 * loss * stretch[0] - 1e-3 && flatLoss < 1.03 * loss * stretch[1] + 1e-3;
    expect(agrees || drilled.flat.word, `${loss} folded, ${flatLoss} flat`).toBeTruthy();
  },
);

test('a screw in a flange is no part of the sheet; its hole is', () => {
  const records = [
    ...plate(),
    flange('wall', [[100, 50, 2.5]], { height: 30, position: 'inside' }),
    { ...hole('drill', [100, 50, 20], 5.5), n: [1, 0, 0] },
    { id: 'screw', type: 'fastener', ftype: 'shcs', size: 'M5', length: 12, edge: [100, 50, 22.75] },
  ];
  const { result } = built(records);
  expect(result.errors).toEqual({});
  expect(built(records, result).result.errors).toHaveProperty('screw');
  expect(records.map(({ id }) => isBesideSheets(result.steps?.[id]))).toEqual([
    false,
    false,
    false,
    false,
    true,
  ]);
});

test('a hole that a bend swallows when the tray is made smaller goes from the flat pattern, too', () => {
  const tray = (depth: number) => {
    const y = depth / 2;
    const mids = [[0, -y, 1], [0, y, 1], [-42, 0, 1], [42, 0, 1]] as const; // biome-ignore format: a table
    return [
      sketch('s', 'XY', { t: 'rect', a: [-42, -y], b: [42, y] }),
      { id: 'base', type: 'flange', sketch: 's', thickness: 1 },
      ...mids.map((mid, i) => flange(`f${i}`, [[...mid]], { height: 18, radius: 1, position: 'inside' })),
    ];
  };
  const drill = { ...hole('c', [20, 20, 1], 5), n: [0, 0, 1] };
  const { refs } = sheet([...tray(60), drill], { noCache: true });
  const drilled = (depth: number) => [...tray(depth), { ...drill, refs: refs.c }];
  expect(flat(tray(60)).volume - flat(drilled(60)).volume).toBeCloseTo(6.25 * Math.PI, 3);
  for (const [depth, word] of [
    [42, 'not the same'],
    [37, 'cannot be made'],
    [35.5, 'did not remove anything'],
  ] as const) {
    const folded = built(drilled(depth));
    const developed = built(drilled(depth), folded.result);
    expect(developed.word ?? folded.word).toContain(word);
    if (depth < 40) expect(developed.volume).toBeCloseTo(flat(tray(depth)).volume, 3);
  }
});
