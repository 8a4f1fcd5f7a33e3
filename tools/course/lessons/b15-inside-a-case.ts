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
  await you.say(
    'The case is a box, 80 by 60 and 20 mm high. Shell has opened its top, and left a wall of 2 mm.',
  );
  await you.wait(1);
  await you.say('On the tab Plastic, the menu Create has Boss. It makes a post with a hole for a screw.');
  await you.tab('PLASTIC');
  await you.menu('CREATE', 'Boss');
  await you.say(
    'Click the floor, where your board has a hole. Type a Height of 6, and a Hole Diameter of 2.5.',
  );
  await you.clickAt([-25, -15, 2]);
  await you.fill({ Height: 6, 'Hole Diameter': 2.5 });
  await you.ok();
  await you.say(
    'That suits an M3 screw, and leaves room below the board. Make the second post in the same way.',
  );
  await you.menu('CREATE', 'Boss');
  await you.clickAt([-25, 15, 2]);
  await you.fill({ Height: 6, 'Hole Diameter': 2.5 });
  await you.ok();
  await you.say(
    'The other end lies on a rib. Begin a sketch on the floor, and draw a line from wall to wall.',
  );
  await you.tool('Create Sketch');
  await you.clickAt([0, 0, 2]);
  await you.tool('Line');
  await you.clickAt([22, -28, 2]);
  await you.clickAt([22, 28, 2]);
  await you.page.keyboard.press('Escape');
  await you.tool('Finish Sketch');
  await you.say('Rib makes a wall of it. Untick Symmetric, and type a Depth of 6 mm, as high as the posts.');
  await you.menu('CREATE', 'Rib');
  await you.clickAt([22, 0, 2]);
  await you.fill({ Symmetric: false, Depth: 6 });
  await you.ok();
  await you.say(
    'Snap Fit is a hook that bends. Click the floor where the board ends: it snaps over the edge.',
  );
  await you.menu('CREATE', 'Snap Fit');
  await you.clickAt([32, 0, 2]);
  await you.say('A Hook Direction of 180° turns it towards the board. The Beam Length is 10.2 mm.');
  await you.fill({ 'Hook Direction': 180, 'Beam Length': 10.2 });
  await you.ok();
  await you.result();
  await you.turn(160, -20);
});
