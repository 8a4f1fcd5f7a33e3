import type { Reader } from '../../guide/reader';
import { film } from '../film';
import { generated, plateToMill } from '../models';

const lesson = {
  title: 'Drill and tap',
  desc: 'Find all holes, spot and drill them, and cut M5 threads with a tap.',
  before: (you: Reader) => plateToMill(you, 2),
};

film(import.meta.filename, lesson, async you => {
  await you.say('Four holes with a thread, for M5 screws. That takes three tools.');
  await you.say('You need not click the holes. Hole Recognition, in the menu Drilling, finds them.');
  await you.menu('DRILLING', 'Hole Recognition');
  await you.say('They measure 4.2 mm: what an M5 thread needs. The drill for it is in the library.');
  await you.wait(1);
  await you.say('Each hole is spotted first, so that the drill does not wander off.');
  await you.press('Make the operations');
  await generated(you);
  await you.say('Now the threads. Take Drill once more. On the tab Passes, choose the cycle Tapping.');
  await you.tool('Drill');
  await you.press('Passes');
  await you.fill({ 'Cycle Type': 'Tapping - right hand' });
  await you.say('On the tab Tool, choose the tap for M5. It brings the pitch of the thread along.');
  await you.press('Tool');
  await you.fill({ Tool: '#54 - M5 × 0.8 tap' });
  await you.ok();
  await generated(you);
  await you.say('It takes all holes that were drilled for its size, and leaves the others alone.');
  await you.wait(1);
  await you.say('Click the setup, and you see the paths of all tools. They run in the order of the browser.');
  await you.click('.pill', 'Setup1');
  await you.page.waitForFunction(() => !document.querySelector('#tree')!.textContent!.includes('↻'));
  await you.page.mouse.move(150, 260);
  await you.page.mouse.move(150, 385);
  await you.result();
});
