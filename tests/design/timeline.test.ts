// The timeline bar as a user works it.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

let page: Page;
beforeAll(async () => {
  page = await openWindow('app/document/file', 'ui/menu');
});
afterAll(closePages);

/**
 * The code runs in the window as text, and the value of its last expression comes back, so that
 * value has to survive being sent out of the page.
 */
const run = (code: string): Promise<any> => page.evaluate(code);
/** Features as letters, those behind the marker after a bar. */
const state = () =>
  run(`A.features.map((f, i) => (i === A.marker ? '|' : '') + f.id + (f.suppressed ? '-' : '')).join('')`);
/**
 * A chip is found by the current index of its feature and measured anew on every call, since each
 * redraw can shift it. A feature without a visible chip makes this throw.
 */
const chip = (id: string) =>
  run(`(() => {
  const index = A.features.findIndex(f => f.id === '${id}');
  const { left, right, top } = document.querySelector('.chip[data-index="' + index + '"]').getBoundingClientRect();
  return { left, right, y: top + 12 };
})()`);
const middle = (selector: string) =>
  run(
    `(({ x, width }) => ({ x: x + width / 2 }))(document.querySelector('${selector}').getBoundingClientRect())`,
  );
/**
 * The first item whose text starts with the label is clicked by script, without the pointer, so it
 * does not matter where the menu lies.
 */
const choose = async (label: string) => {
  await run(
    `[...document.querySelectorAll('.menu .item')].find(i => i.textContent.trim().startsWith('${label}')).click()`,
  );
};
const menuOn = async (id: string) => {
  const { left, y } = await chip(id);
  await page.mouse.click(left + 8, y, { button: 'right' });
};

beforeEach(() =>
  run(
    `newDoc(); A.features = [...'abcde'].map(id => ({ id, type: 'box', name: id, w: 9, d: 9, h: 9 })); rebuild()`,
  ),
);

test('the marker follows one drag across every redraw, and stops behind the chips passed', async () => {
  const marker = await run(`document.querySelector('.marker').getBoundingClientRect().toJSON()`);
  // Both chips are measured before the drag, and the same positions serve for all of it while the
  // bar is redrawn underneath.
  const first = await chip('a');
  const third = await chip('c');
  await page.mouse.move(marker.x + marker.width / 2, first.y);
  await page.mouse.down();
  await page.mouse.move(third.right, first.y);
  expect(await state()).toBe('abc|de');
  // The pointer is now 200 pixels above the bar, but the drag goes on by its x alone. Left of the
  // first chip, the marker is at 0 and nothing is built.
  await page.mouse.move(first.left - 4, first.y - 200, { steps: 3 });
  expect(await state()).toBe('|abcde');
  expect(await run('A.result.bodies.length')).toBe(0);
  // Eight pixels into c do not count as having passed it, so the marker stops before c. The move
  // after the button is released must change nothing.
  await page.mouse.move(third.left + 8, first.y);
  await page.mouse.up();
  await page.mouse.move(first.left, first.y);
  expect(await state()).toBe('ab|cde');
});

test('Delete takes the clicked feature out of the timeline, unless something else was clicked since', async () => {
  const clickChip = async (id: string) => page.mouse.click((await chip(id)).left + 8, (await chip(id)).y);
  const types = () => run('A.features.map(f => f.type).join()');
  // A body is selected before the chip is clicked, so Delete has two candidates, and the later
  // click decides. The trailing 0 keeps the selection from being sent back as the result.
  await run(`A.selection = [{ kind: 'body', body: A.result.bodies[0].key }]; 0`);
  await clickChip('b');
  await page.keyboard.press('Delete');
  expect(await state()).toBe('acde');
  await clickChip('c');
  // This click on the view ends the claim of chip c on the Delete key. No body is selected now, so
  // a message appears and all four boxes stay.
  await page.click('#view canvas', { offset: { x: 9, y: 300 } });
  await page.keyboard.press('Delete');
  expect(await types()).toBe('box,box,box,box');
  await page.waitForSelector('.toast::-p-text(Select a body to delete)');
  await run(`A.selection = [{ kind: 'body', body: A.result.bodies[0].key }]; 0`);
  await page.keyboard.press('Delete');
  // With a body selected, Delete adds a feature that removes it and leaves the boxes in the
  // history.
  expect(await types()).toBe('box,box,box,box,remove');
});

test('features deleted, moved and rolled back from their menu leave the marker where it belongs', async () => {
  await menuOn('c');
  await choose('Roll Timeline Marker Here');
  await menuOn('a');
  await choose('Delete');
  // Rolling to c puts the marker at 3. Deleting a before it has to lower it to 2, or it would slip
  // behind d.
  expect(await state()).toBe('bc|de');
  await menuOn('b');
  await choose('Suppress Features');
  await run('(async () => (await load("/src/app/document/undo.ts")).undo())()');
  expect(await state()).toBe('bc|de');
  await run('(async () => (await load("/src/app/timeline/index.ts")).timelineMenu(0, 0))()');
  await choose('Delete all features before marker');
  // There is no bar in the result: once everything before the marker is gone, it does not stay in
  // front of d, and both remaining features count again.
  expect(await state()).toBe('de');
});

test('steps in an empty timeline leave the marker at its end, and what stands before the end is never deleted', async () => {
  const menu = () =>
    run(`(async () => { (await load("/src/app/timeline/index.ts")).timelineMenu(0, 0);
      return [...document.querySelectorAll('.menu .item')].flatMap(item =>
        item.textContent.includes('Delete all') ? item.ariaDisabled : []) })()`);
  await run('newDoc()');
  await page.click('[title="Step back"]');
  // A marker at the end is null rather than a number, which is why state shows no bar for it.
  expect(await run('A.marker')).toBe(null);
  // As a deletion behind the marker leaves it.
  await run(`A.features = [{ id: 'a', type: 'box', w: 9, d: 9, h: 9 }]; A.marker = 1; rebuild()`);
  // A marker of 1 with one feature is also the end, though written as a number. Both items that
  // delete a whole side must be disabled then.
  expect(await menu()).toEqual(['true', 'true']);
});

test('the menu of a chip leaves the next chip free for the pointer', async () => {
  await menuOn('a');
  // The menu of a is still open here. If it caught this click, Delete would take a and leave bcde.
  await menuOn('c');
  await choose('Delete');
  expect(await state()).toBe('abde');
});

test('a range picked with Shift becomes a group that hides its chips', async () => {
  const b = await chip('b');
  const d = await chip('d');
  await page.mouse.click(b.left + 8, b.y);
  await page.keyboard.down('Shift');
  await page.mouse.click(d.left + 8, d.y);
  await page.keyboard.up('Shift');
  await menuOn('b');
  await choose('Create Group');
  expect(await run('A.features.filter(f => f.group).map(f => f.id).join("")')).toBe('bcd');
  await page.click('.gchip');
  // Folding the group hides b, c and d, so only the chips of a and e remain.
  expect(await run('document.querySelectorAll(".chip").length')).toBe(2);
  await menuOn('e');
  await choose('Delete');
  await page.mouse.move((await middle('.marker')).x, b.y);
  await page.mouse.down();
  // The middle of a chip decides: nine pixels left of that of a, the marker goes before
  // everything.
  await page.mouse.move((await middle('.chip')).x - 9, b.y, { steps: 3 });
  expect(await state()).toBe('|abcd');
  // Past the middle of the folded group the marker jumps over all three hidden features at once,
  // to the end, never between them.
  await page.mouse.move((await middle('.gchip')).x + 9, b.y, { steps: 3 });
  await page.mouse.up();
  expect(await state()).toBe('abcd');
});

test('play runs through the history, and ends when another design comes', async () => {
  await page.click('#timeline [title="Play"]');
  expect(await state()).toBe('|abcde');
  await page.waitForFunction('A.marker === 2');
  // The design is swapped while play is under way, with the marker at 0. A play that still ran
  // would move it during the wait below.
  await run('newDoc(); A.features = [{ id: "x", type: "box", w: 9, d: 9, h: 9 }]; A.marker = 0');
  await new Promise(done => setTimeout(done, 600));
  expect(await state()).toBe('|x');
});
