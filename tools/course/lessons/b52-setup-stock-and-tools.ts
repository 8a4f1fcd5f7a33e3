import { film } from '../film';
import { generated, plateToMill } from '../models';

const lesson = {
  title: 'Setup, stock and tools',
  desc: 'Tell the milling machine where the block lies, how large it is, and which tools there are.',
  before: plateToMill,
};

film(import.meta.filename, lesson, async you => {
  await you.say('This plate of 90 by 60 by 12 mm is to be milled. What does the machine have to know?');
  await you.say('Change to the workspace Manufacture. It begins with a Setup.');
  await you.workspace('Manufacture');
  await you.see('#dialog', 'Origin');
  await you.say('The origin is the corner that you show to the machine: the top front left one.');
  await you.page.mouse.move(1060, 425);
  await you.say('There it is zero, and from there the program counts in all directions.');
  await you.say('Stock is the block as you saw it off: 2 mm more on each side, and 1 mm on top.');
  await you.press('Stock');
  await you.fill({ 'Stock Side Offset': 2, 'Stock Top Offset': 1 });
  await you.ok();
  await you.say('Each tool has its line in the Tool Library: its size, its speed, and its feed.');
  await you.tool('Tool Library');
  await you.say(
    'Write down what lies in your drawer, and press OK. All operations take their figures from here.',
  );
  await you.wait(3);
  await you.press('OK');
  await you.say('Now the first cut. Face makes the top of the block flat, with the widest mill.');
  await you.tool('Face');
  await you.ok();
  await you.say('Along the blue lines it cuts. Along the yellow ones it moves through the air.');
  await generated(you);
  await you.wait(2);
  await you.result();
});
