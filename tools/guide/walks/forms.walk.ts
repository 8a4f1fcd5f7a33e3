import { expect } from 'vitest';
import { walk } from '../reader';

walk('forms', async you => {
  await you.menu('CREATE', 'Create Form');
  await you.fill({ Length: 110, Width: 60, Height: 30 });
  await you.ok();
  await you.look([0.7, -1.6, 1.1]);
  await you.clickAt([-25, -14, 29]);
  await you.page.keyboard.down('Shift');
  await you.clickAt([-25, 14, 29]);
  await you.page.keyboard.up('Shift');
  await you.tool('Edit Form');
  await you.fill({ 'Z Distance': 18 });
  await you.picture('form');
  await you.ok();
  await you.tool('Finish Form');
  expect(await you.run('kelderon.bodies()[0].size[2]')).toBeGreaterThan(35);
});
