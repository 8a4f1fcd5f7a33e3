// Variants that pass through the window while each is written to a file.
import type { Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { openWindow } from '../window';

test('a file of every configuration leaves solved studies as they are; a change does not', async () => {
  const page: Page = await openWindow(
    'app/configurations/export-all',
    'workspaces/simulation/editor',
    'workspaces/simulation/model',
  );
  const run = (code: string): Promise<any> => page.evaluate(code);
  // The width of the box follows w, which is 10 in the active row and 30 in the other. The
  // signature is taken after rebuild(), so it belongs to the box of 10. The export then takes the
  // box through both widths.
  await run(`(async () => {
    A.params = { w: { expr: '10' } };
    A.features = [{ id: 'b', type: 'box', w: 10, d: 10, h: 10, op: 'new', exprs: { w: 'w' } }];
    const item = { key: 'param:w', kind: 'param', ref: 'w', label: 'w' };
    const row = w => ({ name: w, values: { 'param:w': w } });
    A.config = { items: [item], rows: [row('10'), row('30')], active: 0 };
    rebuild();
    const study = { id: 's', type: 'static', loads: [], constraints: [] };
    A.sim.studies = [{ ...study, results: { model: modelSignature(study) } }];
    await configExportAll('stl');
  })()`);
  // The results survive, although the model differed from their signature on the way.
  expect(await run('!!A.sim.studies[0].results')).toBe(true);
  // This time the width of 30 stays, the signature no longer fits and the results are dropped.
  await run('A.config.active = 1; rebuild()');
  expect(await run('A.sim.studies[0].results')).toBe(null);
});
