import { walk } from '../reader';

walk('generative', async you => {
  await you.script();
  await you.workspace('Generative Design');
  await you.see('#dialog', 'Shown green');
  await you.look([1, -1.4, 0.9]);
  await you.clickAt([6, 0, 52]);
  await you.clickAt([93, 0, 12]);
  await you.ok();
  await you.tool('Obstacle Geometry');
  await you.clickAt([32, -25, 26]);
  await you.ok();
  await you.look([-1, -1.2, 0.8]);
  await you.tool('Structural Constraints');
  await you.clickAt([0, 0, 30]);
  await you.ok();
  await you.look([0.6, -1.6, 0.7]);
  await you.tool('Structural Loads');
  await you.clickAt([93, 0, 12]);
  await you.fill({ Magnitude: 300 });
  await you.ok();
  await you.tool('Generative Setup');
  await you.fill({
    'Room around the preserve bodies': 0,
    Goal: 'Maximize stiffness (keep a set mass)',
    'Mass to keep': 33,
    Steel: false,
    PLA: true,
    Mesh: 'Medium (about 12,000)',
  });
  await you.ok();
  await you.picture('generative-define');
  await you.look([-0.55, -1.5, 0.75]);
  // Out from under the table.
  await you.page.mouse.move(900, 500);
  await you.page.mouse.down({ button: 'middle' });
  await you.page.mouse.move(880, 350, { steps: 4 });
  await you.page.mouse.up({ button: 'middle' });
  await you.tool('Generate');
  await you.page.waitForSelector('#genPanel', { timeout: 120_000 });
  await you.page.locator('::-p-xpath(//*[@id="genPanel"]//tr[td="Unrestricted" and td="PLA"])').click();
  await you.picture('generative');
  await you.press('Create Body');
  await you.see('.toast', 'Created a body from the Unrestricted / PLA outcome');
});
