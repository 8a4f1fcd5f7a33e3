// The pointer on the 3D view: what a click selects, and what the fields of a command take.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from './browser';
import { openWindow } from './window';

let page: Page;
beforeAll(async () => {
  page = await openWindow('app/commands/index', 'app/selection/index', 'app/pointer/index');
  await run('A.viewer.animDur = 0');
});
afterAll(closePages);

const run = (code: string): Promise<any> => page.evaluate(code);
const frame = () => page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))));

// Each test begins with one box and an empty selection. The view is set after rebuild(), because
// fit() needs the new body to frame.
beforeEach(async () => {
  await run(`closeCommand(false); A.selection = []; A.selFilter = {};
    A.features = [{ id: 'bx1', type: 'box', w: 40, d: 30, h: 20 }]; rebuild(); A.viewer.setView('home'); A.viewer.fit()`);
  await frame();
  await frame();
});

/** A click where a point of the model is seen. */
async function click(point: number[], key?: 'Shift' | 'Control') {
  const [x, y] = await run(`A.viewer.toScreen([${point}])`);
  if (key) await page.keyboard.down(key);
  await page.mouse.click(x, y);
  if (key) await page.keyboard.up(key);
}
/**
 * The box is 40 by 30 by 20, centred in x and y on the plane z = 0, so its top lies at z = 20 and
 * its front at y = -15. EDGE is on the line where the two meet.
 */
const TOP = [5, 0, 20];
const FRONT = [3, -15, 9];
const EDGE = [6, -15, 20];
/**
 * A face gives its rounded normal, such as '0,-1,0'; an item without a normal gives its kind.
 */
const normals = () => run('A.selection.map(i => i.normal?.map(Math.round).join() ?? i.kind)');

test('clicks select, add and take away', async () => {
  await click(TOP);
  expect(await normals()).toEqual(['0,0,1']);
  await click(FRONT, 'Shift');
  await click(EDGE, 'Control');
  expect(await normals()).toEqual(['0,0,1', '0,-1,0', 'edge']);
  await click(TOP, 'Shift');
  // This point lies beside the box: a miss with Shift held must keep the selection, while the
  // click on TOP before it removed that face.
  await click([-200, -200, 0], 'Shift');
  expect(await normals()).toEqual(['0,-1,0', 'edge']);
  await click(FRONT);
  expect(await normals()).toEqual(['0,-1,0']);
  await click(FRONT);
  expect(await normals()).toEqual([]);
});
