/*
 * Times the wire list of a large control project, and a key typed into a panel schedule. The first
 * test calls the engine directly on 40 sheets. The second builds the panel here, sends it into the
 * program as JSON and types into one field of it.
 */
import { test } from 'vitest';
import { analyze, newSheet, sampleStartStop } from '../../src/engine/controls';
import { projectOf } from '../../src/engine/controls/ladders.test-kit';
import { terminalPlan } from '../../src/engine/panel';
import { newCircuit, newPanel } from '../../src/engine/panel/board/model';
import { startProgram } from '../../tests/program';
import { median, ms, report } from '../measure';

test('wire list', () => {
  const sheets = Array.from({ length: 40 }, (_, n) => newSheet(n + 1, 100 * n + 100));
  const project = projectOf(...sheets);
  // Rows 0, 3, 6 up to 15 give six circuits a sheet; 40 × 6 × 7 devices are the 1,680.
  for (const sheet of sheets) for (let r = 0; r < 18; r += 3) sampleStartStop(project, sheet, r);
  report('analysis of 1,680 devices on 40 sheets', ms(median(() => analyze(project), 9)));
  report('their wire list and terminal plan (1000 ms)', ms(median(() => terminalPlan(project), 9)));
});

test('typing in a schedule', async () => {
  const panel = newPanel('Full', { spaces: 84 });
  // Circuits are numbered from 1, and their loads run from 100 to 8,400.
  for (let n = 1; n <= 84; n++) panel.circuits[n] = newCircuit({ desc: 'Load', va: 100 * n });
  const { page, stop } = await startProgram();
  // The pause of 100 ms comes before the clock starts. Each key enters another value, from 0 to
  // 20,000, and the event bubbles so that listeners further up hear it. Reading offsetTop forces
  // the layout at once, which brings its cost into the time. Index 20 of 41 is the median.
  const time = await page
    .evaluate(`(async () => {
    __A.panels = [${JSON.stringify(panel)}];
    await __setWs('panel');
    const box = document.querySelector('[name="5:va"]');
    const times = [];
    for (let i = 0; i < 41; i++) {
      await new Promise(done => setTimeout(done, 100)); // as a person types
      const start = performance.now();
      box.value = i * 500;
      box.dispatchEvent(new Event('input', { bubbles: true }));
      box.offsetTop;
      times.push(performance.now() - start);
    }
    return times.sort((a, b) => a - b)[20];
  })()`)
    .finally(stop);
  report('a key in a schedule of 84 circuits (16 ms)', ms(time as number));
});
