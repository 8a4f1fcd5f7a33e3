import type { Reader } from '../../guide/reader';
import { film } from '../film';

/** Room for a bracket on the wall, with a hole at its end. */
const BLOCK = `
import kelderon as kn
kn.box(150, 16, 90, x=75)
kn.cylinder(8, 16, x=134, y=-8, z=45, direction=[0, 1, 0], op="cut")
kn.material(0, "Aluminum")
`;

const lesson = {
  title: 'Leave out what carries nothing',
  desc: 'Shape Optimization finds the lightest form of a bracket, and makes a body of it.',
  before: async (you: Reader) => void (await you.script(BLOCK)),
};

film(import.meta.filename, lesson, async you => {
  await you.say('Which part of a solid block carries the load? Only this.');
  await you.say(
    'The block is 150 by 90 by 16 mm. It is held at its left end, and a basket hangs in the hole.',
  );
  await you.say('In the workspace Simulation, choose Shape Optimization as Study Type.');
  await you.workspace('Simulation');
  await you.fill({ 'Study Type': 'Shape Optimization' });
  await you.ok();
  await you.say('Walk around it, to where the wall will be. With Structural Constraints, click that end.');
  await you.turn(300, 0);
  await you.tool('Structural Constraints');
  await you.clickAt([0, 0, 45]);
  await you.ok();
  await you.say('And back to the front.');
  await you.turn(-300, 0);
  await you.say('The basket hangs in the hole: choose Structural Loads, and click its wall.');
  await you.tool('Structural Loads');
  await you.clickAt([128.34, -5, 39.34]);
  await you.say('As Direction Type, choose Vectors: it points down already. The basket pulls with 200 N.');
  await you.fill({ 'Direction Type': 'Vectors (x, y, z)', Magnitude: 200 });
  await you.ok();
  await you.say('In Study Settings you say how much of the mass may stay. Let us try 30 %.');
  await you.tool('Study Settings');
  await you.fill({ 'Mass to keep': 30 });
  await you.ok();
  await you.say('Solve it. Bit by bit, the program takes away what carries nothing.');
  await you.tool('Solve');
  await you.click('#dialog button', 'Solve');
  await you.page.waitForSelector('#simLegend', { timeout: 300_000 });
  await you.result();
  await you.say('This is the path of the force. Promote Shape to Mesh Body puts it into the design.');
  await you.menu('INSPECT', 'Promote Shape to Mesh Body');
  await you.see('#tree', 'Shape Optimized');
  await you.turn(120, -10);
});
