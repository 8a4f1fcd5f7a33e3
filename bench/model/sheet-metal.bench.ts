import { test } from 'vitest';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import { flange, hole, plate, sheet } from '../../src/engine/sheetmetal/sheets.test-kit';
import { ms, report, timeOf } from '../measure';

test('Unfold and Refold, five times over 30 features', async () => {
  await loadKernel();
  const tray = [
    ...plate(200, 100),
    flange('f1', [[200, 50, 2.5]], { height: 30 }),
    flange('f2', [[0, 50, 2.5]], { height: 30 }),
    flange('f3', [[100, 0, 2.5]], { height: 30 }),
    flange('f4', [[100, 100, 2.5]], { height: 30 }),
    ...[0, 1, 2, 3].map(i => hole(`b${i}`, [20 + 30 * i, 50, 2.5], 5)),
  ];
  const pair = (i: number) => [
    { id: `u${i}`, type: 'unfold', all: true },
    hole(`h${i}`, [220, 15 + 15 * i, 2.5], 5),
    hole(`k${i}`, [30 + 30 * i, -20, 2.5], 5),
    { id: `r${i}`, type: 'refold' },
  ];
  const time = (pairs: number) =>
    timeOf(() =>
      sheet([...tray, ...Array.from({ length: pairs }, (_, i) => pair(i)).flat()], { noCache: true }),
    );
  time(1);
  const [one, five] = [time(1), time(5)];
  report('five pairs', ms(five), `${(five / one).toFixed(1)} x one pair`);
});
