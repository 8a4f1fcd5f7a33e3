import { film } from '../film';
import { hook } from '../models';

const lesson = {
  title: 'From part to printer',
  desc: 'Cut a part into layers, look at them, and save the program for a 3D printer: FFF Print, G-code, STL.',
  before: hook,
};

film(import.meta.filename, lesson, async you => {
  await you.say('A printer puts one thin layer on the other. So this hook for the door is cut into layers.');
  await you.say('That is done in the workspace Manufacture. The button at the top left switches to it.');
  await you.workspace('Manufacture');
  await you.see('#dialog', 'Operation Type');
  await you.say('Setup takes the hook as it lies here. Leave everything as it is, and press OK.');
  await you.ok();
  await you.say('On the tab Additive, press FFF Print. Under Passes, choose how fine it gets.');
  await you.tab('ADDITIVE');
  await you.tool('FFF Print');
  await you.press('Passes');
  await you.say('Draft prints thick layers, and is soon done. A hook for coats needs more walls: 4.');
  await you.fill({ 'Print Settings': 'Draft (0.28 mm, fast)', Walls: 4 });
  await you.ok();
  await you.say('Print Preview shows each layer as it will be printed. Drag the slider through them.');
  await you.tool('Print Preview');
  await you.click('#modal input', 'Layer');
  await you.result('#modal canvas');
  await you.wait(1);
  await you.say('If all is well, Post Process saves the program for your printer.');
  await you.press('Close');
  await you.tool('Post Process');
  await you.press('OK');
  await you.chooseFile('hook.gcode');
  await you.say('Do you use the program that came with your printer? Give it an STL file: File, Export.');
  await you.page.click('#filebutton');
  await you.choose('Export…');
  await you.fill({ Type: 'STL Files (*.stl)' });
  await you.wait(1);
});
