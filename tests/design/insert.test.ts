// Files brought into the running program by its dialogs, and long mesh work done beside the page.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { parseMeshFile } from '../../src/engine/importers';
import { eraseAndFill, stlBytes, triangleCount } from '../../src/engine/meshops';
import { faultyEdges, ringMesh } from '../../src/engine/meshops/samples.test-kit';
import { type Program, startProgram } from '../program';

const whole = ringMesh(220, 70, 1);
/**
 * The scan is the ring with six triangles taken out, and it is this damaged mesh that gets written
 * to the STL file.
 */
const scan = eraseAndFill(whole.pos, whole.idx, new Set([0, 2, 4, 900, 901, 20_000]), false);
/**
 * DXF puts codes and values on alternate lines. The drawings are written here with spaces and
 * split later, which works because no value contains a space. Unit code 1 means inches, and the
 * INSERT names no block, so it cannot be placed.
 */
const SQUARE = `0 SECTION 2 HEADER 9 $INSUNITS 70 1 0 ENDSEC 0 SECTION 2 ENTITIES
  0 LWPOLYLINE 70 1 10 0 20 0 10 1 20 0 10 1 20 1 10 0 20 1 0 INSERT 0 ENDSEC`;
/** Three sides of a rectangle, with thousandths between them. */
const OPEN = `0 SECTION 2 ENTITIES 0 LINE 10 0 20 0 11 50.002 21 0 0 LINE 10 50 20 30.001 11 0 21 30
  0 LINE 10 50 20 0.003 11 50 21 30 0 ENDSEC`;
/** A block, one yard long. */
const YARD = `0 SECTION 2 HEADER 9 $INSUNITS 70 10 0 ENDSEC
  0 SECTION 2 BLOCKS 0 BLOCK 2 pole 10 0 20 0 0 LINE 10 0 20 0 11 1 21 0 0 ENDBLK 0 ENDSEC
  0 SECTION 2 ENTITIES 0 INSERT 2 pole 10 0 20 0 0 ENDSEC 0 EOF`;
/** Two pixels wide and one high. */
const PICTURE = 'R0lGODlhAgABAIAAAP8AAAAAACwAAAAAAgABAAACAgQKADs=';

let program: Program;
beforeAll(async () => {
  // The files are placed in the home folder of the program, where `insert` finds them by name.
  program = await startProgram({
    files: {
      'scan.stl': stlBytes(scan.pos, scan.idx),
      'square.dxf': SQUARE.split(/\s+/).join('\n'),
      'open.dxf': OPEN.split(/\s+/).join('\n'),
      'yard.dxf': YARD.split(/\s+/).join('\n'),
      'logo.gif': Buffer.from(PICTURE, 'base64'),
    },
  });
});
// If the start failed there is no program to stop, and the optional call keeps that first error in
// view.
afterAll(() => program?.stop());

const run = (code: string): Promise<any> => program.page.evaluate(code);

/**
 * Starts a new design, runs `first` in the page, opens the command and types the path into its
 * file dialog. It returns once Enter is pressed, not when the file has been read, so callers wait
 * for a sign of their own.
 */
async function insert(command: string, file: string, first = ''): Promise<void> {
  const { page } = program;
  // The new design has to come before `first`, or a sketch opened there would belong to the old
  // one.
  await program.api('/new', {});
  await run(`${first}; kelderonUI.runCommand('${command}')`);
  await page.waitForSelector('dialog.files input:focus');
  await page.keyboard.type(join(program.home, file));
  await page.keyboard.press('Enter');
}

test('a scan is closed and reduced in the background, and an export waits for it', async () => {
  await insert('insmesh', 'scan.stl');
  await program.page.waitForFunction('__A.result.bodies.length');
  // Fills in and accepts a command in a single evaluation. The task and the status are read in the
  // same turn, before an answer from the background can arrive.
  const apply = (command: string, values: object) =>
    run(`kelderonUI.runCommand('${command}');
      Object.assign(__A.cmd.values, ${JSON.stringify(values)}, { body: [{ kind: 'body', body: __A.features[0].id }] });
      kelderonUI.closeCommand(true);
      [__A.result.waiting?.task.kind, document.getElementById('status').textContent.trim()]`);
  expect(await apply('meshrepair', {})).toEqual(['repair', expect.stringContaining('Repairing the mesh…')]);
  // Nothing waits for the repair here. The reduction is added behind it, and the export below must
  // still write the outcome of both.
  await apply('reduce', { proportion: 10 });
  const path = join(program.home, 'out.stl');
  await program.api('/export', { format: 'stl', path });
  const written = parseMeshFile(readFileSync(path), 'stl');
  // The ring has 2 × 220 × 70 = 30,800 triangles, and a proportion of 10 leaves 3080. No faulty
  // edge means that the holes were closed first.
  expect([triangleCount(written), faultyEdges(written)]).toEqual([3080, 0]);
});

test.each(['step', '3mf'])(
  'a %s file of two parts comes in as one body, and says how to part it',
  async format => {
    // The first box ends at x = 4.5 and the second begins at 17.5, so the two parts do not touch.
    const code = `kn.newDocument(); kn.box(9, 9, 9); kn.box(5, 5, 5, { x: 20, op: 'new' });`;
    const path = join(program.home, `pair-${format}.${format}`);
    await program.api('/run', { lang: 'js', code: `${code} await kn.export(${JSON.stringify(path)})` });
    await insert('insmesh', `pair-${format}.${format}`);
    await program.page.waitForSelector(`.toast::-p-text(pair-${format} has 2 parts)`);
    expect(await run('__A.result.bodies.length')).toBe(1);
  },
);

test('a square of one inch becomes a sketch of 25.4 mm, and the block that stays out is named', async () => {
  await insert('insdxf', 'square.dxf');
  await program.page.waitForSelector('#modal ::-p-text(Left out: 1 block.)');
  await program.page.click('#modal .primary');
  // The end of each line is listed. The polyline is closed, so a fourth line leads back to the
  // origin.
  expect(await run('[__A.features[0].name, ...__A.features[0].entities.map(line => line.b)]')).toEqual([
    'square', [25.4, 0], [25.4, 25.4], [0, 25.4], [0, 0],
  ]); // biome-ignore format: corners
});

test('a block of one yard becomes a sketch of 914.4 mm; 2D drafting keeps the 1, and says that it was a yard', async () => {
  const { page } = program;
  await insert('insdxf', 'yard.dxf');
  await page.waitForSelector('#modal ::-p-text(1 curves found)');
  await page.click('#modal .primary');
  // The line inside the block is 1 long, and 1 yard is 914.4 mm.
  expect(await run('__A.features[0].entities[0].b')).toEqual([914.4, 0]);
  await program.api('/run', {
    lang: 'js',
    code: `await kn.draftingOpen(${JSON.stringify(join(program.home, 'yard.dxf'))})`,
  });
  await page.waitForSelector('.toast::-p-text(yard.dxf is in yards)');
  expect(await run('[__A.draft.units, __A.draft.blocks.pole.ents[0].b]')).toEqual(['mm', [1, 0]]);
});

test('the same square goes into the open sketch, as one step to undo there', async () => {
  await insert('insdxf', 'square.dxf', `__A.sketcher.enter('XZ')`);
  await program.page.waitForSelector('#modal ::-p-text(into the open sketch)');
  await program.page.click('#modal .primary');
  // While the sketch is open its lines belong to the sketcher, so the count of features stays 0.
  // The four new lines come in selected.
  const counts = '[__A.mode, __A.sketcher.ents.length, __A.sketcher.selEnts().length, __A.features.length]';
  expect(await run(counts)).toEqual(['sketch', 4, 4, 0]);
  await run('__A.sketcher.undo()');
  expect(await run(counts)).toEqual(['sketch', 0, 0, 0]);
});

test('ends that nearly meet are joined; those that stay open are counted and marked, also where they are asked for', async () => {
  const { page } = program;
  // Counts the points drawn, not the objects that hold them: two loose ends may share one object.
  // The size of 13 tells these marks from other points.
  const marks = `(() => { let count = 0;
    __V.scene.traverse(part => part.isPoints && part.material.size === 13 && (count += part.geometry.attributes.position.count));
    return count; })()`;
  // The corners at x = 50 miss each other by 0.001 to 0.004 and are joined. What stays open are
  // the ends at [0, 0] and [0, 30], where the fourth side is absent.
  await insert('insdxf', 'open.dxf');
  await page.waitForSelector('#modal ::-p-text(An outline is open: 2 loose ends are marked in the sketch.)');
  await page.click('#modal .primary');
  await page.waitForFunction(`${marks} === 2`);
  // Extrude finds no closed profile to select, and its error has to repeat the reason that the
  // import gave.
  await run(`kelderonUI.runCommand('extrude')`);
  await page.waitForSelector(
    '#dialogError ::-p-text(Select at least one profile. An outline is open: 2 loose ends)',
  );
  await run(`kelderonUI.closeCommand(false); __A.sketcher.enter('XY', __A.features[0])`);
  await page.waitForFunction(`${marks} === 2`);
  // Its last side is drawn: nothing is open any more.
  await run(`__A.sketcher.addLine([0, 30], [0, 0]); __A.sketcher.analyze(); __A.sketcher.render()`);
  await page.waitForFunction(`${marks} === 0`);
  await run('__A.sketcher.exit(true)');
  // 50 × 30 = 1500. One region with this area shows that the small gaps were closed as well. The
  // thousandths are allowed for by a tolerance of half a unit.
  expect(await run('__A.result.sketches[__A.features[0].id].regions.map(region => region.area)')).toEqual([
    expect.closeTo(1500, 0),
  ]);
});

test('a canvas keeps the proportions of its picture, and comes back with the design', async () => {
  await insert('canvas', 'logo.gif');
  await program.page.waitForSelector('#insert-width');
  await program.page.click('#modal .primary');
  // Writes the design out and loads it again, so the sizes read below come from the saved data.
  await run('__T.loadDoc(__T.docJSON())');
  // Width and height of each canvas go into one flat list. Two numbers therefore also mean that
  // loading left a single canvas.
  const drawn = `(() => { const sizes = [];
    __V.world.traverse(part => part.userData.canvas && sizes.push(part.geometry.parameters.width, part.geometry.parameters.height));
    return sizes; })()`;
  // The picture is 2 by 1 pixels, so a width of 100 gives a height of 50.
  expect(await run(drawn)).toEqual([100, 50]);
});
