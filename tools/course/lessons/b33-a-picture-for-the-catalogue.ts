import { film } from '../film';
import { cup } from '../products';

const lesson = {
  title: 'A picture for the catalogue',
  desc: 'Set up a studio with its light, and render a photo of a product that has not been made yet.',
  before: cup,
};

film(import.meta.filename, lesson, async you => {
  const { mouse } = you.page;
  await you.say('This cup has never been made, but here is its photo for the catalogue.');
  await you.say('The workspace Render is the studio. Models come into it as they are: grey.');
  await you.workspace('Render');
  await you.say('So take Appearance. Click the cup and the saucer, and search for ceramic: white.');
  await you.tool('Appearance');
  await you.clickAt([0, -37, 34]);
  await you.clickAt([0, -60, 10]);
  await you.fill({ Search: 'Ceramic' });
  await you.press('Ceramic - White');
  await you.press('Close');
  await you.say('Then the light. In Scene Settings, the Environment Library has a Warm Light.');
  await you.tool('Scene Settings');
  await you.press('Environment Library');
  await you.press('Warm Light');
  await you.ok();
  await you.say('The photo takes what you see, so come closer.');
  await mouse.move(560, 360);
  for (const _ of Array(3)) await mouse.wheel({ deltaY: 120 });
  await you.say('Now press Render, and choose its size. Full HD is enough for a page.');
  await you.tool('Render');
  await you.fill({ 'Image Size': '1920 × 1080 (Full HD)' });
  await you.page.click('#dialog .primary');
  await you.page.waitForSelector('.gallery > img', { timeout: 300_000 });
  // The photo is shown as high as its place, which is wider.
  await you.result(
    await you.run(`(({ left, top, width, height }) => [left + width / 2 - (height * 8) / 9, top, (height * 16) / 9])(
      document.querySelector('.gallery > img').getBoundingClientRect())`),
  );
  await you.say('There it is. All pictures wait in this gallery, until you save them.');
  await you.press('Save…');
  await you.chooseFile('cup.png');
  await you.page.waitForSelector('.toast', { hidden: true });
  await you.say('Another side of the cup? Turn the view, and press Render again.');
});
