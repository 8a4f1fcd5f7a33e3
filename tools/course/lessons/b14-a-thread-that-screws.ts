import { film } from '../film';
import type { Reader } from '../../guide/reader';

const lesson = {
  title: 'A thread that screws',
  desc: 'A tube for needles and its cap: cut a thread on the neck, and one into the cap, with room for the printer.',
  async before(you: Reader) {
    await you.script(`import kelderon as kn
kn.cylinder(13, 30)
kn.cylinder(10, 11.25, z=30, op="join")
kn.hole(0, 0, 41.25, 13, depth=38)
kn.cylinder(13, 15, x=38, op="new")
kn.hole(38, 0, 15, 17.9, depth=12)`);
    await you.look([1, -1.6, 1.6]);
  },
};

film(import.meta.filename, lesson, async you => {
  await you.say('The cap of this tube for needles screws on.');
  await you.say('The tube is 26 mm wide and 30 high. On it stands a neck, 20 mm wide and 11.25 high.');
  await you.say('The cap stands 38 mm to the right, and is 15 high. Its hole is 17.9 mm wide, and 12 deep.');
  await you.say('Take Thread from the menu Create, and click the neck.');
  await you.menu('CREATE', 'Thread');
  await you.clickAt([0, -10, 39]);
  await you.say('The size M20 is found for you. Modeled means that the thread is really cut into the part.');
  await you.say('A length of 12 mm covers the whole neck.');
  await you.fill({ Length: 12 });
  await you.ok();
  await you.say('Now the cap. Take Thread again, click the wall of its hole, and type the same length.');
  await you.menu('CREATE', 'Thread');
  await you.clickAt([38, 8.95, 13]);
  await you.fill({ Length: 12 });
  await you.ok();
  await you.result();
  await you.say('By the book, that hole is 17.5 mm wide. The rest is room, because no printer is exact.');
  await you.say('Does it fit? Take Move/Copy, click the cap, and type minus 38 for X, and 30 for Z.');
  await you.tool('Move/Copy');
  await you.clickAt([38, -13, 7]);
  await you.fill({ 'X Distance': -38, 'Z Distance': 30 });
  await you.say('Then turn it over: 180° about the X axis. Now it sits on the neck.');
  await you.fill({ Axis: 'X axis', Angle: 180 });
  await you.ok();
  await you.say('Section Analysis cuts both open. Click the plane XZ, in the folder Origin of the browser.');
  await you.page.click('#tree .trow:nth-child(4) .twist');
  await you.tool('Section Analysis');
  await you.click('.pill', 'XZ');
  await you.ok();
  await you.say('The threads fit into each other, with a little room between them.');
  await you.pointAt([-9.5, 0, 36]);
  for (const _ of Array(7)) await you.page.mouse.wheel({ deltaY: 120 });
  await you.wait(1);
});
