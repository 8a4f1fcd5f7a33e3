import type { Reader } from '../../guide/reader';
import { film } from '../film';
import { pawn } from '../pawn';

const lesson = {
  title: 'Cut and drill a mesh',
  desc: 'Make the knob of a drawer from an STL file: cut it flat with Plane Cut, and drill it for a screw.',
  files: { 'Parts/pawn.stl': pawn() },
  async before(you: Reader) {
    await you.tab('MESH');
    await you.tool('Insert Mesh');
    await you.chooseFile('pawn.stl');
    await you.page.waitForFunction('__A.result.bodies.length');
    await you.look([1, -1.6, 0.8]);
  },
};

film(import.meta.filename, lesson, async you => {
  await you.say('A chess pawn becomes the knob of a drawer.');
  await you.say('It came as an STL file. Its foot is too wide for a knob, so we cut it off.');
  await you.say('The cut needs a plane: Offset Plane, 10 mm above the floor.');
  await you.tool('Offset Plane');
  await you.fill({ Distance: 10 });
  await you.ok();
  await you.say('In the menu Modify, choose Plane Cut. Click the pawn, then the plane.');
  await you.menu('MODIFY', 'Plane Cut');
  await you.clickAt([0, -6, 27]);
  await you.clickAt([25, -25, 10]);
  await you.say('Trim takes one side away, and closes the cut.');
  await you.click('#dialog button', 'Trim');
  await you.ok();
  await you.say('Now the hole for an M4 screw. On the tab Solid, a Cylinder can drill a mesh, too.');
  await you.tab('SOLID');
  await you.menu('CREATE', 'Cylinder');
  await you.say('Diameter 3.3, Height 15, Bottom Z 10, Operation Cut. The screw cuts its own thread.');
  await you.fill({ Diameter: 3.3, Height: 15, 'Bottom Z': 10, Operation: 'Cut' });
  await you.ok();
  await you.say('The plane has done its work. Click its eye in the browser, and it is out of the way.');
  await you.eye('Plane1');
  await you.result();
  await you.say('From below you see the cut, and the hole for the screw.');
  await you.turn(0, 190);
  await you.wait(1);
});
