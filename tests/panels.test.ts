// The command dialog and the sketch palette: moved by hand, and kept in sight.
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Page } from 'puppeteer-core';
import { closePages } from './browser';
import { openWindow } from './window';

/**
 * Drags the command dialog with the mouse, shrinks and widens the window, and compares measured
 * boxes and the position kept in `localStorage`. Both tests share one page and depend on their
 * order: the dialog that the first one opens is still there when the second measures the gap below
 * it.
 */
let page: Page;
beforeAll(async () => {
  page = await openWindow('app/commands/index');
});
afterAll(closePages);

const box = (id: string) =>
  page.$eval(`#${id}`, panel => {
    const { left, top, bottom } = panel.getBoundingClientRect();
    return { left, top, bottom };
  });
/**
 * Measured anew for each use, because the head moves with the dialog.
 */
const title = async () => {
  const { x, y } = (await (await page.$('#dialog .dhead'))!.boundingBox())!;
  return { x: x + 40, y: y + 8 };
};

test('a dialog stays where it is put, in sight of a smaller window, until a double click', async () => {
  await page.evaluate('openCommand("box")');
  const usual = await box('dialog');
  const { x, y } = await title();
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x - 300, y + 100, { steps: 3 });
  await page.mouse.up();
  expect(await box('dialog')).toMatchObject({ left: usual.left - 300, top: usual.top + 100 });
  const stored = await page.evaluate(() => JSON.parse(localStorage['kn.pos.dialog']));

  await page.setViewport({ width: 500, height: 800 });
  // 440 is 500 − 60, so the dialog's left edge has to come at least 60 pixels inside the narrow
  // window.
  await page.waitForFunction(() => document.getElementById('dialog')!.getBoundingClientRect().left <= 440);
  await page.setViewport({ width: 1280, height: 800 });
  // The smaller window moves what is shown, not what is stored.
  expect(await page.evaluate(() => JSON.parse(localStorage['kn.pos.dialog']))).toEqual(stored);

  const again = await title();
  await page.mouse.click(again.x, again.y, { count: 2 });
  expect(await box('dialog')).toEqual(usual);
  expect(await page.evaluate(() => localStorage['kn.pos.dialog'])).toBeUndefined();
});

test('the palette hangs below the dialog', async () => {
  await page.evaluate(() => {
    document.getElementById('palette')!.hidden = false;
    document.getElementById('palette')!.textContent = 'Palette';
  });
  const below = async () => (await box('palette')).top - (await box('dialog')).bottom;
  // An unset `top` reads as an empty string, which keeps the wait going until the palette has been
  // placed.
  await page.waitForFunction(() => document.getElementById('palette')!.style.top);
  expect(await below()).toBe(8);
});
