// A design at work in its project folder: the data panel, history, a second window, configurations.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { passHome } from '../pass-home';
import { type Program, startProgram } from '../program';
import { PATIENCE } from '../patience';
import { windowBeside } from '../window-beside';

/**
 * The last test replaces both of these. The helpers read them when they are called, so they follow
 * the change.
 */
let program: Program;
let page: Page;

const MARKUP = '<img src=x onerror=alert(1)>';
/**
 * The files are in place before the program starts. The empty text file is there for its path,
 * which brings the folders Gears and Inner into being.
 */
const files = {
  'Parts/Gears/Inner/x.txt': '',
  'Parts/Foreign.kelderon': JSON.stringify({ app: 'Kelderon', thumb: 'http://example.com/seen.png' }),
  'Parts/.kelderon-share/locks/Foreign.kelderon.json': JSON.stringify({
    session: 's',
    file: 'Foreign.kelderon',
    name: MARKUP,
    beat: 9e12,
  }),
};

beforeAll(async () => {
  program = await startProgram({ files, dataPanel: true });
  ({ page } = program);
});
// If the start itself failed there is no program to stop, and that first error should be the one
// reported.
afterAll(() => program?.stop());

const script = async (code: string) => (await program.api('/run', { code, lang: 'js' })).result;
const inParts = (...names: string[]) => join(program.home, 'Parts', ...names);
/**
 * The ending keeps members.json and the .kelderon-share folder out of the list.
 */
const designs = () => readdirSync(inParts()).filter(name => name.endsWith('.kelderon'));
const texts = (selector: string, on = page) =>
  on.$$eval(selector, all => all.map(one => one.textContent!.trim()));
/**
 * Quoting the text as JSON lets it hold brackets and quotation marks without breaking the
 * selector. The call waits for the text, so it also serves as a check that the text appears.
 */
const shown = (within: string, text: string, on = page) =>
  on.waitForSelector(`${within} ::-p-text(${JSON.stringify(text)})`);
const click = async (within: string, text: string, count = 1) =>
  (await shown(within, text))!.click({ count });
/**
 * The title carries a dot while there are unsaved changes, so its absence marks the end of a save.
 */
const saved = () =>
  page.waitForFunction(() => !document.getElementById('docTitle')!.textContent!.includes('•'));
/**
 * The script's answer is an object of its own, whose result holds the list of body sizes along the
 * first axis.
 */
const widths = async () => (await script('return kn.bodies().map(body => body.size[0])')).result;

/**
 * This only presses the keys. A caller that needs the file on disk has to wait for saved() as
 * well.
 */
async function save(): Promise<void> {
  await page.keyboard.down('Control');
  await page.keyboard.press('s');
  await page.keyboard.up('Control');
}

/**
 * Typing waits for the focus, since earlier keys would go to the window and act as shortcuts. Text
 * that is selected in the input is replaced.
 */
async function answer(text: string): Promise<void> {
  await page.waitForSelector(':is(#modal, dialog) input:focus');
  await page.keyboard.type(text);
  await page.keyboard.press('Enter');
}

// The tests of this file share one program and build on each other's state, so their order
// matters. This one ends back at the top of the project.
test('folders are made inside the project and entered one at a time; what others wrote stays text', async () => {
  await shown('#datalist', `${MARKUP} is editing`);
  expect(await page.$$('#datalist img')).toEqual([]);
  await click('#datapanel', 'New Folder');
  // A name that would lead out of the folder is refused, while a:b only loses its colon and
  // becomes ab.
  await answer('..');
  await shown('#toasts', 'cannot be named');
  await click('#datapanel', 'New Folder');
  await answer('a:b');
  await shown('#datalist', 'ab');
  expect(existsSync(inParts('ab'))).toBe(true);

  // The second click comes when another folder lies under the pointer.
  const { x, y } = (await (await shown('#datalist', 'Gears'))!.boundingBox())!;
  // The position is measured once and kept. After the first click Inner may lie there, and the
  // second press counts as part of a double click, which must not enter it. The path therefore
  // still ends at Gears.
  await page.mouse.click(x + 9, y + 9);
  await shown('#datalist', 'Inner');
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  // A visit to the other tab and back must not lose the folder that was open.
  await click('#datapanel', 'People');
  await click('#datapanel .tabs', 'Data');
  await shown('#datalist', 'Inner');
  expect(await texts('#crumbs > span')).toEqual(['Gears']);
  await click('#crumbs', 'Default Project');
});

test('a restored save goes on from the newest, without a copy', async () => {
  // The boxes lie at different places, so the three saves hold one, two and three of them. Only
  // the first save asks for a name, as the design has no file before that.
  for (const width of [10, 20, 30]) {
    await script(`kn.box(${width}, 5, 5, { y: ${width} })`);
    await save();
    if (width === 10) await answer('Bracket');
    await saved();
  }
  const history = async () => {
    await page.click('#filebutton');
    await click('.menu', 'History…');
    await page.waitForSelector('.versions li');
    return page.$$('.versions li');
  };
  // The second entry is the version with two boxes, because the list begins with the newest.
  await (await (await history())[1].$('::-p-text(Restore)'))!.click();
  await shown('#toasts', 'Restored the version');
  await save();
  await saved();
  const { features } = JSON.parse(readFileSync(inParts('Bracket.kelderon'), 'utf8'));
  // The file holds the two restored boxes. Three saves and the one after restoring make four
  // versions, and no second Bracket file has appeared.
  expect([features.length, designs(), (await history()).length]).toEqual([
    2,
    ['Bracket.kelderon', 'Foreign.kelderon'],
    4,
  ]);
  await page.keyboard.press('Escape');
});

test('the sketch of a second window outlives the heartbeat that finds the design free', async () => {
  // Waiting for the new window has to begin before it is opened, or its appearance could be
  // missed.
  const opened = windowBeside(page);
  await page.evaluate(() => void kelderonHost!.openWindow(null));
  const second = await opened;
  await second.waitForSelector('body.ready');
  await passHome(second);
  // The heartbeat, at once instead of after half a minute.
  await second.evaluate(
    `{ const real = setInterval; setInterval = (act, ms) => { if (ms === 30000) globalThis.beat = act; return real(act, ms); }; }`,
  );
  // The wrapper above catches only timers that are set after it, so the design is opened from here
  // on.
  await (await shown('#datalist', 'Bracket', second))!.click();
  await shown('#sharebar', 'has this design open', second);
  await second.click('#panels .tool[data-id=sketch]');
  await second.evaluate(`__A.sketcher.choosePlane('XY')`);
  // Closing the design in the first window gives up its lock. The heartbeat is called only after
  // the lock file has gone, so that it does find the design free.
  await page.click('#doctab button');
  await vi.waitUntil(() => !existsSync(inParts('.kelderon-share/locks/Bracket.kelderon.json')), PATIENCE);
  await second.evaluate('beat()');
  // The sketch is still in progress, and the bar offers a choice instead of reloading over the
  // user's work.
  expect([await second.evaluate('__A.mode'), await texts('#sharebar button', second)]).toEqual([
    'sketch',
    ['Save a copy', 'Reload and edit'],
  ]);
  await second.close();
});

test('a cell of an inactive row changes no model and takes the keys typed into it', async () => {
  await script(
    `kn.newDocument(); kn.userParam('w', 10); kn.setParam(kn.box(1, 5, 5), 'exprs', { 'size.0': 'w' }); kn.configure({ Small: { w: 10 }, Large: { w: 20 } })`,
  );
  await page.evaluate(`kelderonUI.runCommand('config')`);
  const cell = '#configtable tr:nth-child(2) input[aria-label=w]';
  // Three clicks select the whole value, so the e replaces 20 instead of joining it.
  await page.click(cell, { count: 3 });
  await page.keyboard.type('e');
  // Outside an input this key would start Extrude, so a hidden dialog shows that the cell kept it.
  expect(await page.$eval('#dialog', dialog => (dialog as HTMLElement).hidden)).toBe(true);
  // A rebuild in the middle of typing draws the table again.
  await script('kn.userParam("e", 25)');
  // The text becomes e*2 only if the cell drawn anew still has the focus, the unfinished e and the
  // caret behind it.
  await page.keyboard.type('*2');
  await page.keyboard.press('Enter');
  // Small is still the active row with w at 10. Once Large is chosen, its e*2 is worked out as 25
  // times 2.
  expect(await widths()).toEqual([10]);
  await page.click('#configtable tr:nth-child(2) [type=radio]');
  expect(await widths()).toEqual([50]);
});

// This goes on with the table of the test before, where Large is active and 50 wide.
test('rows and columns are added and removed, and the active configuration stays the active one', async () => {
  await click('#configtable', '+ Column');
  await click('.menu', 'Visibility');
  await click('.menu', 'Body1');
  await click('#configtable', 'Duplicate');
  await page.select('#configtable tr:nth-child(3) select', 'Hidden');
  // Emptying the name and confirming leaves Small as it was, so a row cannot end up nameless.
  await page.click('#configtable tr:nth-child(1) input[aria-label=Configuration]', { count: 3 });
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Enter');
  const names = () =>
    page.$$eval('#configtable [aria-label=Configuration]', all =>
      all.map(one => (one as HTMLInputElement).value),
    );
  expect(await names()).toEqual(['Small', 'Large', 'Large copy']);
  await click('#configtable', '− Row');
  // Small is gone, yet the width is still 50: the active row is followed by what it is, not by its
  // position, which has moved up by one.
  expect([await widths(), (await script('return kn.configTable()')).result]).toEqual([
    [50],
    '"Configuration","w","Body1"\n"Large","e*2","Visible"\n"Large copy","e*2","Hidden"',
  ]);
});

test('a new name is the one on the account button and among the members', async () => {
  await click('#datapanel .tabs', 'People');
  await click('#datalist', 'Change');
  await page.click('#personname', { count: 3 });
  // The old name is selected by the three clicks before, so what is typed takes its place.
  await answer('Ann Lee');
  await shown('#datalist', 'Ann Lee (you)');
  const { members } = JSON.parse(readFileSync(inParts('members.json'), 'utf8'));
  expect([members, await texts('#account, #hub')]).toEqual([
    [{ name: 'Ann Lee', email: '', role: 'Owner' }],
    ["Ann's Spot", 'AL'],
  ]);
});

test('a set of a face and an edge lights up again after a restart', async () => {
  await page.evaluate(`{ const [body] = __V.bodies; const [{ id, mid }] = body.edges; __V.setView('home');
    __A.selection = [{ kind: 'edge', body: body.key, id, mid }, { kind: 'face', body: body.key, faceId: 0, point: [1, 1, 5] }]; }`);
  await (await shown('#tree', 'Bodies'))!.click({ button: 'right' });
  await click('.menu', 'Create Selection Set');
  await answer('Seat');
  await script(`await kn.save(${JSON.stringify(inParts('Seat.kelderon'))})`);
  // Stopping hands back the folder, and the next start works on the same files. The lock must be
  // gone by then, or the design would seem to be open elsewhere.
  const folder = await program.stop(true);
  expect(existsSync(inParts('.kelderon-share/locks/Seat.kelderon.json'))).toBe(false);

  // Assigning the outer variables points the helpers and the final clean-up at the new program.
  program = await startProgram({ folder, args: ['{home}/Parts/Seat.kelderon'] });
  ({ page } = program);
  await page.click('::-p-xpath(//*[@class="trow"][contains(., "Selection Sets")]/button)');
  await click('#tree', 'Seat (2)');
  // Both items are found again in the rebuilt model, in their old order, and each has its mark in
  // the view.
  expect(await page.evaluate('[__A.selection.map(item => item.kind), __V.overlay.children.length]')).toEqual([
    ['edge', 'face'],
    2,
  ]);
});
