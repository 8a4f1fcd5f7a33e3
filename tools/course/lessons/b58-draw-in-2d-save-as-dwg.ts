import { film } from '../film';

const lesson = {
  title: 'Draw in 2D, save as DWG',
  desc: 'Type a gasket on the drafting board, hatch and dimension it, and save it as DWG.',
};

film(import.meta.filename, lesson, async you => {
  const click = async (x: number, y: number) =>
    you.page.mouse.click(
      ...((await you.run(`{ const { left, top } = document.querySelector('.draft').getBoundingClientRect();
        const [x, y] = __DRAFT.view.toPixel([${x}, ${y}]); [left + x, top + y] }`)) as [number, number]),
    );
  await you.say('For a flat gasket you need no model. Draw it as on a drawing board.');
  await you.say(
    'Choose the workspace 2D Drafting. For a rectangle, type REC. Press Enter after all that you type.',
  );
  await you.workspace('2D Drafting (DWG)');
  await you.see('.draft-prompt', 'Command:');
  await you.type('REC\n');
  await you.say('Type 0,0 for one corner, and @140,90 for the other: 140 mm to the right of it, and 90 up.');
  await you.type('0,0\n@140,90\n');
  await you.say('C is a circle. For the pipe, type 70,45 as its centre, and 28 as its radius.');
  await you.type('C\n70,45\n28\n');
  await you.say('Another one is for a bolt: its centre is 15,15, and its radius 5.');
  await you.type('C\n15,15\n5\n');
  await you.say('AR is Array. Click the hole, and press Enter. R is for rows: 2 by 2, 60 and 110 mm apart.');
  await you.type('AR\n');
  await click(20, 15);
  await you.type('\nR\n2\n2\n60\n110\n');
  await you.say('H is Hatch. Click the gasket beside its holes, and press Enter.');
  await you.type('H\n');
  await click(30, 45);
  await you.type('\n');
  await you.say('Type Z, and press Enter twice: you see all of it.');
  await you.type('Z\n\n');
  await you.say('Then the sizes. Type DLI, and click two corners, and the place for the number.');
  await you.type('DLI\n');
  await click(0, 0);
  await click(140, 0);
  await click(70, -12);
  await you.say('DDI is for circles. Click the large one, and the place for its number.');
  await you.type('DDI\n');
  await click(98, 45);
  await click(152, 70);
  await you.type('Z\n\n');
  await you.page.mouse.move(1120, 300);
  await you.result([461, 135, 630]);
  await you.say('Save As DWG writes a file that other drafting programs open.');
  await you.tool('Save As DWG');
  await you.press('Save');
  await you.chooseFile('gasket.dwg');
  await you.see('.toast', 'DWG saved');
  await you.wait(1);
});
