import { test } from 'vitest';
import { analyze, newSheet, sampleStartStop } from '../src/engine/controls';
import { projectOf } from '../src/engine/controls/ladders.test-kit';
import { terminalPlan } from '../src/engine/panel';
import { openWindow } from '../tests/window';
import { median, ms, report } from './measure';

test('wire list', () => {
  const sheets = Array.from({ length: 40 }, (_, n) => newSheet(n + 1, 100 * n + 100));
  const project = projectOf(...sheets);
  for (const sheet of sheets) for (let r = 0; r < 18; r += 3) sampleStartStop(project, sheet, r);
  report('analysis of 1,680 devices on 40 sheets', ms(median(() => analyze(project), 9)));
  report('their wire list and terminal plan', ms(median(() => terminalPlan(project), 9)));
});

test('typing in a schedule', async () => {
  const page = await openWindow('app/workspace/switch', 'engine/panel/board/model');
  const time = await page.evaluate(`(async () => {
    A.panels = [newPanel('Full', { spaces: 84 })];
    for (let n = 1; n <= 84; n++) A.panels[0].circuits[n] = newCircuit({ desc: 'Load', va: 100 * n });
    await setWorkspace('panel');
    const box = document.querySelector('[name="5:va"]');
    const times = Array.from({ length: 21 }, (_, i) => {
      const start = performance.now();
      box.value = i * 500;
      box.dispatchEvent(new Event('input', { bubbles: true }));
      box.offsetTop;
      return performance.now() - start;
    });
    return times.sort((a, b) => a - b)[10];
  })()`);
  report('a key in a schedule of 84 circuits', ms(time as number));
});
