import { film } from '../film';
import { thermometer } from '../products';

const lesson = {
  title: 'Taken apart',
  desc: 'Explode an assembly part by part, in the order in which it comes apart, and publish it as a video.',
  before: thermometer,
};

film(import.meta.filename, lesson, async you => {
  const { keyboard } = you.page;
  async function pull(part: number[], distance: number) {
    await you.tool('Manual Explode');
    await you.clickAt(part);
    await you.fill({ Distance: distance });
    await you.ok();
    await keyboard.press('F6');
  }
  await you.say('What is in this thermometer, and how does it come apart? Let it show that by itself.');
  await you.say('This is a job for the workspace Animation. The bar below is its storyboard.');
  await you.workspace('Animation');
  await you.say('Manual Explode pulls a part out. The lid goes first: 90 mm up.');
  await pull([0, 0, 30.4], 90);
  await you.say('Then the battery. It begins when the lid has ended.');
  await pull([0, 0, 25.6], 55);
  await you.say('And at last the board.');
  await pull([-30, 15, 6.6], 25);
  await you.result();
  await you.say('Press Go to start, then Play.');
  await you.press('Go to start');
  await you.press('Play / Pause (Space)');
  await you.wait(3.5);
  await you.say('Played backwards, it tells how to put the thermometer together again.');
  await you.say('Publish Video makes a film of it, for whoever has to change the battery.');
  await you.tool('Publish Video');
  await you.wait(0.5);
});
