import type { Reader } from '../../guide/reader';
import { film } from '../film';
import { closer, thermometer } from '../products';

const lesson = {
  title: 'Look inside',
  desc: 'Cut a closed case open with Section Analysis, and let Interference find parts that collide.',
  async before(you: Reader) {
    await thermometer(you);
    await closer(you);
  },
};

film(import.meta.filename, lesson, async you => {
  await you.say('Does everything fit into this case? Cut it open, and see.');
  await you.say('The case is 84 by 54 mm, and 28 high. In it are a board, and a battery 18 mm thick.');
  await you.wait(1);
  await you.say('Section Analysis cuts only what you see, not the model. Click the front of the case.');
  await you.tool('Section Analysis');
  await you.clickAt([0, -27, 12]);
  await you.say('Then type how far the cut goes in. Minus 12 mm lays the battery bare.');
  await you.fill({ Offset: -12 });
  await you.wait(0.5);
  await you.ok();
  await you.say('There is the green board, and above it the battery. But the battery ends inside the lid.');
  await you.result();
  await you.pointAt([0, -15, 24]);
  await you.say('How much is that? In the menu Inspect there is Interference. Compute checks all parts.');
  await you.menu('INSPECT', 'Interference');
  await you.press('Compute');
  await you.wait(1);
  await you.say(
    'Battery and lid overlap where it is red, and nothing else does. So the lid has to be changed.',
  );
  await you.wait(1);
  await you.press('Cancel');
  await you.say('The cut stays in the browser, under Analysis. Its eye closes the case again.');
  await (await you.page.waitForSelector(
    '::-p-xpath(//div[@class="trow"][.//span[.="Analysis"]]/button)',
  ))!.click();
  await you.eye('Section1');
  await you.say('The parts were never cut. And the red mark goes away as soon as you change the lid.');
});
