// How long the user waits for the window, from the start of the process until it can be worked with.
import { test } from 'vitest';
import { startProgram } from '../../tests/program';
import { buildIfStale } from '../../tools/build.js';
import { ms, report } from '../measure';

const STEPS = ['page', 'program', 'kernel', 'ready'];

test('start', async () => {
  buildIfStale();
  const runs: number[][] = [];
  let folder: string | undefined;
  for (let left = 8; left--; ) {
    const begun = Date.now();
    const program = await startProgram({ folder });
    const reached = await program.page.evaluate(() => {
      const at = (name: string) => performance.getEntriesByName(name)[0].startTime;
      const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
      const script = files.find(file => /boot-.*\.js/.test(file.name))!;
      return [0, script.responseEnd, at('kernel'), at('ready')].map(time => performance.timeOrigin + time);
    });
    runs.push(reached.map(time => time - begun));
    folder = await program.stop(left > 0);
  }
  const show = (run: number[]) => STEPS.map((step, i) => `${step} ${ms(run[i])}`);
  report('the first start', ...show(runs[0]));
  // The browser keeps compiled code from the second start on. Other work on the machine only adds.
  const warm = runs.slice(3).sort((a, b) => a[3] - b[3]);
  report('a later start, the best of five', ...show(warm[0]));
});
