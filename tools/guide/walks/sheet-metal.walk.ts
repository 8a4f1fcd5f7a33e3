import { walk } from '../reader';

walk('sheet-metal', async you => {
  await you.script('import kelderon as kn\nkn.sketch("XY").rect(120, 80)');
  await you.look([1, -1.6, 1.5]);
  await you.tab('SHEET METAL');
  await you.menu('CREATE', 'Flange');
  await you.clickAt([10, 10, 0]);
  await you.ok();
  await you.look([1, -1.6, 1.5]);
  await you.menu('CREATE', 'Flange');
  for (const [x, y] of [[0, -40], [60, 0], [0, 40], [-60, 0]]) await you.clickAt([x, y, 2.5]); // biome-ignore format: points
  await you.fill({ Height: 25 });
  await you.picture('sheet-metal');
  await you.ok();
  await you.menu('CREATE', 'Create Flat Pattern');
  await you.clickAt([-10, 10, 2.5]);
  await you.ok();
  await you.look([0.3, -1.2, 1.5]);
  await you.picture('flat-pattern');
  await you.menu('FINISH FLAT PATTERN', 'Export Flat Pattern as DXF');
  await you.chooseFile('tray.dxf');
});
