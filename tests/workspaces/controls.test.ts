// The controls editor and its dialogs, used as a person would.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { onScreen } from '../screen';
import { inWindow, openWindow } from '../window';
import { windowBeside } from '../window-beside';

let page: Page;
const { run, press, type } = inWindow(() => page);
const { see, click } = onScreen(() => page);
/**
 * The line in the open window that says whether its text has mistakes.
 */
const status = () => run('document.querySelector("#modal [role=status]").textContent');
const ok = () => page.click('#modal .primary');
const command = (id: string) => run(`runCommand('${id}')`);
const until = (code: string) => page.waitForFunction(code);

/** A point of the sheet, in the window. */
const at = (x: number, y: number): Promise<[number, number]> =>
  run(`(p => [p.x, p.y])(new DOMPoint(${x}, ${y}).matrixTransform(ctRoot.getScreenCTM()))`);
/**
 * The middle of a cell: columns are 64 apart and rows 80, so cell(0, 3) is the sheet point (294,
 * 70).
 */
const cell = (r: number, c: number) => at(102 + 64 * c, 70 + 80 * r);

async function withControl(key: string) {
  await page.keyboard.down('Control');
  await press(key);
  await page.keyboard.up('Control');
}

beforeAll(async () => {
  page = await openWindow('app/shell/run', 'app/document/undo', 'ui/messages', 'engine/controls/index');
  await command('ct_sample');
  await page.waitForSelector('#ctMode');
  // The closing 0 becomes the result, so that the large object itself is not sent back to the
  // test.
  await run('globalThis.ui = __CT; 0');
});
// Drops the controls of the last test and tells the editor, so that each test starts without
// sheets of an earlier one.
beforeEach(() => run('closeModal(); A.controls = null; ui.designChanged()'));
afterAll(closePages);

test('a rung is drawn, named, dragged and run; a held button is let go with the pointer or the focus', async () => {
  // The lamp is clicked into column 3 but is expected in column 7: an output goes to the end of
  // its rung wherever the click lands.
  for (const [id, c] of [
    ['ct_pbno', 0],
    ['ct_light', 3],
  ] as const) {
    await command(id);
    await page.mouse.click(...(await cell(0, c)));
  }
  // Puts the tool away, so that the double click opens the push button instead of placing another
  // device.
  await press('Escape');
  await page.mouse.click(...(await cell(0, 0)), { count: 2 });
  await page.waitForSelector('#ct-tag:focus');
  await page.keyboard.type('go\n');
  // The mouse still rests on cell 0:0 from the double click, so the drag starts at the button that
  // was just named. Its tag is stored in capitals, GO.
  await page.mouse.down();
  await page.mouse.move(...(await cell(0, 2)));
  await page.mouse.up();
  expect(await run('ui.sheet.cells')).toMatchObject({ '0:2': { tag: 'GO' }, '0:7': { tag: 'PL1' } });

  await page.click('#ctMode');
  // Three ways to lose a release. The lamp must go out while the real mouse button is still down,
  // which is why mouse.up() comes last in each round.
  for (const loss of [
    `ui.el.dispatchEvent(new Event('pointercancel'))`,
    `dispatchEvent(new Event('blur'))`,
    // A move without a button: the release was lost.
    `ctSvg.dispatchEvent(new PointerEvent('pointermove', { bubbles: true }))`,
  ]) {
    await page.mouse.move(...(await cell(0, 2)));
    await page.mouse.down();
    await see('#ctSvg', 'PRESSED');
    await run(loss);
    await until(`!getBit(ui.sim.st, 'PL1')`);
    await page.mouse.up();
  }
  // Escape ends the run, and one undo takes back the drag alone: GO returns from column 2 to
  // column 0 and both devices remain.
  await press('Escape');
  await withControl('z');
  expect(await run('[ui.running, Object.keys(ui.sheet.cells)]')).toEqual([false, ['0:0', '0:7']]);
});

test('a renamed coil leaves its contacts as they are, and says where they stand', async () => {
  await command('ct_sample');
  await page.mouse.click(...(await cell(0, 7)), { count: 2 });
  await page.waitForSelector('#ct-tag:focus');
  await page.keyboard.type('km5\n');
  await see('.toast', 'M1 is still asked for in Sheet 1');
  // Only the coil changes its tag. The contact in 1:1 still asks for M1, which now has no coil,
  // and the message names its sheet.
  expect(await run('[ui.sheet.cells["0:7"].tag, ui.sheet.cells["1:1"].tag]')).toEqual(['KM5', 'M1']);
});

test('Erase takes the branch wire that is aimed at, not the device beside it; a double click places once', async () => {
  await command('ct_sample');
  await command('ct_erase');
  // The border between columns 0 and 1 is at x = 134, halfway between 102 and 166. The click lands
  // 1 beside it, within reach of both the wire and a device; all 7 devices must remain and one
  // link must go.
  await page.mouse.click(...(await at(135, 95)));
  expect(await run('[ui.sheet.links, Object.keys(ui.sheet.cells).length]')).toEqual([[{ r: 0, b: 2 }], 7]);
  await command('fb_new');
  await command('ct_pbno');
  // A ladder tool chosen on a function block sheet must say so and leave the kind of the sheet
  // alone.
  await see('.toast', 'This tool draws on ladder sheets');
  expect(await run('ui.sheet.kind')).toBe('fbd');
  await run('ui.open(ui.proj.sheets[0])');
  // The first click of the pair places PB3, and the second opens its tag field.
  await page.mouse.click(...(await cell(0, 5)), { count: 2 });
  await page.waitForSelector('#ct-tag:focus');
  expect(await run('ui.selected().tag')).toBe('PB3');
  await press('Escape', 'Escape');
});

test('the meter reads the control voltage of the drawing, and an input is switched in the tag window', async () => {
  await run(`ui.sheet.cells = { '0:0': { type: 'pbno', tag: 'GO' }, '0:7': { type: 'coil', tag: 'K1' } }; 0`);
  await command('ct_props');
  await type('#ct-voltage', '24 VDC\n');
  for (const id of ['ct_meter', 'ct_tags']) await command(id);
  // The coil is centred at x = 550 and a cell is 64 wide, so 518 and 582 are its two sides and the
  // meter reads the voltage across it.
  for (const x of [518, 582]) await page.mouse.click(...(await at(x, 70)));
  await see('#ctMeter output', '0 V DC');
  // Switching GO on closes the only contact of the rung, so the full control voltage then stands
  // across K1.
  await page.click('#ctTags button.bit');
  await see('#ctMeter output', '24 V DC');
  await see('#ctTags span.bit.on', '1');
  await command('ct_tags');
});

test('typing goes to the routine on show, also after a new routine or an undo under the caret', async () => {
  // The first sheet is a ladder and is skipped. Only the last line counts, since a new routine
  // already has a line above the one typed.
  const lastLines = () => run(`ui.proj.sheets.slice(1).map(sheet => sheet.code.split('\\n').at(-1))`);
  // Nothing is clicked between the command and the typing, so the caret must already be in the new
  // routine.
  for (const line of ['A:=1;', 'B:=2;']) {
    await command('ct_newst');
    await page.keyboard.type(line);
  }
  expect(await lastLines()).toEqual(['A:=1;', 'B:=2;']);
  // Takes back 'B:=2;' but leaves its routine on show. The next keys must reach that same routine,
  // with the caret still in it.
  await run('undo()');
  await page.keyboard.type('C:=');
  await see('#ctST [role=status]', 'Line 2: ');
  expect(await lastLines()).toEqual(['A:=1;', 'C:=']);
  // The first undo removes 'C:=' and the second the routine that held it, which leaves only the
  // first routine.
  await run('undo(); undo()');
  expect(await lastLines()).toEqual(['A:=1;']);
});

test('Control with Z brings no text of one routine into another', async () => {
  const texts = () => run(`ui.proj.sheets.slice(1).map(sheet => sheet.code.split('\\n').at(-1))`);
  for (const line of ['A := 1;', 'B := 2;']) {
    await command('ct_newst');
    await page.keyboard.type(line);
  }
  // The first routine is emptied by keys, which gives the text field something to undo, and then
  // the other routine is shown. Control with Z there must neither bring the deleted text into it
  // nor refill the first.
  await run('ui.show(ui.proj.sheets[1])');
  await withControl('a');
  await press('Delete');
  await run('ui.show(ui.proj.sheets[2])');
  await withControl('z');
  expect(await texts()).toEqual(['', 'B := 2;']);
});

test('Control with Z in a window takes back what was typed there, and nothing behind it', async () => {
  // A missing input gives undefined, which arrives here as null because the array crosses as JSON.
  const texts = () =>
    run(`[ui.sheet.code.split('\\n').at(-1), document.querySelector('#modal input')?.value]`);
  await command('ct_newst');
  await page.keyboard.type('N := 120;');
  // This window has no text field, so the keys could easily fall through to the routine behind it.
  await command('ct_bom');
  await withControl('z');
  expect(await texts()).toEqual(['N := 120;', null]);

  await command('ct_props');
  await page.focus('#modal input');
  // The window selects its first text a moment after it opens.
  await page.waitForFunction(
    `document.querySelector('#modal input').selectionEnd > document.querySelector('#modal input').selectionStart`,
  );
  // Replaces the selected title. Typed before the selection was made, the digits could be selected
  // and overwritten themselves.
  await page.keyboard.type('25');
  expect(await texts()).toEqual(['N := 120;', '25']);
  // The first undo restores 'Control panel'. The second finds nothing more to take back in the
  // window and must still not reach the routine.
  await withControl('z');
  await withControl('z');
  expect(await texts()).toEqual(['N := 120;', 'Control panel']);
  await press('Escape');

  // This window leaves what is behind it open for work.
  await command('scripts');
  await (await page.waitForSelector('#scripts textarea'))!.focus();
  // One typed sign and two undos: the second has nothing left in the script text and must leave
  // the routine alone, although this window does not block it.
  await page.keyboard.type('#');
  await withControl('z');
  await withControl('z');
  expect((await texts())[0]).toBe('N := 120;');
  await page.click('#scripts [title=Close]');
  // With the focus back in the routine, the same keys must work there again.
  await page.focus('#ctST textarea');
  await withControl('z');
  expect((await texts())[0]).not.toBe('N := 120;');
});

test('the tag window keeps what is typed while the values run on', async () => {
  // N changes with every scan, so the tag window keeps refreshing while a value is being typed.
  await run(`ui.addSheet({ ...newSTSheet(), code: 'N := N + 1; TWICE := 2 * SP;' }); ui.startSim()`);
  await click('#tree .pill', 'Controller Tags');
  await page.click('#ctTags [aria-label=SP]', { count: 3 });
  await page.keyboard.type('2');
  // The scan count is read first and written into the condition, so this waits for more than two
  // further scans in the middle of the number. If a refresh replaced the field, the 2 would be
  // lost; kept, the entry becomes 21 and TWICE 42.
  await until(`ui.sim.st.scans > ${await run('ui.sim.st.scans')} + 2`);
  await page.keyboard.type('1\n');
  await until(`document.querySelector('#ctTags [aria-label=TWICE]').value === '42'`);
  // The program writes over a typed value, though no other tag changes.
  await run(`ui.sheet.code = 'TWICE := 2 * SP;'; ui.tickNow()`);
  await page.click('#ctTags [aria-label=TWICE]', { count: 3 });
  await page.keyboard.type('5\n');
  await until(`document.querySelector('#ctTags [aria-label=TWICE]').value === '42'`);
  await command('ct_tags');
});

test('addresses that do not fit are counted, and a sheet is not cut short above its devices', async () => {
  // Ten push buttons go into column 0 of rows 0 to 9, and five solenoids into column 7 of rows 10
  // to 14.
  await run(
    `for (let r = 0; r < 15; r++) ui.sheet.cells[r + (r < 10 ? ':0' : ':7')] = newDevice(ui.proj, r < 10 ? 'pbno' : 'sol')`,
  );
  await command('ct_io');
  await page.select('#ct-scheme', 'easy');
  await ok();
  // The scheme has 8 inputs and 4 outputs, so 2 of the 10 inputs and 1 of the 5 outputs are left
  // over.
  await see('.toast', "Assigned 10 inputs and 5 outputs — 3 didn't fit");
  // An address given by hand beyond the range is still counted, which makes 9 of 8.
  await run(`ui.sheet.cells['8:0'].addr = 'I9'; ui.refresh()`);
  await see('#tree .pill', '9 of 8 usedtoo many');
  await command('ct_props');
  await page.select('#ct-rows', '10');
  await ok();
  await see('.toast', 'Some devices sit below line 109');
  expect(await run('[modalOpen(), ui.sheet.rows]')).toEqual([true, 20]);
});

test('every sheet is printed on a page, from a window in which no script runs', async () => {
  // The name would close the title and start a script if it were put into the printed page
  // unescaped.
  await run(`ui.proj.name = '</title><script>parent.ran = true</script>'; 0`);
  for (const id of ['ct_sample', 'ct_newst', 'fb_new', 'sf_new', 'ct_print']) await command(id);
  const popup = await windowBeside(page, /print\.html/);
  // An empty srcdoc counts as not ready, so this waits until the page has been filled in.
  const frame = await popup.waitForFunction(() => document.querySelector('iframe')?.srcdoc);
  const printed = String(await frame.jsonValue());
  // One page each for the ladder, the text routine, the function blocks and the step sequence.
  expect([printed.match(/class="sheet"/g)!.length, printed.includes('<script')]).toEqual([4, false]);
});

test('a data text is stored only when it has no mistakes', async () => {
  await command('ct_data');
  expect(await status()).toBe('✓ No mistakes. 1 type, 3 variables.');
  await page.click('#ct-data');
  // Tab has to be typed into the text and not move the focus, or the question mark would miss the
  // field.
  await press('Tab', '?');
  await ok();
  // A refused OK shows the line of the mistake and adds no undo step.
  expect([await status(), await run('ui.history.steps()[0]')]).toEqual([
    expect.stringMatching(/^Line \d+: /),
    0,
  ]);
  await page.focus('#ct-data');
  // Removes only the question mark. The tab that stays is no mistake, so this time OK stores the
  // text.
  await press('Backspace');
  await ok();
  expect(await run('dataOf(ui.proj).vars.size')).toBe(3);
});

test('a step and a block take what is typed', async () => {
  await command('sf_new');
  await page.mouse.click(...(await at(200, 240)), { count: 2 });
  await page.waitForSelector('#sf-name:focus');
  // The name is stored as an identifier: capitals, with the space turned into an underscore.
  await page.keyboard.type('fill tank');
  await press('Enter');
  expect(await run('ui.sheet.steps[1].name')).toBe('FILL_TANK');

  await command('fb_ton');
  await page.mouse.click(...(await at(300, 200)));
  await press('Enter');
  await page.waitForSelector('#fb-1:focus');
  // The time is stored as the plain number 250 under its input, 1, and the click on #fb-0 negates
  // input 0.
  await page.keyboard.type('250 ms');
  await page.click('#fb-0');
  await ok();
  expect(await run('ui.sheet.blocks[0]')).toMatchObject({ neg: [0], def: { 1: 250 } });
});

test('an imported program is added and reported', async () => {
  await run(
    `__ctImportL5X('<Routine Name="R"><Rung><Text>OTE(A)</Text></Rung><Rung><Text>X()</Text></Rung></Routine>')`,
  );
  expect(await run('document.querySelector("#modal").innerText')).toContain(
    '1 of 2 rungs drawn on 1 ladder sheet.',
  );
  expect(await run('[ui.sheet.start, ui.proj.sheets.includes(ui.sheet)]')).toEqual([200, true]);
});
