// A plate with four holes, rounded corners and a chamfered rim, as a newcomer makes it.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';

let program: Program;
let page: Page;
beforeAll(async () => {
  program = await startProgram();
  page = program.page;
  await page.setViewport({ width: 1000, height: 640 });
  await page.evaluate('__V.animDur = 0');
});
afterAll(() => program?.stop());
beforeEach(() => program.api('/run', 'import kelderon as kn\nkn.new_document()'));

const HOLES = [[-24, -14], [24, -14], [24, 14], [-24, 14]]; // biome-ignore format: points
const round = 2;
const cut = 1;
/** The chamfer takes a triangle along the straight sides and around the corners, there at a third of its depth. */
const VOLUME =
  60 * 40 * 10 -
  (4 - Math.PI) * round ** 2 * 10 -
  (cut ** 2 / 2) * (2 * (60 + 40) - 8 * round + 2 * Math.PI * (round - cut / 3)) -
  4 * Math.PI * (5.5 / 2) ** 2 * 10;
const volumes = () => page.evaluate('kelderon.bodies().map(body => body.volume_mm3)');
const closed = () => page.waitForSelector('#dialog', { hidden: true });

/** An outside program that asks twice a second. */
function lookOn(): () => void {
  const timer = setInterval(() => {
    program.api('/state').catch(() => undefined);
    program.api('/run', { lang: 'js', code: 'return [kn.bodyNames(), kn.errors()]' }).catch(() => undefined);
  }, 500);
  return () => clearInterval(timer);
}

test.each(['', ', while another program looks on'])('with the toolbar and the mouse%s', async watched => {
  const leave = watched ? lookOn() : () => undefined;
  const tool = (id: string) => page.click(`#panels .tool[data-id=${id}]`);
  /** Where a point of the model is seen, once the view has come to rest. */
  const seen = (point: number[]) =>
    page.evaluate(`(async () => {
      for (let before; ; await new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)))) {
        const now = __V.toScreen([${point}]).slice(0, 2);
        if (before === now.join()) return now;
        before = now.join();
      }
    })()`) as Promise<[number, number]>;
  const click = async (x: number, y: number, z: number) => {
    const at = await seen([x, y, z]);
    await page.mouse.move(...at);
    await page.mouse.click(...at);
  };
  const ok = async () => {
    await page.click('#dialog .primary');
    await closed();
  };

  await tool('sketch');
  await click(40, 30, 0);
  await tool('rect');
  await click(-30, -20, 0);
  await click(30, 20, 0);
  await tool('finish');
  await tool('extrude');
  await ok();
  await tool('hole');
  await page.select('#dialog [data-key=size] select', 'M5');
  for (const [x, y] of HOLES) await click(x, y, 10);
  await ok();
  await tool('fillet');
  for (const [x, y] of [[30, 20], [30, -20], [-30, -20]]) await click(x, y, 4); // biome-ignore format: points
  const cube = (await (await page.$('#viewcube'))!.boundingBox())!;
  await page.mouse.click(cube.x + cube.width / 2 - 33, cube.y + cube.height / 2 - 17);
  await click(-30, 20, 4);
  await ok();
  await tool('chamfer');
  await click(-30, 0, 10);
  await ok();
  expect(await volumes()).toEqual([expect.closeTo(VOLUME, 2)]);
  for (const key of ['z', 'z', 'y', 'y'] as const) {
    await page.keyboard.down('Control');
    await page.keyboard.press(key);
    await page.keyboard.up('Control');
    await new Promise(done => setTimeout(done, 600));
  }
  expect(await volumes()).toEqual([expect.closeTo(VOLUME, 2)]);
  leave();
});

test('with the keyboard alone', async () => {
  const TAB = '>';
  const BACK = '<';
  const LIST = 'from the list: ';
  /** By the arrows: letters that come slowly are taken one by one. */
  const choose = async (words: string) => {
    const chosen = () => page.evaluate('document.activeElement.closest("option, select").innerText.trim()');
    await page.keyboard.press('Space');
    for (let i = 0; (await chosen()) !== words; i++) {
      expect(i, `"${words}" is not in the list`).toBeLessThan(20);
      await page.keyboard.press('ArrowDown');
    }
    await page.keyboard.press('Enter');
  };
  /** Finds a command by its name, types into its fields, and commits. */
  const command = async (name: string, ...fields: string[]) => {
    await page.keyboard.press('s');
    await page.keyboard.type(`${name}\n`);
    for (const text of fields) {
      if (text === BACK) await page.keyboard.down('Shift');
      if (text === BACK || text === TAB) await page.keyboard.press('Tab');
      else if (text.startsWith(LIST)) await choose(text.slice(LIST.length));
      else await page.keyboard.type(text);
      if (text === BACK) await page.keyboard.up('Shift');
    }
    await page.keyboard.press('Enter');
    await closed();
  };

  await command('box', TAB, TAB, TAB, '60', TAB, '40', TAB, '10');
  await command('fillet', BACK, BACK, `${LIST}Rule Fillet`, TAB, TAB, `${LIST}All vertical edges`);
  await command('chamfer', BACK, `${LIST}Top edges`);
  for (const [x, y] of HOLES)
    await command('cylinder', `${x}`, TAB, `${y}`, TAB, TAB, '5.5', TAB, '10', TAB, 'cut');
  expect(await volumes()).toEqual([expect.closeTo(VOLUME, 2)]);
});
