import type { Reader } from '../../guide/reader';
import { film } from '../film';

const lesson = {
  title: 'Inside a case: ribs, posts, snap hooks',
  desc: 'Give a circuit board its place in a case: two posts for screws, a rib to lie on, and a hook that holds it.',
  async before(you: Reader) {
    await you.script(`import kelderon as kn
kn.box(80, 60, 20)
kn.fillet(5, "vertical")
kn.shell(2, "top")`);
    await you.look([0.4, -1, 1.6]);
  },
};

film(import.meta.filename, lesson, async you => {
  await you.say('A circuit board will sit in this case. Two posts, a rib and a hook hold it.');
  await you.say('Commands for cases stand on the tab Plastic.');
  await you.tab('PLASTIC');
  await you.say('Boss makes a post with a hole for a screw. Click the floor where it stands.');
  await you.menu('CREATE', 'Boss');
  await you.clickAt([-25, -15, 2]);
  await you.say('It is 6 mm high, so that the solder below the board has room.');
  await you.fill({ Height: 6, 'Hole Diameter': 2.5 });
  await you.ok();
  await you.say('Its hole is 2.5 mm wide, for an M3 screw. The second post is like it.');
  await you.menu('CREATE', 'Boss');
  await you.clickAt([-25, 15, 2]);
  await you.fill({ Height: 6, 'Hole Diameter': 2.5 });
  await you.ok();
  await you.say('The other end lies on a rib. Draw a line on the floor, from wall to wall.');
  await you.tool('Create Sketch');
  await you.clickAt([0, 0, 2]);
  await you.tool('Line');
  await you.clickAt([22, -28, 2]);
  await you.clickAt([22, 28, 2]);
  await you.page.keyboard.press('Escape');
  await you.tool('Finish Sketch');
  await you.say('Rib makes a wall of it. Untick Symmetric, and type a Depth of 6 mm: as high as the posts.');
  await you.menu('CREATE', 'Rib');
  await you.clickAt([22, 0, 2]);
  await you.fill({ Symmetric: false, Depth: 6 });
  await you.ok();
  await you.say('Snap Fit is a springy hook. The board pushes it aside, and it snaps back over the edge.');
  await you.menu('CREATE', 'Snap Fit');
  await you.clickAt([32, 0, 2]);
  await you.say('Hook Direction 180° turns it towards the board. The beam is 10.2 mm long.');
  await you.fill({ 'Hook Direction': 180, 'Beam Length': 10.2 });
  await you.ok();
  await you.result();
  await you.turn(160, -20);
});
