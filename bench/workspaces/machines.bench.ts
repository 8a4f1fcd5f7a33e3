/*
 * Times the simulated machines, first as pure logic and then on the screen. The challenge runs in
 * the engine with a large ladder beside it, which is scanned along in the same project. The view
 * is timed in a window: the simulation is stepped until enough boxes are on the conveyors, and
 * then the same scene is drawn over and over.
 */
import { afterAll, test } from 'vitest';
import { newSheet, sampleStartStop } from '../../src/engine/controls';
import { projectOf, text } from '../../src/engine/controls/ladders.test-kit';
import { newMachine, PRESETS, runChallenge } from '../../src/engine/machine';
import { closePages } from '../../tests/browser';
import { openWindow } from '../../tests/window';
import { ms, report, timeOf } from '../measure';

afterAll(closePages);

test('the longest challenge', () => {
  // The ladder has 129 rows, so the loop below sets 43 circuits of 7 devices, the 301 of the
  // label.
  const [oven, ladder] = [newMachine(1, 'oven'), newSheet(1, 100, 129)];
  const project = projectOf(text(PRESETS.get('oven')!.example), ladder, oven);
  for (let r = 0; r < ladder.rows; r += 3) sampleStartStop(project, ladder, r);
  report('the oven, beside 301 ladder devices (3000 ms)', ms(timeOf(() => runChallenge(project, oven))));
});

test('the machine view', async () => {
  const page = await openWindow('app/shell/run', 'engine/controls/index', 'engine/machine/index');
  await page.evaluate(`runCommand('hm_screen')`);
  await page.waitForSelector('#ctSvg');
  // The script is a bare block, so its names stay local and its value is that of the last
  // expression, the median of 21 frames. Steps are asked for directly, without waiting for real
  // time, until 60 boxes exist. Reading one pixel back makes the graphics card finish the frame;
  // without it the clock would stop when the commands are merely queued.
  const frame = await page.evaluate(`{
    const ui = __CT;
    const lane = z => [newPart('conveyor', { z, len: 4000, speed: 400 }), newPart('source', { z, x: -1900, every: 0.5 })];
    const sheet = ui.addSheet({ ...newMachine(), parts: [-600, -200, 200, 600].flatMap(lane) });
    ui.startSim();
    setBit(ui.sim.st, 'CONV', true);
    while (runningState(ui.sim.st, sheet).boxes.length < 60) ui.stepSim();
    ui.redraw();
    const gl = ui.mach.renderer.getContext();
    const times = Array.from({ length: 21 }, () => {
      const begun = performance.now();
      ui.mach.draw();
      gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
      return performance.now() - begun;
    });
    times.sort((a, b) => a - b)[10]
  }`);
  report('a frame with 60 boxes (50 ms)', ms(frame as number));
});
