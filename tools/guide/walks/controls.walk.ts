import { expect } from 'vitest';
import { walk } from '../reader';

walk('controls', async you => {
  const { page } = you;
  const motor = (on: boolean) => page.waitForFunction(`__CTL.getBit(__CT.sim.st, 'M1') === ${on}`);
  async function describe(places: number, words: string) {
    await you.clickLadder(places, 0, 2);
    await page.waitForSelector('#ct-tag:focus');
    await you.type(`\t${words}\n`);
    await page.waitForSelector('#ct-tag', { hidden: true });
  }

  await you.workspace('Control Panel');
  for (const [menu, device, places, lines] of [
    ['CONTACTS', 'Stop Pushbutton (NC)', 0.5, 0],
    ['CONTACTS', 'Start Pushbutton (NO)', 1.5, 0],
    ['CONTACTS', 'Overload Contact', 3.5, 0],
    ['OUTPUTS', 'Starter Coil (M)', 5.5, 0],
    ['CONTACTS', 'NO Contact', 1.5, 1],
  ] as const) {
    await you.menu(menu, device);
    await you.clickLadder(places, lines);
  }
  await you.tool('Branch Wire');
  await you.clickLadder(1, 0.5);
  await you.clickLadder(2, 0.5);
  await page.keyboard.press('Escape');
  await describe(0.5, 'STOP');
  await describe(1.5, 'START');

  await you.tool('Run / Stop Simulator');
  await you.clickLadder(1.5, 0);
  await motor(true);
  await you.menu('SIMULATE', 'Tag Window');
  await you.picture('controls');
  await you.clickLadder(0.5, 0);
  await motor(false);

  await you.menu('SHEET', 'Switch Ladder Style');
  await you.menu('SIMULATE', 'Tag Window');
  await you.menu('SIMULATE', 'Voltmeter');
  await you.clickLadder(1, 0);
  await you.clickLadder(2, 0);
  await you.see('#ctMeter output', '120');
  await you.picture('controls-meter');
  await page.keyboard.press('Escape');
  expect(await you.run('__CT.running')).toBe(false);
  await you.menu('MACHINE', 'Challenges (learn step by step)');
  await you.see('#modal', 'Motor starter');
});
