import { film } from '../film';
import { drilledPlate } from '../models';

const lesson = {
  title: 'Save, find again, hand on',
  desc: 'Save a design, open it again from the home screen, and export it as STEP for other programs.',
  before: drilledPlate,
};

film(import.meta.filename, lesson, async you => {
  const { page } = you;
  await you.say('A part is worth something when you find it again, and when others can open it.');
  await you.result();
  await you.say('Press Ctrl+S, and give it a name that you will still understand next year.');
  await page.keyboard.down('Control');
  await page.keyboard.press('s');
  await page.keyboard.up('Control');
  await you.chooseFile('Motor plate');
  await you.say('One file holds it all: the model with every step, and later its drawings, too.');
  await you.wait(2);
  await you.say('From now on, Ctrl+S alone saves what you have changed since.');
  await you.say('The house at the top left leads to the home screen. There are your latest designs.');
  await page.click('[title="Home"]');
  await you.wait(1);
  await page.mouse.move(580, 540);
  await page.mouse.wheel({ deltaY: 300 });
  await you.say('Double-click it, and you go on where you stopped.');
  await page.click('.design .thumb', { count: 2 });
  await you.wait(1);
  await you.say('For somebody with another program, open the File menu, and choose Export.');
  await page.click('#filebutton');
  await you.choose('Export…');
  await you.say('Choose the type STEP: it keeps the exact shape. For a 3D printer, take 3MF or STL instead.');
  await you.fill({ Type: 'STEP Files (*.step)' });
  await you.wait(2);
  await you.press('Export');
  await you.wait(1.5);
});
