import type { Reader } from '../../guide/reader';
import { film } from '../film';
import { drilledPlate } from '../models';
import { closer } from '../products';

const lesson = {
  title: 'Measure',
  desc: 'Read the distance between holes, the thickness of a plate and the area of a face from the model.',
  async before(you: Reader) {
    await drilledPlate(you);
    await closer(you);
  },
};

film(import.meta.filename, lesson, async you => {
  await you.say('How far apart are these holes? Ask the model, and you get an exact answer.');
  await you.say(
    'This is the plate from "Holes and round edges", without its chamfer. Take Measure, and click inside a hole.',
  );
  await you.tool('Measure');
  await you.clickAt([10, 12.75, 6]);
  await you.say('The point is in the middle of the hole. Now click the next hole.');
  await you.clickAt([70, 12.75, 6]);
  await you.say('They are 60 mm apart, from middle to middle. Below is the distance along each axis.');
  await you.result([300, 130, 852]);
  await you.wait(1);
  await you.say('Do you need inches, too? Choose them as Secondary Units, and you read both.');
  await you.fill({ 'Secondary Units': 'Inch' });
  await you.say('How thick is the plate? Press Clear Selection. Then click a corner, and the one below it.');
  await you.press('↶');
  await you.clickAt([74, 0, 8]);
  await you.clickAt([74, 0, 0]);
  await you.say(
    'It is 8 mm. Clear the selection again, and click the top: you read how much there is to paint.',
  );
  await you.press('↶');
  await you.clickAt([40, 25, 8]);
  await you.say('Click around as you like: measuring never changes the model.');
});
