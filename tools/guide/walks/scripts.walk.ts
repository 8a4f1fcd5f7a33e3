import { walk } from '../reader';

walk('scripts', async you => {
  await you.tab('UTILITIES');
  await you.tool('Scripts and Add-Ins');
  await you.press('+ New script');
  await you.page.$eval('#scripts textarea', text => text.select());
  await you.page.focus('#scripts textarea');
  await you.page.keyboard.sendCharacter(you.printedScript());
  await you.click('#scripts button', '▶ Run');
  await you.see('#scripts', '60884');
  await you.picture('scripts');
});
