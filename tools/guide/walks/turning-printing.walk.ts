import { walk } from '../reader';

const PIN = `import kelderon as kn
outline = [(0, 0), (20, 0), (20, 10), (15, 15), (15, 26), (8.5, 26), (8.5, 30), (10, 30), (10, 48.5), (8.5, 50), (0, 50)]
kn.revolve(kn.sketch("XZ").polyline(outline))`;

const BRACKET = `import kelderon as kn
kn.new_document()
kn.box(12, 30, 24, x=-16)
kn.box(44, 30, 5, z=19, op="join")
kn.cylinder(3, 24, x=-16, op="cut")`;

walk('turning-printing', async you => {
  await you.script(PIN);
  await you.look([0.15, -1, 0.2]);
  await you.workspace('Manufacture');
  await you.see('#dialog', 'Operation Type');
  await you.ok();
  await you.tab('TURNING');
  for (const name of ['Face', 'Profile Roughing', 'Profile Finishing', 'Groove']) {
    await you.tool(`Turning ${name}`);
    await you.ok();
  }
  await you.menu('TURNING', 'Turning Thread');
  await you.press('Passes');
  await you.fill({ Passes: 8 });
  await you.ok();
  await you.menu('TURNING', 'Turning Part (cut off)');
  await you.ok();
  await you.see('.toast', 'Turning Part (cut off)1');
  await you.click('.pill', 'Setup1');
  await you.picture('turning');
  await you.tool('Post Process');
  await you.fill({ Post: 'LinuxCNC (EMC2)' });
  await you.press('OK');
  await you.chooseFile('pin.ngc');
  await you.see('.toast', 'Posted 6 operation');

  await you.script(BRACKET);
  await you.look([1, -1.6, 0.8]);
  await you.workspace('Manufacture');
  await you.see('#dialog', 'Operation Type');
  await you.ok();
  await you.tab('ADDITIVE');
  await you.tool('FFF Print');
  await you.press('Geometry');
  await you.fill({
    Supports: 'Volume (lines under every overhang)',
    'Brim (rings round the first layer, 0 = none)': 3,
  });
  await you.press('Passes');
  await you.fill({ 'Print Settings': 'Draft (0.28 mm, fast)' });
  await you.ok();
  await you.tool('Print Preview');
  await you.click('#modal input', 'Layer');
  await you.picture('printing');
  await you.press('Close');
  await you.tool('Post Process');
  await you.press('OK');
  await you.chooseFile('bracket.gcode');
  await you.see('.toast', 'bracket.gcode');
});
