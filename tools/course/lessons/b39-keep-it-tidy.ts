import { film } from '../film';
import { birdHouse } from '../models';

const lesson = {
  title: 'Keep it tidy',
  desc: 'Give bodies a name, put them and the steps of the timeline into groups, and hide a group at once.',
  before: birdHouse,
};

film(import.meta.filename, lesson, async you => {
  const { keyboard } = you.page;
  await you.say('This bird house has eight parts. Which of them is Body7?');
  await you.say('Nobody can tell. So right-click a body in the browser, and rename it.');
  await you.menuOf('.pill', 'Body2', 'Rename');
  await you.answer('Front');
  await you.say(
    'What belongs together becomes a group. Click one half of the roof, then the other with Shift.',
  );
  await you.clickAt([-40, 0, 144]);
  await keyboard.down('Shift');
  await you.clickAt([40, 0, 144]);
  await keyboard.up('Shift');
  await you.say('Right-click the folder Bodies, and choose New Body Group.');
  await you.menuOf('.pill', 'Bodies', 'New Body Group');
  await you.answer('Roof');
  await you.say('Now a single click on its eye takes the roof off.');
  await you.eye('Roof');
  await you.wait(1);
  await you.eye('Roof');
  await you.result();
  await you.say('The timeline has groups, too. Click the first step of the roof, and the last with Shift.');
  await you.page.click('.chip[data-index="7"]');
  await keyboard.down('Shift');
  await you.page.click('.chip[data-index="10"]');
  await keyboard.up('Shift');
  await you.say('Right-click one of them, and choose Create Group.');
  await you.page.click('.chip[data-index="10"]', { button: 'right' });
  await you.choose('Create Group');
  await you.say('Give it a name in the same way, and click it: four steps have become one.');
  await you.page.click('.gchip', { button: 'right' });
  await you.choose('Rename');
  await you.answer('Roof');
  await you.page.click('.gchip');
  await you.wait(3);
});
