import type { Reader } from '../../guide/reader';
import { film } from '../film';

const lesson = {
  title: 'From ladder to panel',
  desc: 'From a start and stop ladder to the cabinet: motor circuit, panel layout, parts and wire list.',
  async before(you: Reader) {
    await you.workspace('Control Panel');
    await you.menu('SHEET', 'Start/Stop Circuit');
  },
};

film(import.meta.filename, lesson, async you => {
  const { mouse } = you.page;
  await you.say('The ladder works. What goes into the cabinet, and which wire goes where?');
  await you.say('This Start/Stop Circuit, from the menu Sheet, is for a pump. What it lacks is the motor.');
  await you.wait(1);
  await you.say('Take Motor Circuit from the menu Panel.');
  await you.menu('PANEL', 'Motor Circuit');
  await you.say('Choose its power. The current follows from it, and so do the fuses and the wire.');
  await you.fill({ Description: 'PUMP', Horsepower: '10' });
  await you.press('OK');
  await you.say('That is the way of the current: switch, fuses, starter, overload, and the motor.');
  await mouse.move(600, 400);
  await mouse.wheel({ deltaY: 100 });
  await you.wait(2);
  await you.say('Now build it. Panel Layout lays all parts out in a cabinet, true to scale.');
  await you.menu('PANEL', 'Panel Layout');
  // The program's hint would lie over the cabinet.
  const hint = await you.page.addStyleTag({ content: '#ctHint { visibility: hidden }' });
  await you.result([320, 136, 812]);
  await hint.evaluate(style => (style as HTMLElement).remove());
  await you.say('Fuses and starter sit on rails in the cabinet, the buttons and the lamp on its door.');
  await mouse.move(520, 300);
  await mouse.move(915, 300);
  await you.wait(1);
  await you.say('The Bill of Materials tells what to order.');
  await you.menu('PANEL', 'Bill of Materials');
  await you.wait(2);
  await you.press('Close');
  await you.say('And Wire List & Terminals tells for each wire where it begins, and where it ends.');
  await you.menu('OUTPUT', 'Wire List & Terminals');
  await you.wait(3);
});
