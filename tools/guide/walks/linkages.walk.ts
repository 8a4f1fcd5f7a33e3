import { expect } from 'vitest';
import { walk } from '../reader';

walk('linkages', async you => {
  await you.script();
  await you.look([0.2, -0.6, 1]);
  const pin = async (one: number[], two: number[]) => {
    await you.menu('ASSEMBLE', 'Joint');
    await you.clickAt(one);
    await you.clickAt(two);
    await you.fill({ Type: 'Revolute' });
    await you.ok();
  };
  await pin([0, -4, 5], [0, 36, 5]);
  await pin([42, -4, 5], [100, -4, 5]);
  await pin([30, -4, 10], [130, -4, 5]);
  await pin([42, 28, 10], [30, 21, 15]);
  expect(await you.run('[A.result.errors, A.result.warnings]')).toEqual([{}, {}]);
  await you.menu('ASSEMBLE', 'Drive Joints');
  await you.page.focus('#dialog .slider');
  await you.page.keyboard.press('End');
  await you.see('#status', 'the linkage reaches no further');
  await you.page.click('#dialog .slider', { offset: { x: 30, y: 6 } });
  await you.look([0.2, -0.6, 1]);
  await you.picture('linkage');
});
