import { expect } from 'vitest';
import { walk } from '../reader';

walk('design', async you => {
  await you.tool('Create Sketch');
  await you.clickAt([40, 30, 0]);
  await you.tool('2-Point Rectangle');
  await you.clickAt([0, 0, 0]);
  await you.pointAt([60, 40, 0]);
  await you.type('80\t50\n');
  await you.tool('Finish Sketch');
  await you.tool('Extrude');
  await you.fill({ Distance: 8 });
  await you.ok();
  await you.look([1, -1.6, 1.3]);
  await you.tool('Hole');
  await you.fill({ 'Fastener Size': 'M5 clearance (5.5 mm)' });
  for (const x of [10, 70]) for (const y of [10, 40]) await you.clickAt([x, y, 8]);
  await you.ok();
  await you.tool('Fillet');
  await you.fill({ Type: 'Rule Fillet', 'Edge Rule': 'All vertical edges', Radius: 6 });
  await you.picture('design');
  await you.ok();

  await you.page.click('.chip[data-index="1"]', { count: 2 });
  await you.fill({ Distance: 12 });
  await you.ok();
  const area = 80 * 50 - (4 - Math.PI) * 36 - Math.PI * 5.5 ** 2;
  expect(await you.run('kelderon.bodies()[0].volume_mm3')).toBeCloseTo(12 * area, 0);
});
