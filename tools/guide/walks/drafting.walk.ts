import { expect } from 'vitest';
import { walk } from '../reader';

walk('drafting', async you => {
  const click = async (x: number, y: number) =>
    you.page.mouse.click(
      ...((await you.run(`{ const { left, top } = document.querySelector('.draft').getBoundingClientRect();
        const [x, y] = __DRAFT.view.toPixel([${x}, ${y}]); [left + x, top + y] }`)) as [number, number]),
    );
  await you.workspace('2D Drafting (DWG)');
  await you.see('.draft-prompt', 'Command:');
  await you.type('REC 0,0 @140,90 C 70,45 28 C 15,15 5 AR ');
  await click(20, 15);
  await you.type('\nR 2 2 60 110 H 30,45 \nDLI 0,0 140,0 70,-12 DDI ');
  await click(98, 45);
  await click(-12, 70);
  await you.type('Z \n');
  expect((await you.run('A.draft.ents')).length).toBe(9);
  await you.picture('drafting');
  await you.tool('Save As DWG');
  await you.press('Save');
  await you.chooseFile('gasket.dwg');
  await you.see('.toast', 'DWG saved');
});
