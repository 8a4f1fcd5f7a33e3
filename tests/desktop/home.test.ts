// A user's first visits: the home screen, new designs, tutorials and preferences.
import type { HTTPRequest, KeyInput, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { onScreen } from '../screen';

const HOSTILE = '<img src=x onerror=alert(1)>';
const design = (more: object) => JSON.stringify({ app: 'Kelderon', features: [], ...more });

let program: Program;
let page: Page;
const { click, texts, see, reload } = onScreen(() => page);
const run = (code: string): Promise<any> => page.evaluate(code);
const atHome = () => run('!document.getElementById("home").hidden');

beforeAll(async () => {
  program = await startProgram({
    homeScreen: true,
    args: ['{home}/Parts/damaged.kelderon'],
    files: {
      [`Parts/${HOSTILE}.kelderon`]: design({ thumb: 'http://kelderon.localhost/icon.png' }),
      'Parts/plc.kelderon': design({ controls: { sheets: [{ rungs: [] }] } }),
      'Parts/damaged.kelderon': '{}',
      'Parts/Gears/cog.kelderon': design({}),
    },
  });
  ({ page } = program);
});
afterAll(() => program?.stop());

test('starts at home when the design it was given is damaged, and lists names as text', async () => {
  expect(await run('__A.notes.join()')).toMatch(/^Could not open .*damaged.kelderon: Not a Kelderon file/);
  await see('.design .name', HOSTILE);
  expect(await texts('.design .name')).toHaveLength(3);
  expect(await page.$$('.design img')).toEqual([]);
  await see('.welcome', new URL(program.url).host);
  await click('.design', 'damaged', 2);
  await see('.toast.error', 'Could not open: Not a Kelderon file');
  expect(await atHome()).toBe(true);
  await click('#home nav button', 'Projects');
  await see('.samples button', 'Default Project3 designs');
  await see('.samples button', 'GearsFolder');
  await page.type('.banner input', 'PLC\n');
  await page.waitForFunction('document.querySelectorAll(".design").length === 1');
});

test('asks before a new part replaces a changed PLC program, and gives it the chosen units', async () => {
  await click('.design', 'plc', 2);
  await page.waitForSelector('#home[hidden]');
  await run('__A.dirty = true');
  await page.click('#homebutton');
  const newPart = async () => {
    await click('#home .btn', 'New…');
    await click('.tile', 'Part Design');
    await page.click('.unitsystem .choice');
    await page.keyboard.press('Enter');
    await page.keyboard.press('Escape'); // only the list goes
    await page.click('.unitsystem .choice');
    await click('.unitsystem .item', 'inch (in), ouncemass');
    await page.click('[title="Sheet Metal Part"]');
    await page.keyboard.press('Enter');
    await see('.mbody', 'Start a new design? Unsaved changes to the current design will be lost.');
  };
  await newPart();
  await page.keyboard.press('Escape');
  expect(await run('[__A.docName, JSON.parse(__T.docJSON()).controls.sheets.length]')).toEqual(['plc', 1]);
  await newPart();
  await click('.mfoot .btn', 'Discard changes');
  await see('.tab[aria-selected=true]', 'SHEET METAL');
  expect(await run('[__A.units, __A.massUnit, __A.designType, __A.path]')).toEqual([
    'in',
    'oz',
    'part',
    null,
  ]);
  expect(await atHome()).toBe(false);
});

test('keeps keys from the model behind it, and finds a saved design again with its picture', async () => {
  await program.api('/run', { lang: 'js', code: 'kn.box(10, 10, 12.345)' });
  await run('__A.selection = [{ kind: "body", body: __A.result.bodies[0].key }]');
  const tryKeys = async () => {
    for (const key of ['Delete', 'e', 'v'] as KeyInput[]) await page.keyboard.press(key);
    expect(await run('[__A.result.bodies.length, __A.hidden.bodies.size, __A.cmd]')).toEqual([1, 0, null]);
  };
  await page.click('#homebutton');
  await tryKeys();
  await click('#home .btn', 'New…');
  await see('.tile[aria-selected=true]', 'Part Design');
  await tryKeys();
  await page.keyboard.press('Escape');

  await click('#home nav button', 'Samples');
  await click('.samples button', 'Spacer ring');
  await click('.mfoot .btn', 'Cancel');
  await program.api('/run', {
    lang: 'js',
    code: `return kn.save(${JSON.stringify(`${program.home}/far/Block.kelderon`)})`,
  });
  await reload();
  await see('.design:first-child:has(img[src^="data:image/jpeg"]) .name', 'Block');
  await click('#home nav button', 'Samples');
  await click('.samples button', 'Spacer ring');
  await see('#docTitle', 'Spacer ring');
  expect([await atHome(), await run('__A.result.bodies.length')]).toEqual([false, 1]);
  await run('__A.dirty = false');
});

/** A tenth of a second of silence, which a player takes as it takes a film. */
function clip(): Buffer {
  const head =
    '52494646 44030000 57415645 666d7420 10000000 0100 0100 401f0000 401f0000 0100 0800 64617461 20030000';
  return Buffer.concat([Buffer.from(head.replaceAll(' ', ''), 'hex'), Buffer.alloc(800, 128)]);
}

test('teaches from the index, and counts only the videos that played', async () => {
  let index: object[] = [];
  const serve = (request: HTTPRequest) => {
    if (request.url().includes('tutorials/index')) void request.respond({ body: JSON.stringify(index) });
    else if (request.url().endsWith('b01.mp4')) void request.respond({ body: clip() });
    else void request.continue();
  };
  await page.setRequestInterception(true);
  page.on('request', serve);
  await page.click('#homebutton');
  await click('#home nav button', 'Learn');
  await see('#home main p', 'No tutorial videos are installed yet.');
  index = [
    ['b01', 3600],
    ['b02', 125],
    ['x9', 5],
  ].map(([id, duration]) => ({ id, title: `Film ${id}`, duration, video: `${id}.mp4`, thumb: 'still.jpg' }));
  await click('#home nav button', 'Learn');
  await see('.course section > p', '2 videos, 1 h 2 min.');
  await click('.upnext', 'START HERE');
  await see('.progress', '1 of 3 watched');
  // Below the picture, with its line of text, there is room for the controls.
  expect(
    await run(
      `{ const v = document.querySelector('.player video'); v.clientHeight - (v.clientWidth * 9) / 16 }`,
    ),
  ).toBeCloseTo(76, 0);
  await click('.mfoot .btn', 'Next tutorial');
  await see('.player', 'This video is not on this computer yet.');
  await page.keyboard.press('Escape');
  expect(await texts('.lesson .number, .upnext .words b, .course nav .grow')).toEqual([
    'Film b02',
    'Start here',
    'More',
    '✓',
    '2',
  ]);
  await page.type('.coursehead input', ' X9');
  await see('.course h3', '1 result for “X9”');
  page.off('request', serve);
  await page.setRequestInterception(false);
});

async function openPreferences(...pages: string[]) {
  await page.click('#account');
  await click('.menu .item', 'Preferences…');
  await page.waitForSelector('.prefs');
  for (const key of pages) await page.click(`.ptree [data-page=${key}]`);
}
const INTERVAL = '[name="general.autosaveMin"]';
const interval = () =>
  run(
    `[document.querySelector('${INTERVAL}').value, !document.querySelector('.prefs .mfoot .end').disabled]`,
  );

test('keeps unapplied preferences over Escape, and drops them on Cancel', async () => {
  await openPreferences();
  await page.click(INTERVAL, { count: 3 });
  await page.keyboard.type('20');
  await page.keyboard.press('Escape');
  await openPreferences();
  expect(await interval()).toEqual(['20', true]);
  await click('.mfoot .btn', 'Cancel');
  await openPreferences();
  expect(await interval()).toEqual(['5', false]);
});

test('has a control for each of the 309 keys on 32 pages, and dims those that do nothing', async () => {
  const found = await page.evaluate(() => {
    const all = (selector: string) => [...document.querySelectorAll<HTMLInputElement>(selector)];
    const [keys, acting] = [new Set<string>(), new Set<string>()];
    let pages = 0;
    for (; pages < all('.ptree .pill').length; pages++) {
      all('.ptree .pill')[pages].click();
      for (const control of all('.ppage [name]'))
        (control.closest('.idle') ? keys : acting).add(control.name);
      if (all('.ppage > .message').length !== Math.min(1, all('.idle').length)) return null;
    }
    return [pages, keys.size + acting.size, acting.has('ud.precision'), acting.has('ud.angular')];
  });
  expect(found).toEqual([32, 309, true, false]);
  await click('.mfoot .btn', 'Cancel');
});

test('applies preferences to the window, now and at the next start', async () => {
  await openPreferences('unitdisplay');
  await page.select('[name="ud.precision"]', '0.1');
  await page.click('.ptree [data-page=du_design]');
  await page.select('[name="du.design"]', 'ft');
  await page.click('.ptree [data-page=preview]');
  await page.click('[name="pv.taper"]');
  await click('.mfoot .btn', 'OK');
  await page.click('#account');
  await click('.menu .item', 'Light theme');
  await reload();
  const state =
    '[matchMedia("(prefers-color-scheme: dark)").matches, document.documentElement.dataset.theme, __A.units, __A.massUnit]';
  expect(await run(state)).toEqual([true, 'light', 'ft', 'lb']);

  await click('.design', 'Block', 2);
  await see('#docTitle', 'Block');
  // The host finds the picture without reading the design only where it stands last.
  expect(await run('Object.keys(JSON.parse(__T.docJSON())).at(-1)')).toBe('thumb');
  await run('__A.units = "mm"; __T.open("box", __A.features[0])');
  expect(await page.$$eval('#dialog input', fields => fields.map(field => field.value))).toContain('12.3');
  await run('__T.close(true)');
  expect((await program.api('/state')).result.bodies[0].size[2]).toBeCloseTo(12.345, 6);
  await run('__T.run("extrude")');
  expect((await texts('#dialog')).join()).not.toContain('Taper');
});
