import type { Reader } from '../../guide/reader';
import { film } from '../film';
import { drillPlate, generated, plateToMill, tapPlate } from '../models';

const lesson = {
  title: 'Finish, and the program for the machine',
  desc: 'Break the sharp edges, check the whole job, and write the G-code with its setup sheet.',
  async before(you: Reader) {
    await plateToMill(you, 2);
    await drillPlate(you);
    await tapPlate(you);
  },
};

film(import.meta.filename, lesson, async you => {
  await you.say('The plate is milled, drilled and tapped. Two things are missing.');
  await you.say('Fresh edges cut your fingers. Deburr, in the menu 2D, takes them off all around.');
  await you.menu('2D', 'Deburr');
  await you.ok();
  await generated(you);
  await you.say('First look at the whole job. Click the setup, press Simulate, and go to the end.');
  await you.click('.pill', 'Setup1');
  await you.tool('Simulate');
  await you.see('.simbar', 'moves');
  await you.click('.simbar button', 'Go to end');
  await you.say('Hide the toolpath and the model. Nothing is red: no tool has cut where it must not.');
  await you.fill({ Toolpath: false, Model: false });
  await you.result();
  await you.wait(4);
  await you.press('Close');
  await you.say('Now the program. Press Post Process, and choose the control of your machine.');
  await you.tool('Post Process');
  await you.fill({ Post: 'LinuxCNC (EMC2)' });
  await you.say('Here it is LinuxCNC. For Grbl, suppress the tapping first: it cannot do that.');
  await you.wait(4);
  await you.press('OK');
  await you.say('That is the file for the machine. Give it a name that you will find again.');
  await you.chooseFile('plate.ngc');
  await you.say('The Setup Sheet goes with it: which tools to put in, and how long all of it takes.');
  await you.tool('Setup Sheet');
  await you.chooseFile('plate.html');
  await you.say('Stay with the first run, and keep a hand on the stop button.');
});
