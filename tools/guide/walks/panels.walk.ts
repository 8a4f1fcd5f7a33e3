import { walk } from '../reader';

walk('panels', async you => {
  const { page } = you;
  async function into(box: string, text: string) {
    await page.click(`#panelws [name="${box}"]`, { count: 3 });
    await you.type(text);
  }
  async function move(from: number, to: number) {
    await you.click('#panelws .number', `${from}`);
    await you.choose('Move to space…');
    await page.waitForSelector('#modal input:focus');
    await you.type(`${to}\n`);
  }
  await you.workspace('Panel');
  await you.see('#panelws h2', 'Panel A');
  await page.select('[aria-label=System]', '120/208 V, 3Φ 4W');
  await page.select('[aria-label=Spaces]', '24');
  await into('mainAmps', '100');
  await you.press('+ 3-pole');
  await you.type('Compressor\n10800\n40\n8\n');
  await into('7:desc', 'Lights\n1400');
  await into('9:desc', 'Bench\n2200');
  await you.press('+ 2-pole');
  await you.type('Welder');
  for (const text of ['8320', '50', '8 AL']) {
    await page.keyboard.down('Shift');
    await page.keyboard.press('Enter');
    await page.keyboard.up('Shift');
    await you.type(text);
  }
  await you.see('#panelws aside', '50 A breaker on 8 AWG aluminum (good for 40 A');
  await you.see('#panelws aside', 'load 18.3 A is over 80 %');
  await you.picture('panel-schedule');
  await into('2:wire', '8');
  await into('9:amps', '30\n10');
  await move(9, 11);
  await move(7, 12);
  await you.see('#panelws aside', 'Nothing to flag');

  await you.workspace('Control Panel');
  await you.see('#tabs', 'LADDER');
  await you.menu('PANEL', 'Motor Circuit');
  await you.fill({
    Description: 'CONVEYOR',
    Horsepower: '15',
    'Starter type': 'Reversing (forward / reverse)',
  });
  await you.press('OK');
  await you.menu('PANEL', 'Motor Circuit');
  await you.fill({ Description: 'FAN', 'Starter type': '2-speed (low / high)' });
  await you.press('OK');
  await page.mouse.click(1000, 450);
  await page.mouse.wheel({ deltaY: 80 });
  await you.picture('motor-circuits');
});
