import type { Reader } from '../../guide/reader';
import { film } from '../film';
import { generated, plateToMill } from '../models';

const lesson = {
  title: 'Pockets and outlines',
  desc: 'Clear out a pocket, cut the outline in steps, and watch the block become the part.',
  before: (you: Reader) => plateToMill(you, 1),
};

film(import.meta.filename, lesson, async you => {
  const { mouse } = you.page;
  await you.say('How does this plate come out of its block? First its pocket, then its outline.');
  await you.say('The block lies in its setup, and its top is flat. Now take 2D Pocket.');
  await you.tool('2D Pocket');
  await you.say('On the tab Geometry, click the floor of the pocket. That is how deep it goes.');
  await you.press('Geometry');
  await you.clickAt([-15, -5, 6]);
  await you.ok();
  await generated(you);
  await you.say('The mill winds down into the metal, and clears the pocket from the middle outwards.');
  await you.wait(1);
  await you.say('2D Contour runs around the plate. That is 12 mm deep, too much for one cut.');
  await you.tool('2D Contour');
  await you.press('Passes');
  await you.say('So tick Multiple Depths, and let it go down by 3 mm at a time.');
  await you.fill({ 'Multiple Depths': true });
  await you.fill({ 'Maximum Stepdown': 3 });
  await you.ok();
  await generated(you);
  await you.say('Will it come out right? Click the setup, and press Simulate.');
  await you.click('.pill', 'Setup1');
  await you.tool('Simulate');
  await you.see('.simbar', 'moves');
  await you.click('.simbar button', 'Play / Pause');
  await you.say('Hide the toolpath and the model, and pull the slider: that is how the block is cut.');
  await you.fill({ Toolpath: false, Model: false });
  await mouse.move(200, 566);
  await mouse.down();
  await mouse.move(420, 566);
  await mouse.up();
  await you.say('Metal that the part needs would turn red. All is well, so go to the end.');
  await you.click('.simbar button', 'Go to end');
  await you.result();
  await you.wait(1);
});
