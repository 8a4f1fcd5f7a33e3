import { beforeAll, expect, test } from 'vitest';
import { dist } from '../../base/vec';
import { loadKernel } from '../kernel/occt/node';
import { flange, flat, lines, plate, sketch } from '../sheetmetal/sheets.test-kit';
import { DrawingEngine } from './engine';
import { flatPatternOf } from './flat';
import { newDrawing } from './record';
import { Sheet } from './sheet';
import { bendRows } from './tables';
import { baseView } from './views';

beforeAll(loadKernel);

test('bends go up or down as the flat pattern is seen, and one along a line is as long as the sheet', () => {
  const { bends } = flatPatternOf(
    flat([
      ...plate(100, 60),
      flange('f', [[0, 30, 2.5]], { radius: 1.5 }),
      sketch('l', { o: [0, 0, 2.5], x: [1, 0, 0], n: [0, 0, 1] }, ...lines([70, 20], [70, 30])),
      {
        id: 'b',
        type: 'bend',
        curve: { sketch: 'l' },
        stationary: { p: [10, 10, 2.5] },
        flip: true,
        radius: 1.5,
      },
    ]),
  )!;
  expect(bendRows(bends, 'in').map(row => row.slice(1, 4))).toEqual([
    ['Direction', 'Angle', 'Inner radius (in)'],
    ['UP', '90.0°', '0.059'],
    ['DOWN', '90.0°', '0.059'],
  ]);
  expect(bends.map(({ a, b }) => Math.round(dist(a, b)))).toEqual([60, 60]);
});

test('an upright sheet is seen flat on; without sheet metal the view says so', () => {
  const upright = [
    sketch('s', 'XZ', { t: 'rect', a: [0, 0], b: [80, 30] }),
    { id: 'f', type: 'flange', sketch: 's' },
  ];
  const [seen, missing] = [flatPatternOf(flat(upright)), null].map(pattern => {
    const sheet = new Sheet(newDrawing(), new DrawingEngine(() => pattern));
    return sheet.geom(baseView(sheet, { dir: 'flat' }));
  });
  expect(seen.bbox.map(Math.round)).toEqual([-40, -15, 40, 15]);
  expect(missing.trouble).toBe('No sheet metal body to flatten');
});
