/*
 * Times the ladder editor in a real window, with acts that a user would wait for. The test opens
 * the sample so that the editor exists, then installs helpers as globals of the page. Each
 * measurement first fills the project with sheets of a chosen size, outside the clock, and then
 * returns the median of 15 runs. All of them share one page, so what one leaves behind is still
 * there for the next.
 */
import { afterAll, test } from 'vitest';
import { closePages } from '../../tests/browser';
import { openWindow } from '../../tests/window';
import { ms, report } from '../measure';

afterAll(closePages);

/** Ladder sheets with a device in every cell, and the median time of an act with the layout that follows it. */
const KIT = `
  globalThis.ui = __CT;
  globalThis.fill = (count, rows, tags = Infinity) => {
    ui.stopSim();
    let n = 0;
    ui.proj.sheets = Array.from({ length: count }, (_, i) => {
      const sheet = newSheet(i + 1, 100 * i + 100, rows);
      for (let r = 0; r < rows; r++)
        for (let c = 0; c < 8; c++)
          sheet.cells[r + ':' + c] = { type: c < 7 ? 'pbnc' : 'coil', tag: (c < 7 ? 'PB' : 'CR') + (n++ % tags), desc: 'SOME WORDS' };
      return sheet;
    });
    ui.open(ui.proj.sheets[0]);
  };
  globalThis.timed = act => Array.from({ length: 15 }, () => {
    const begun = performance.now();
    act();
    ctSvg.getBBox();
    return performance.now() - begun;
  }).sort((a, b) => a - b)[7];
  globalThis.flip = () => ui.sim.st.inputs.set('PB0', !ui.sim.st.inputs.get('PB0'));
  0`;

test('the controls editor', async () => {
  const page = await openWindow('app/shell/run', 'engine/controls/index');
  await page.evaluate(`runCommand('ct_sample')`);
  await page.waitForSelector('#ctMode');
  // The helpers read __CT at once, so the editor must be open by now. The closing 0 makes the
  // value of the script a plain number instead of the last function assigned.
  await page.evaluate(KIT);
  const measure = async (what: string, code: string) => report(what, ms(Number(await page.evaluate(code))));
  // The simulation starts before the clock does. PB0 changes in each run, so every timed scan has
  // a new input to work through.
  const change = 'ui.startSim(); timed(() => { flip(); ui.tickNow() })';
  // 40 lines of 8 cells are 320 devices.
  await measure('a change on 40 full lines, running (10 ms)', `fill(1, 40); ${change}`);
  await measure('scan and redraw of 1,600 devices (25 ms)', `fill(5, 40); ${change}`);
  // 10 sheets of 25 rows and 8 cells make the 2,000 devices.
  await measure(
    'the tree of 2,000 devices (100 ms)',
    'fill(10, 25); timed(() => { ui.changed(); __renderBrowser() })',
  );
  // 7 × 9 × 8 gives 504 devices, each with a tag of its own as no limit is passed.
  await measure(
    'a change with 500 tags in the tag window (10 ms)',
    `fill(7, 9); runCommand('ct_tags'); ${change}`,
  );
  // open is replaced so that no print window appears. It stays replaced in this page, which is why
  // this measurement comes last.
  await measure(
    '60 full sheets made ready to print (5000 ms)',
    `fill(60, 20); open = () => null; timed(() => runCommand('ct_print'))`,
  );
}, 240_000);
