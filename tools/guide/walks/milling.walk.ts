import { walk } from '../reader';

const PLATE = `import kelderon as kn
kn.box(80, 50, 12)
kn.box(44, 28, 6, z=6, op="cut")
for x in (-32, 32):
    for y in (-17, 17):
        kn.cylinder(2.5, 12, x=x, y=y, op="cut")`;

walk('milling', async you => {
  await you.script(PLATE);
  await you.look([1, -1.6, 1.5]);
  await you.workspace('Manufacture');
  await you.see('#dialog', 'Origin');
  await you.ok();
  await you.tool('Face');
  await you.ok();
  await you.tool('2D Pocket');
  await you.press('Geometry');
  await you.clickAt([-5, 5, 6]);
  await you.ok();
  await you.menu('DRILLING', 'Hole Recognition');
  await you.press('Make the operations');
  await you.tool('2D Contour');
  await you.press('Passes');
  await you.fill({ 'Multiple Depths': true });
  await you.fill({ 'Maximum Stepdown': 3 });
  await you.ok();
  await you.see('.toast', '2D Contour1');
  await you.click('.pill', 'Setup1');
  await you.picture('milling');
  await you.tool('Simulate');
  await you.fill({ Toolpath: false, Model: false });
  await you.click('.simbar button', 'Go to end');
  await you.picture('milling-simulation');
  await you.press('Close');
  await you.tool('Post Process');
  await you.fill({ Post: 'LinuxCNC (EMC2)' });
  await you.press('OK');
  await you.chooseFile('plate.ngc');
  await you.see('.toast', 'Posted 5 operation');
});
