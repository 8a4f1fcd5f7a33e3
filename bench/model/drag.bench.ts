// A handle is dragged in a design of 30 features: what the page's own thread works for each step, in processor time.
import { afterAll, test } from 'vitest';
import { closePages } from '../../tests/browser';
import { openWindow } from '../../tests/window';
import { ms, report } from '../measure';

afterAll(closePages);

/** A plate with bosses, rounds on them, pockets and holes. */
const DESIGN = `[{ id: 'plate', type: 'box', w: 200, d: 160, h: 20 }, ...Array.from({ length: 28 }, (_, i) => {
  const [x, y] = [-85 + 28 * ((i >> 2) % 7), -60 + 40 * (i % 4)];
  if (i % 4 === 0) return { id: 'p' + i, type: 'cylinder', radius: 9, height: 12, at: [x, y, 18], op: 'join' };
  if (i % 4 === 1) return { id: 'p' + i, type: 'fillet', radius: 1, edges: [[x - 9, y - 40, 30]] };
  if (i % 4 === 2) return { id: 'p' + i, type: 'hole', points: [[x, y, 20]], n: [0, 0, 1], diameter: 7, through: true };
  return { id: 'p' + i, type: 'box', w: 16, d: 16, h: 30, at: [x, y, 14], op: 'cut' };
}), { id: 'last', type: 'box', w: 10, d: 10, h: 30, at: [0, 79, 5], op: 'join' }]`;

test.each([
  ['last', 'last', 'h', 40],
  ['16th', 'p14', 'diameter', 8],
  ['first', 'plate', 'h', 8],
])('the %s feature', async (which, id, key, steps) => {
  const page = await openWindow('app/commands/index');
  const session = await page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return 1000 * metrics.find(({ name }) => name === 'ScriptDuration')!.value;
  };
  const drag = (count: number) =>
    page.evaluate(`(async () => {
      const record = A.features.find(f => f.id === '${id}');
      openCommand(record.type, record);
      A.dragging = true;
      const start = A.cmd.values.${key};
      for (let i = 1; i <= ${count}; i++) {
        A.cmd.values.${key} = start + i / 20;
        A.cmd.update();
        await new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)));
      }
      A.dragging = false;
      closeCommand(false);
    })()`);
  await page.evaluate(`A.features = ${DESIGN}; rebuild()`);
  await drag(4);
  const before = await worked();
  await drag(steps);
  report(`a step of dragging the ${which} of 30 features`, ms(((await worked()) - before) / steps));
  await page.close();
});
