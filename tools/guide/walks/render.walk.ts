import { walk } from '../reader';

walk('render', async you => {
  await you.script();
  await you.workspace('Render');
  await you.look([1, -1.6, 1.2]);
  await you.tool('Appearance');
  await you.clickAt([0, -34, 20]);
  await you.press('Brass - Satin');
  await you.press('Close');
  await you.page.keyboard.press('Escape');
  await you.picture('render');
  await you.tool('Render');
  await you.page.click('#dialog .primary');
  await you.page.waitForSelector('.gallery > img', { timeout: 300_000 });
});
