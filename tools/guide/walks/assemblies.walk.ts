import { expect } from 'vitest';
import { walk } from '../reader';

walk('assemblies', async you => {
  await you.script();
  await you.look([0.5, -1.2, 1.5]);
  await you.menu('ASSEMBLE', 'Joint');
  await you.clickAt([-20, -9.3, 14]);
  await you.clickAt([0, 64.3, 6]);
  await you.fill({ Type: 'Revolute' });
  await you.ok();
  expect(await you.run('kelderon.bodies()[1].min[2]')).toBe(14);
  await you.menu('ASSEMBLE', 'Drive Joints');
  await you.page.click('#dialog .slider', { offset: { x: 106, y: 6 } });
  await you.look([0.8, -1.6, 1.3]);
  await you.picture('assembly');
});
