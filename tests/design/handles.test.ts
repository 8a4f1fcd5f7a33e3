// Handles of commands as a user drags them, and the box beside them.
import type { KeyInput, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

let page: Page;
const run = (code: string): Promise<any> => page.evaluate(code);
/**
 * Resolves in a task queued after the next animation frame, so work that the page does in that
 * frame is over before a test reads it.
 */
const frame = () => page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))));

beforeAll(async () => {
  page = await openWindow(
    'app/commands/index',
    'app/commands/table',
    'app/manip/index',
    'engine/kernel/occt/index',
    'ui/lost-release',
  );
  // All four handles start at [2, 3, 4] and differ in kind. The arrow points along Z, so its value
  // of 10 puts its tip at z = 14, from which the drags below are reckoned.
  await run(`A.viewer.animDur = 0; A.viewer.setView('home');
    const o = [2, 3, 4], n = [0, 0, 1];
    addCommands({ probe: {
      name: 'Probe',
      defaults: () => ({ arrow: 10, ball: 2, factor: 1, angle: 10 }),
      fields: () => ['arrow', 'ball'].map(key => ({ key, type: 'number', label: key })),
      manip: () => [
        { o, n, key: 'arrow', tip: 'Specify length' }, { o, n, key: 'ball', ball: true },
        { o, n, key: 'factor', scale: true, unit: '×' }, { o, n, key: 'angle', ring: true, unit: 'deg', radius: 20 },
      ],
    } })`);
  await frame();
});
afterAll(closePages);
// The tests share one page, and some change the unit or leave the command open. Each therefore
// starts in mm with a fresh probe at its defaults.
beforeEach(() => run(`closeCommand(false); A.units = 'mm'; openCommand('probe')`));

/** Drags between two points of the model, given as code; `px` is the size of a pixel there. */
async function drag(from: string, to: string, key?: KeyInput) {
  // The point is evaluated inside the page, where `px` is in scope. That lets a caller mix model
  // lengths with distances that stay the same on the screen.
  const seen = (point: string): Promise<number[]> =>
    run(`(px => A.viewer.toScreen(${point}).slice(0, 2))(A.viewer.pixelSize())`);
  const [a, b] = [await seen(from), await seen(to)];
  if (key) await page.keyboard.down(key);
  await page.mouse.move(a[0], a[1]);
  await page.mouse.down();
  await page.mouse.move(b[0], b[1], { steps: 4 });
  await page.mouse.up();
  if (key) await page.keyboard.up(key);
}
const value = (key: string) => run(`A.cmd.values.${key}`);

test('in a slanting view a handle follows the pointer, in steps unless Shift is held', async () => {
  // The arrow is gripped 50 pixels beyond its tip and pulled by 3.2. That would make 13.2, and the
  // step brings it to 13.
  await drag('[2, 3, 14 + 50 * px]', '[2, 3, 17.2 + 50 * px]');
  expect(await value('arrow')).toBe(13);
  // The tip is now at 4 + 13 = 17. With Shift the 0.2 is kept, to within the pixel that the
  // pointer lands on.
  await drag('[2, 3, 17 + 50 * px]', '[2, 3, 17.2 + 50 * px]', 'Shift');
  expect(await value('arrow')).toBeCloseTo(13.2, 1);
  // The ball is pulled far past its origin, against its direction. The value stops at 0.1 and does
  // not become negative.
  await drag('[2, 3, 4]', '[2, 3, -30]');
  expect(await value('ball')).toBe(0.1);
  // No click comes before the key: typing has to reach the value dragged last and replace its 0.1.
  await page.keyboard.type('7');
  expect(await value('ball')).toBe(7);
  // This grip is measured in pixels from the origin. Going from 35 to 65 takes the factor from 1
  // to 1.5.
  await drag('[2, 3, 4 + 35 * px]', '[2, 3, 4 + 65 * px]');
  expect(await value('factor')).toBe(1.5);
  expect(await run('[A.dragging, document.body.className]')).toEqual([false, 'app ready']);
});

test('a drag ends with a release that was never reported', async () => {
  await run('noticeLostRelease()');
  const [x, y] = await run(
    '(px => A.viewer.toScreen([2, 3, 14 + 50 * px]).slice(0, 2))(A.viewer.pixelSize())',
  );
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x, y - 60, { steps: 3 });
  const dragged = await value('arrow');
  // Puppeteer's own mouse would go on reporting the button as held. Raw events with `buttons: 0`
  // show the page a pointer that moves with nothing pressed.
  const session = await page.createCDPSession();
  for (const dy of [90, 120])
    await session.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y: y - dy, buttons: 0 });
  // The moves to 90 and 120 pixels must not count, so the value is still the one reached at 60.
  expect([await run('A.dragging'), await value('arrow')]).toEqual([false, dragged]);
  // Puppeteer still holds its button down, and a later press on the shared page would fail without
  // this release.
  await page.mouse.up();
});

test('a handle on what the preview makes goes with each preview', async () => {
  // The origin is read from the result of the preview: 0 while there is no body, then the top of
  // the box. A height of 10 puts the handle at z = 10.
  await run(`closeCommand(false);
    addCommands({ late: {
      name: 'Late',
      defaults: () => ({ h: 10 }),
      fields: () => [{ key: 'h', type: 'number', label: 'Height' }],
      build: ({ h }) => ({ type: 'box', name: 'Box', w: 5, d: 5, h, op: 'new' }),
      manip: () => [{ o: [0, 0, A.result.bodies[0] ? bounds(A.result.bodies[0].shape)[1][2] : 0], n: [0, 0, 1], key: 'h', rel: true }],
    } });
    openCommand('late')`);
  // While there is no handle this gives undefined, which differs from the awaited text, so the
  // wait simply goes on.
  const height = 'A.viewer.manipGroup.children[0]?.position.z.toFixed(3)';
  await page.waitForFunction(`${height} === '10.000'`);
  await page.click('#dialog [data-key=h] input', { count: 3 });
  await page.keyboard.type('25');
  await page.waitForFunction(`${height} === '25.000'`);
});

test('a ring takes the shorter way round', async () => {
  // Gives a point of the ring as code: centre [2, 3], radius 20, at the height of the origin. 0
  // degrees gives [22, 3, 4].
  const at = (degrees: number) => {
    const a = (degrees * Math.PI) / 180;
    return `[${2 + 20 * Math.cos(a)}, ${3 + 20 * Math.sin(a)}, 4]`;
  };
  // From 100 to 10 degrees is -90 the short way and 270 the long way. Added to the default of 10,
  // the short way makes -80.
  await drag(at(100), at(10));
  expect(await value('angle')).toBe(-80);
});

test('the box shows and reads lengths in the unit of the design', async () => {
  await run(`A.units = 'in'; renderDialog()`);
  const text = () => page.$eval('#manip input', input => (input as HTMLInputElement).value);
  // 10 mm / 25.4 = 0.3937 in.
  expect(await text()).toBe('0.3937');
  await page.click('#manip input');
  // The sum is unfinished, yet what can be read of it counts already: 1 in, stored as 25.4 mm.
  await page.keyboard.type('1 + ');
  expect(await value('arrow')).toBeCloseTo(25.4);
  // Enter on an unfinished sum leaves the command open and the text in place, so the next 1
  // completes it to 1 + 1.
  await page.keyboard.press('Enter');
  expect(await run('!!A.cmd')).toBe(true);
  await page.keyboard.type('1');
  expect(await page.$eval('#dialog [data-key=arrow] input', input => (input as HTMLInputElement).value)).toBe(
    '1 + 1',
  );
  await page.keyboard.press('Enter');
  await page.waitForFunction('!A.cmd');
  expect(await page.$eval('#manip', box => (box as HTMLElement).hidden)).toBe(true);
});

test('a box that holds 0 names the unit of the design after a change of it, too', async () => {
  const unit = () => run(`document.querySelector('#manip .unit').textContent`);
  // The value and the unit are assigned without asking for a redraw. The box has to pick them up
  // by the next frame.
  await run('A.cmd.values.arrow = 0');
  await frame();
  expect(await unit()).toBe('mm');
  await run(`A.units = 'in'`);
  await frame();
  expect(await unit()).toBe('in');
});
