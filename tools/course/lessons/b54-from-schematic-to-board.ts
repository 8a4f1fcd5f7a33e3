import { atBench } from '../../guide/bench';
import { film } from '../film';

const lesson = {
  title: 'From schematic to board',
  desc: 'Draw the circuit of a small lamp, lay out its printed circuit board, and see it in 3D.',
};

film(import.meta.filename, lesson, async you => {
  const { keyboard } = you.page;
  const { click, find, place, drag } = atBench(you);

  await you.say('A small lamp with a push button, on a circuit board of its own.');
  await you.say('In the workspace Electronics it begins as a schematic.');
  await you.workspace('Electronics');
  await you.page.waitForSelector('#elec', { visible: true });
  await you.say('Press A to add a part. For the battery, type pin, and double-click Pin header 1×2.');
  await find('pin', 'Pin header 1×2');
  await you.say('M mirrors it, so that its pins look to the right. Click its place, and press Escape.');
  await you.type('m');
  await click([-30, 5]);
  await keyboard.press('Escape');
  await you.say('In the same way, type push, and add the pushbutton that switches it on.');
  await place('push', 'Pushbutton switch', [-10, 5]);
  await you.say('A resistor keeps the current small.');
  await place('resistor', 'Resistor', [10, 5]);
  await you.say('And the light itself is an LED.');
  await place('led', 'LED', [30, 5]);
  await keyboard.press('Home');
  await you.say('Press Value, and click the resistor. 470 ohms suit a battery of 9 V.');
  await you.tool('Value');
  await click([10, 5]);
  await you.answer('470');
  await keyboard.press('Escape');
  await you.say('Net joins their pins: click from one to the next.');
  await you.tool('Net');
  await click([-25, 5], [-15, 5], [-5, 5], [2.5, 5], [18, 5], [25, 5]);
  await you.say('And from the light it goes back to the pin header.');
  await click([35.5, 5], [41, -7.5], [-20, -7.5], [-20, 2.5], [-25, 2.5]);
  await keyboard.press('Escape');
  await you.say(
    'Now the board. On the tab 2D PCB, choose Board Size, and type 45 by 25 mm, with corners of 2.',
  );
  await you.tab('2D PCB');
  await you.menu('BOARD', 'Board Size');
  await you.fill({ Width: 45, Height: 25, 'Corner Radius': 2 });
  await you.ok();
  await keyboard.press('Home');
  await you.say('Drag the parts onto it. Yellow lines show what belongs together.');
  await drag('J1', [5.08, 12.7]);
  await drag('S1', [15.24, 15.24]);
  await drag('R1', [27.94, 12.7]);
  await drag('D1', [38.1, 10.16]);
  await keyboard.press('Escape');
  await keyboard.press('Home');
  await you.say('In the menu Route, Autorouter draws the copper.');
  await you.menu('ROUTE', 'Autorouter');
  await you.ok();
  await you.see('#tree', 'all routed');
  await you.say('On the tab 3D PCB, press Push to 3D PCB. Now you can build a case around it.');
  await you.tab('3D PCB');
  await you.tool('Push to 3D PCB');
  await you.wait(1);
  await keyboard.press('F6');
  await you.result();
  await you.turn(150, -20);
});
