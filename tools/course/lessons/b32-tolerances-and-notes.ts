import type { Reader } from '../../guide/reader';
import { film } from '../film';
import { onSheet } from '../sheet';

const BEARING_PLATE = `
import kelderon as kn
kn.box(60, 60, 12)
kn.fillet(8, "vertical")
kn.holes([(x, y, 12) for x in (-21, 21) for y in (-21, 21)], 5.5)
kn.hole(0, 0, 12, 22)
kn.drawing(size="A4", standard="ISO", name="Bearing plate")
top = kn.drawing_view(dir="top", style="visible", x=80, y=130)["id"]
kn.drawing_dimension(view=top, p1=(-30, -22), p2=(30, -22), offset=22)
kn.drawing_dimension(view=top, p1=(-21, 21), p2=(21, 21), offset=-18)
kn.drawing_dimension(view=top, kind="diameter", center=(0, 0), radius=11, offset=35)
`;

const lesson = {
  title: 'Tolerances and notes',
  desc: 'Fits, limits, surface texture and notes: how exact a part has to be.',
  before: async (you: Reader) => void (await you.script(BEARING_PLATE)),
};

film(import.meta.filename, lesson, async you => {
  const { click, clicks, zoom } = onSheet(you);
  /** On the view: from the middle of the plate. */
  const at = (x: number, y: number): [number, number] => [80 + x, 130 + y];
  async function setTolerance(size: string, type: string) {
    const text = await you.page.waitForSelector(`#dwgSheet text::-p-text(${size})`);
    await text!.click({ button: 'right' });
    await you.choose('Tolerance…');
    await you.fill({ Type: type });
    await you.press('OK');
  }

  await you.say('How tight does the bearing sit in this plate? The drawing has to say so.');
  await you.say('The plate is 60 by 60 by 12 mm. Its drawing has all sizes. Turn the wheel to come closer.');
  await you.workspace('Drawing', 'Bearing plate');
  await zoom(...at(10, 0), 4);
  await you.say('The bearing is 22 mm across. Right-click the size of its bore, and choose Tolerance, Fit.');
  await setTolerance('⌀22', 'Fit (ISO 286)');
  await you.say('H7 is the usual fit for a bearing. Its limits come from the standard.');
  await you.page.hover('#dwgSheet text::-p-text(H7)');
  await you.say(
    'The screws need less care. Right-click the 42, and choose Tolerance, Symmetric: plus or minus 0.1.',
  );
  await setTolerance('42', 'Symmetric (±)');
  await you.say(
    'Surface Texture asks for a smooth wall. Click the bore, then the place of the sign: Ra 1.6.',
  );
  await you.tool('Surface Texture');
  await clicks(...at(-7.78, 7.78), ...at(-46, 18));
  await you.answer('Ra 1.6');
  await you.page.keyboard.press('Escape');
  await you.say('What is true for the whole part goes into a Note. Click its place, and type it.');
  await you.tool('Note');
  await click(...at(45, -15));
  await you.answer('Break all edges 0.3');
  await you.page.keyboard.press('Escape');
  await you.result([353, 144, 620]);
  await you.say('Ask for exactness only where it is needed: each tolerance costs time in the workshop.');
  await you.wait(0.5);
});
