// What an earlier lesson made, for those that go on with it. It is done as in that lesson, but not filmed.
import type { Reader } from '../guide/reader';

/** The plate of the first lesson. */
export async function plate(you: Reader): Promise<void> {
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
}

/** With the holes and round corners of lesson 5. */
export async function drilledPlate(you: Reader): Promise<void> {
  await plate(you);
  await you.tool('Hole');
  await you.fill({ 'Fastener Size': 'M5 clearance (5.5 mm)' });
  for (const x of [10, 70]) for (const y of [10, 40]) await you.clickAt([x, y, 8]);
  await you.ok();
  await you.tool('Fillet');
  await you.fill({ Type: 'Rule Fillet', 'Edge Rule': 'All vertical edges', Radius: 6 });
  await you.ok();
}
