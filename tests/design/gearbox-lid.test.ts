// A lid with ribs, bosses, a thread, eight screws and a snap fit, made from the toolbar and then changed.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from '../browser';
import { inWindow, openWindow } from '../window';

let page: Page;
beforeAll(async () => {
  page = await openWindow('engine/kernel/occt/index');
  await run('A.viewer.animDur = 0');
});
afterAll(closePages);

const { run, frames, tool } = inWindow(() => page);
const row = (key: string) => `#dialog [data-key="${key}"]`;
const shown = (key: string) => page.$eval(`${row(key)} select`, list => (list as HTMLSelectElement).value);
const previewed = () => page.waitForFunction('!A.cmd?.timer');

async function clickText(selector: string, text: string, button: 'left' | 'right' = 'left') {
  for (const one of await page.$$(selector))
    if (await one.evaluate((e, wanted) => e.textContent!.trim().startsWith(wanted), text))
      return one.click({ button });
  throw new Error(`No "${text}" in ${selector}`);
}
async function menu(panel: string, entry: string) {
  await clickText('#panels .tlabel', panel);
  await clickText('.menu .item', entry);
}
async function type(values: Record<string, number>) {
  for (const [key, value] of Object.entries(values)) {
    await page.click(`${row(key)} input`, { count: 3 });
    await page.keyboard.type(String(value));
  }
}
async function click(...p: number[]) {
  await frames();
  const [x, y] = await run(`A.viewer.toScreen([${p}]).slice(0, 2)`);
  await page.mouse.move(x - 2, y);
  await page.mouse.click(x, y);
  await previewed();
}
async function ok() {
  await page.click('#dialog .primary');
  await page.waitForSelector('#dialog', { hidden: true });
  expect(await run('[A.result.errors, A.result.warnings]')).toEqual([{}, {}]);
}

const HOLES = [-34, 0, 34].flatMap(x => [-24, 0, 24].map(y => [x, y])).filter(([x, y]) => x || y);
/** Name, lowest and highest point of every body. */
const heights = (): Promise<[string, number, number][]> =>
  run('A.result.bodies.map(b => [b.name, ...bounds(b.shape).map(corner => +corner[2].toFixed(3))])');

test('a gearbox lid', async () => {
  await menu('CREATE', 'Box');
  await type({ w: 80, d: 60, h: 4 });
  await ok();
  await run(`A.viewer.setView('top'); A.viewer.fit()`);

  await tool('sketch');
  await click(20, 20, 4);
  for (const y of [-12, 12]) {
    await tool('line');
    await click(-24, y, 4);
    await click(24, y, 4);
    await page.keyboard.press('Escape');
  }
  await tool('finish');
  await clickText('#tabs .tab', 'PLASTIC');
  await menu('CREATE', 'Web');
  await click(5, 12, 4);
  await page.click(`${row('sym')} input`);
  await type({ depth: 5 });
  await ok();

  await menu('CREATE', 'Hole');
  await type({ diameter: 3.2 });
  for (const [x, y] of HOLES) await click(x, y, 4);
  await ok();
  await run(`A.viewer.setView('home')`);
  for (const x of [-12, 12]) {
    await menu('CREATE', 'Boss');
    await click(x, 0, 4);
    await type({ od: 10, hd: 5 });
    await ok();
  }

  await menu('CREATE', 'Thread');
  const [x, y] = await run('A.features.at(-1).p');
  await click(x - 1.77, y + 1.77, 10.5);
  expect([await shown('size'), await run('[A.cmd.values.pitch, A.cmd.values.internal]')]).toEqual([
    'M6',
    [1, true],
  ]);
  await type({ length: 3 });
  await ok();

  await menu('CREATE', 'Snap Fit');
  await click(17, -26, 4);
  await type({ angle: -90 });
  await ok();

  await run(`A.viewer.setView('top')`);
  for (const [x, y] of await run(`A.features.find(f => f.type === 'hole').points`)) {
    await menu('INSERT', 'Insert Fastener');
    await click(x + 1.6, y, 4);
    await ok();
  }
  const screws = (seat: number) => HOLES.map(() => ['Socket Head Cap Screw M3 x 10', seat - 10, seat + 3]);
  expect(await heights()).toEqual([['Body1', 0, 14], ...screws(4)]);
  const before = await run('volume(A.result.bodies[0].shape)');

  await page.click('#timeline .chip', { count: 2 });
  await type({ w: 90, h: 6 });
  await ok();
  expect(await heights()).toEqual([['Body1', 0, 16], ...screws(6)]);
  const plate = 90 * 60 * 6 - 80 * 60 * 4 - 8 * Math.PI * 1.6 ** 2 * 2;
  expect(await run('volume(A.result.bodies[0].shape)')).toBeCloseTo(before + plate, 0);
});

test('a screw takes the size that fits its hole, until the user chooses another', async () => {
  await run(`A.features = [{ id: 'b', type: 'box', w: 30, d: 30, h: 5 },
    { id: 'h', type: 'hole', p: [0, 0, 5], diameter: 9, through: true }]; rebuild();
    A.viewer.setView('top'); A.viewer.fit()`);
  await menu('INSERT', 'Insert Fastener');
  await click(4.5, 0, 5);
  expect(await shown('size')).toBe('M8');
  await page.select(`${row('size')} select`, '5/16-18');
  await previewed();
  expect([await shown('size'), await shown('length')]).toEqual(['5/16-18', '9.525']);
  await page.select(`${row('ftype')} select`, 'gear');
  expect(await page.$eval(row('gearinfo'), e => e.textContent)).toContain(
    'Pitch diameter 30.00 mm, outside 33.00',
  );
  await page.keyboard.press('Escape');
});

test('a plane is offset from a row of the tree, and a point is put on a clicked corner', async () => {
  await run(`A.features = [{ id: 'b', type: 'box', w: 20, d: 20, h: 10 },
    { id: 'pl', type: 'plane', name: 'Shelf', base: 'XZ', offset: -30 }]; rebuild(); A.viewer.fit()`);
  await menu('CONSTRUCT', 'Point At Vertex');
  await click(10, -10, 10);
  await ok();
  await clickText('#tree .pill', 'Shelf', 'right');
  await clickText('.menu .item', 'Offset Plane');
  await ok();
  expect(await run('[Object.values(A.result.points)[0].p, Object.values(A.result.planes)[1].o]')).toEqual(
    [
      [10, -10, 10],
      [0, 20, 0],
    ].map(p => p.map(v => expect.closeTo(v, 6))),
  );
});

test('the status line tells of many holes before they are cut', async () => {
  await run(`A.features = [{ id: 'b', type: 'box', w: 60, d: 60, h: 2 }, { id: 'k', type: 'sketch', constraints: [],
    plane: { o: [0, 0, 2], x: [1, 0, 0], n: [0, 0, 1] }, entities: [{ id: 'r', t: 'rect', a: [-28, -28], b: [28, 28] }] }];
    rebuild(); A.viewer.fit(); globalThis.said = [];
    new MutationObserver(() => said.push([document.getElementById('status').textContent, A.features.length]))
      .observe(document.getElementById('status'), { childList: true })`);
  await clickText('#tabs .tab', 'PLASTIC');
  await menu('CREATE', 'Geometric Pattern');
  await previewed();
  await run('said.length = 0');
  await ok();
  expect(await run('said')).toEqual([
    [expect.stringMatching(/^Cutting 1\d\d holes…$/), 2],
    ['Ready', 3],
  ]);
});
