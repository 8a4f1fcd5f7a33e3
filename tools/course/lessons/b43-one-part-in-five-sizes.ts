import type { Reader } from '../../guide/reader';
import { film } from '../film';
import { handle } from '../models';

const lesson = {
  title: 'One part in five sizes',
  desc: 'A handle in five lengths from one design: a parameter, and a configuration table with a row for each size.',
  async before(you: Reader) {
    await handle(you);
    await you.look([0.25, -1, 0.5]);
  },
};

film(import.meta.filename, lesson, async you => {
  await you.say('Shops sell this handle in five lengths. One design is enough for all of them.');
  await you.say('It is the one from "Sweep a handle". In Change Parameters, its length gets a name first.');
  await you.menu('MODIFY', 'Change Parameters');
  await you.say('Press the plus, call it length, and type 96.');
  await you.click('#modal button', 'Add user parameter');
  await you.type('length\t96\t');
  await you.press('OK');
  await you.say(
    'In the timeline, double-click the first sketch. Double-click the 96, type length, and finish the sketch.',
  );
  await you.page.click('.chip[data-index="0"]', { count: 2 });
  await you.click('.dimlabel', '96', 2);
  await you.type('length\n');
  await you.tool('Finish Sketch');
  await you.say('Turn the wheel to make room for the longest one.');
  await you.page.mouse.move(430, 140);
  for (const _ of Array(4)) await you.page.mouse.wheel({ deltaY: -120 });
  await you.say('Now the sizes. Display Configuration Table opens a table with one row.');
  await you.menu('CONFIGURE', 'Display Configuration Table');
  const addSize = async (size: number) => {
    await you.press('+ Row');
    await you.page.click('#configtable tbody tr:last-child input[aria-label=length]', { count: 3 });
    await you.type(`${size}\n`);
  };
  await you.say('Press Column, then Parameter. At the top, choose length.');
  await you.click('#configtable button', 'Add a column');
  await you.choose('Parameter…', 'length = 96');
  await you.say('Press Row for the next size, and type it: 128 mm.');
  await addSize(128);
  await you.say('In the same way, add the other lengths that the shops sell: 160, 192 and 224 mm.');
  for (const size of [160, 192, 224]) await addSize(size);
  await you.say('Click the circle before a row, and the handle takes its size.');
  for (const row of [3, 5]) await you.page.click(`#configtable tbody tr:nth-child(${row}) input[type=radio]`);
  await you.result();
  await you.say('Export All writes a file of each: STEP for a workshop, or STL for a printer.');
  await you.click('#configtable button', 'Export a STEP or STL file of every configuration');
  await you.wait(1);
});
