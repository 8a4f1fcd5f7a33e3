import { expect } from 'vitest';
import { atBench } from '../bench';
import { walk } from '../reader';

walk('electronics', async you => {
  const { keyboard } = you.page;
  const { click, doubleClick, place, drag } = atBench(you);
  async function check(tool: string) {
    await you.tool(tool);
    await you.see('.elec-issues', 'No problems found');
    await you.press('Close');
  }

  await you.workspace('Electronics');
  await you.page.waitForSelector('#elec', { visible: true });
  await place('1×2', 'Pin header 1×2', [-30, 5], 'm');
  await place('push', 'Pushbutton switch', [-10, 5]);
  await place('resistor', 'Resistor', [10, 5]);
  await place('led', 'LED', [30, 5]);
  await you.tool('Net');
  await click([-25, 5], [-15, 5], [-5, 5], [2.5, 5], [18, 5], [25, 5]);
  await click([35.5, 5], [41, -7.5], [-20, -7.5], [-20, 2.5], [-25, 2.5]);
  await keyboard.press('Escape');
  await place('+5v', '+5V', [-20, 5]);
  await place('gnd', 'GND', [10, -7.5]);
  await doubleClick([10, 5]);
  await you.fill({ Value: 330, Package: 'Axial 0.4" (10.16 mm)' });
  await you.press('OK');
  await check('ERC');
  await you.tool('Simulate Circuit');
  await you.page.click('.elec-sim input[type=checkbox]');
  await you.see('.elec-sim', '9.39 mA');
  await you.press('Close');
  await keyboard.press('Escape');
  await keyboard.press('Home');
  await you.picture('electronics');

  await you.tab('2D PCB');
  await you.tool('Board Size');
  await you.fill({ Width: 45, Height: 25, 'Corner Radius': 2 });
  await you.ok();
  await drag('J1', [5.08, 12.7]);
  await drag('S1', [15.24, 15.24]);
  await drag('R1', [27.94, 12.7]);
  await drag('D1', [38.1, 10.16]);
  await you.type('rrr');
  await keyboard.press('Escape');
  await keyboard.press('Home');
  await you.tool('Route');
  await click([5.08, 13.97], [12, 17.5]);
  await keyboard.press('Escape');
  expect(await you.run('A.elec.brd.traces.length')).toBe(2);
  await you.tool('Autorouter');
  await you.ok();
  await you.see('#tree', 'all routed');
  await keyboard.press('Space');
  await you.tool('Polygon Pour');
  await click([1.27, 1.27], [43.8, 1.27], [43.8, 23.5]);
  await doubleClick([1.27, 23.5]);
  await you.page.waitForSelector('#modal input:focus');
  await you.type('\n');
  await you.see('#tree', 'Polygons 1');
  await you.picture('electronics-board');

  await check('DRC');
  await you.tool('Manufacturing (Gerber)');
  await you.chooseFile('lamp.zip');
  await you.see('.toast', 'ready to upload');
  await you.tool('Push to 3D PCB');
  expect(await you.run('A.result.bodies.length')).toBe(7);
});
