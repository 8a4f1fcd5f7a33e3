import type { Reader } from '../../guide/reader';
import { film } from '../film';

/** A bench of pine with two people on it, set up as in the lessons before. */
const BENCH = `
import kelderon as kn
kn.box(1200, 300, 25, z=420)
kn.box(30, 300, 420, x=-500, op="join")
kn.box(30, 300, 420, x=500, op="join")
kn.material(0, "Pine")
kn.sim_study(name="Two people")
kn.sim_constraint([(-500, 0, 0), (500, 0, 0)])
kn.sim_load([(0, 0, 445)], 1500)
`;

const lesson = {
  title: 'How far does it bend?',
  desc: 'The displacement of a bench under two people, and what a thicker seat brings.',
  before: async (you: Reader) => void (await you.script(BENCH)),
};

film(import.meta.filename, lesson, async you => {
  await you.say('Two people sit down on this bench. How far does it bend?');
  await you.say('It is of pine. The seat is 1200 by 300 by 25 mm, the legs are 420 high and 30 thick.');
  await you.say(
    'As in "Will it hold?", its feet are fixed, and a load presses on the seat: 1500 N. Solve it.',
  );
  await you.workspace('Simulation');
  await you.tool('Solve');
  await you.click('#dialog button', 'Solve');
  await you.see('#simLegend', 'Safety Factor');
  await you.say('It will not break. But Displacement tells how far each point moves, in millimetres.');
  await you.tool('Displacement');
  await you.ok();
  await you.result();
  await you.say('The bending is drawn much larger than it is. Deformation Scale shows the true shape.');
  await you.tool('Deformation Scale');
  await you.choose('Actual (1×)');
  await you.say('Probe shows the figure at any point that you click.');
  await you.tool('Probe');
  await you.clickAt([0, 0, 445]);
  await you.say('Too soft? Double-click the first box in the timeline, the seat, and make its Height 35 mm.');
  await you.page.click('#timeline .chip', { count: 2 });
  await you.fill({ Height: 35 });
  await you.ok();
  await you.say('Solve it again, and choose Displacement.');
  await you.tool('Solve');
  await you.click('#dialog button', 'Solve');
  await you.see('#simLegend', 'Safety Factor');
  await you.tool('Displacement');
  await you.ok();
  await you.say('10 mm more wood, and it bends only half as far: the largest figure is 0.63 mm.');
  await you.wait(1);
});
