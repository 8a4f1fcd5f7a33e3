import { film } from '../film';
import { hook } from '../models';

const lesson = {
  title: 'From part to printer',
  desc: 'Cut a part into layers, look at them, and save the program for a 3D printer: FFF Print, G-code, STL.',
  before: hook,
};

film(import.meta.filename, lesson, async you => {
  await you.say('A printer lays down one thin layer after the other. So the hook is cut into layers.');
  await you.say('That is done in the workspace Manufacture. The button at the left end switches to it.');
  await you.workspace('Manufacture');
  await you.see('#dialog', 'Operation Type');
  await you.say('Setup takes our hook as it lies here. Leave the rest: printing is done like this, too.');
  await you.ok();
  await you.say('In the tab ADDITIVE, press FFF Print. Under Passes, choose how fine it is to be.');
  await you.tab('ADDITIVE');
  await you.tool('FFF Print');
  await you.press('Passes');
  await you.say('Draft prints in thick layers, and is done soon. A hook for coats deserves more walls: 4.');
  await you.fill({ 'Print Settings': 'Draft (0.28 mm, fast)', Walls: 4 });
  await you.ok();
  await you.say('Print Preview shows each layer as it will be printed. Drag the slider through them.');
  await you.tool('Print Preview');
  await you.click('#modal input', 'Layer');
  await you.result('#modal canvas');
  await you.wait(1);
  await you.say('All is well? Then Post Process saves the program, which your printer reads from its card.');
  await you.press('Close');
  await you.tool('Post Process');
  await you.press('OK');
  await you.chooseFile('hook.gcode');
  await you.say('Do you prefer the program that came with your printer? Give it an STL file: File, Export.');
  await you.page.click('#filebutton');
  await you.choose('Export…');
  await you.fill({ Type: 'STL Files (*.stl)' });
  await you.wait(1);
});
