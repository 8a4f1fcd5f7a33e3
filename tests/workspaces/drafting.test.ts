// The drafting board in the built program: typed, painted, saved, opened, and sent to a sketch.
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { onScreen } from '../screen';
import { asUser } from '../user';

/** An arc without a radius, a solid, a wall and a line. */
const WORN =
  '0 SECTION 2 ENTITIES 0 ARC 40 0 0 3DSOLID 8 0 0 MLINE 11 0 21 0 11 5 21 0 0 LINE 10 0 20 0 11 1 21 1 0 ENDSEC 0 EOF'.replaceAll(
    ' ',
    '\n',
  );

let program: Program;
const { script, run, command, press, said } = asUser(() => program);
const { see } = onScreen(() => program.page);

beforeAll(async () => {
  // Both files are written into the home folder of the program. One is cut off after its version
  // mark, and the other holds objects that cannot come in as they are.
  program = await startProgram({ files: { 'broken.dwg': 'AC1015 and no more', 'worn.dxf': WORN } });
});
afterAll(() => program?.stop());

test('an entry switches to the board, and a typed hatch leaves its hole unfilled', async () => {
  await command('df_rect');
  await see('.draft-prompt', 'RECTANG Specify first corner');
  // A fixed count: adding or removing a df_ command means changing this number.
  expect(await run(`[...__T.cmds().keys()].filter(id => id.startsWith('df_')).length`)).toBe(53);
  // A space ends each entry, as Enter would. The hatch point 5,5 lies between the two rectangles,
  // so the inner one is the hole. The last entry starts ERASE, which shows that the hatch has been
  // finished.
  await program.page.keyboard.type('0,0 @100,100 rec 25,25 75,75 h p solid 5,5  e ');
  await see('.draft-prompt', 'ERASE');
  await program.page.keyboard.press('Escape');
  // Sets a scale of 4 pixels per unit and deletes the two rectangles, which are the oldest
  // objects, so that only the hatch is counted. after() then brings the board up to date.
  await run(
    'Object.assign(__DRAFT.view, { cx: 50, cy: 50, s: 4 }); __DRAFT.del(__DRAFT.D.ents.slice(0, 2)); __DRAFT.after()',
  );
  // Waits for a frame, then looks at every fourth byte from the third on, which is the blue of
  // each pixel. Dividing by the square of the pixel ratio makes the count the same on a dense
  // screen.
  const white = await run(`new Promise(requestAnimationFrame).then(() => {
    const canvas = document.querySelector('.draft canvas');
    const { data } = canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height);
    return data.filter((byte, i) => i % 4 === 2 && byte > 140).length / devicePixelRatio ** 2;
  })`);
  // The hatch covers 100² - 50² = 7500 square units, and 16 pixels each make 120,000. A filled
  // hole would give 160,000, far outside the 1 % allowed.
  expect(Math.abs(white / 120_000 - 1)).toBeLessThan(0.01);
});

test('files come and go through the worker, and a damaged one leaves drawing and undo steps', async () => {
  // JSON.stringify quotes the path for use inside code, which also keeps the backslashes of a
  // Windows path.
  const path = (name: string) => JSON.stringify(join(program.home, name));
  // The wall and the line come in, the wall in a simpler form. The arc has no radius and is
  // skipped along with the solid.
  expect(await script(`return await kn.draftingOpen(${path('worn.dxf')})`)).toMatchObject({
    objects: 2,
    skipped: { ARC: 1, '3DSOLID': 1 },
    simpler: { MLINE: 1 },
  });
  await said('Came in simpler: 1 MLINE (one thin line each)');
  await script(`kn.draftingClear(); await kn.drafting('UN in C 0,0 1 DLI 0,0 1,0 0,5')`);
  await expect(script(`await kn.draftingOpen(${path('broken.dwg')})`)).rejects.toThrow('broken.dwg');
  // The failed opening must change neither the two objects nor the one undo step that the typed
  // entries made.
  expect(await run('[__A.draft.ents.length, __DRAFT.hist.length]')).toEqual([2, 1]);
  // Each format is written and read back in turn, so the DWG is made from what came out of the
  // DXF.
  for (const name of ['plan.dxf', 'plan.dwg']) {
    await script(`await kn.draftingSave(${path(name)}); await kn.draftingOpen(${path(name)})`);
    expect(await run('__A.draft.ents')).toMatchObject([{ r: 1 }, { k: 'lin', p2: [1, 0] }]);
  }
  await command('df_tosketch');
  await press('OK');
  await said('Sketch made from the drawing');
  // The drawing is in inches and the sketch in millimetres, so the radius of 1 becomes 25.4. The
  // name comes from the file opened last.
  expect(await run('__A.features')).toMatchObject([{ name: 'plan 1', entities: [{ r: 25.4 }] }]);
});

test('what is drawn while a file is being opened is not replaced without a question', async () => {
  await script('kn.draftingClear()');
  // The board is empty when the file is dropped, and the circle is added only once the status says
  // that the file is being opened. The loop yields with setTimeout on each turn so that the
  // opening can go on.
  await run(`(async () => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([${JSON.stringify(WORN)}], 'worn.dxf'));
    dispatchEvent(new DragEvent('drop', { dataTransfer }));
    while (!document.getElementById('status').textContent.includes("Opening worn.dxf")) await new Promise(next => setTimeout(next));
    __DRAFT.add({ t: 'circle', c: [0, 0], r: 7 });
    __DRAFT.after();
  })()`);
  await see('#modal', 'in place of the 2D drawing');
  // Refusing must keep the circle and bring in nothing from the file.
  await press('Cancel');
  expect(await run('__A.draft.ents')).toMatchObject([{ r: 7 }]);
});

test('a script draws on the layer that it names, whatever signs the name holds', async () => {
  // The slash is stored as an underscore, yet a line that names the layer with the slash must
  // still land on it. 'Doors' was never made, so the first line that names it creates it with
  // colour 7.
  const drawn =
    await script(`kn.draftingClear(); kn.draftingLayer('Wall/inner', { color: 5, current: false });
    for (const layer of ['Wall/inner', 'Doors']) kn.draftingAdd({ t: 'line', a: [0, 0], b: [9, 4], layer });
    return [kn.draftingEntities().map(e => e.layer), kn.draftingLayers().map(l => [l.name, l.color])]`);
  expect(drawn).toEqual([
    ['Wall_inner', 'Doors'],
    [
      ['0', 7],
      ['Wall_inner', 5],
      ['Doors', 7],
    ],
  ]);
});

test('Control with S saves the text that is being typed, too', async () => {
  await script('kn.newDocument()');
  await command('df_text');
  const { keyboard } = program.page;
  // Gives the insertion point and accepts the next two prompts as they stand, after which the text
  // field opens.
  await keyboard.type('0,0\n\n\n');
  await program.page.waitForSelector('.draft-text:focus');
  await keyboard.type('Spare part');
  await keyboard.down('Control');
  // The text has not been ended by the user here, so saving must first turn it into an object; the
  // check below finds it while the file window is already open.
  await keyboard.press('s');
  await keyboard.up('Control');
  await program.page.waitForSelector('dialog.files input:focus');
  expect(await run('__A.draft.ents')).toMatchObject([{ s: 'Spare part' }]);
});
