// The design under its editors: every kind of edit comes back, and a save in the middle loses nothing.
import type { KeyInput, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from './browser';
import { openWindow } from './window';

/**
 * Both tests work in this one page, one after the other. Each begins with newDoc(), since the
 * second would otherwise find the features that the first left behind.
 */
let page: Page;
beforeAll(async () => {
  page = await openWindow(
    'app/commands/index',
    'app/commands/numbers',
    'app/document/file',
    'app/document/leave',
    'app/params/edit',
  );
  await run('A.viewer.animDur = 0');
});
afterAll(closePages);

const run = (code: string): Promise<any> => page.evaluate(code);
const press = async (key: KeyInput, held: KeyInput) => {
  await page.keyboard.down(held);
  await page.keyboard.press(key);
  await page.keyboard.up(held);
};
/**
 * If no item starts with the label, find gives undefined and the click on it throws, so a renamed
 * menu entry fails here and does not pass for an edit.
 */
const chooseOnChip = async (index: number, label: string) => {
  await page.click(`.chip[data-index="${index}"]`, { button: 'right' });
  await run(
    `[...document.querySelectorAll('.menu .item')].find(i => i.textContent.trim().startsWith('${label}')).click()`,
  );
};

const design = () => run('JSON.stringify([A.features, A.marker])');

test('every kind of edit is undone and done again to the last digit', async () => {
  await run('newDoc()');
  // Each edit needs the ones before it: the fillet takes its edges from the body of the box, and
  // the chip indexes count the features that exist by then.
  const edits = [
    () => run(`openCommand('box'); typeNumber(A.cmd, 'h', '30'); closeCommand(true)`),
    () => run(`openCommand('fillet'); A.cmd.values.edges = A.viewer.bodies[0].edges.slice(0, 2).map(e => (
      { kind: 'edge', body: e.body, id: e.id, mid: e.mid })); A.cmd.update(); closeCommand(true)`),
    // The picked edges move with the height.
    () => run(`editFeature(A.features[0].id); typeNumber(A.cmd, 'h', '45'); closeCommand(true)`),
    () => run(`setModelParameter(paramRows()[0], '12*5')`),
    async () => {
      await run(`A.sketcher.enter('XY'); A.sketcher.ents.push({ id: 'c', t: 'circle', c: [0, 0], r: 8 })`);
      await page.click('#palette .primary');
    },
    () => chooseOnChip(1, 'Suppress'),
    () => chooseOnChip(0, 'Move to End'),
    () => chooseOnChip(0, 'Delete'),
  ]; // biome-ignore format: a list
  const states = [await design()];
  for (const edit of edits) {
    await edit();
    states.push(await design());
  }
  // Were two states alike, an edit that changed nothing could pass both loops below. Eight edits
  // and the state before them make nine different strings.
  expect(new Set(states).size).toBe(edits.length + 1);
  // The last state is the one the design is in already, so it is left out, and the first undo must
  // give the last but one.
  for (const before of states.slice(0, -1).reverse()) {
    await press('z', 'Control');
    expect(await design()).toBe(before);
  }
  for (const after of states.slice(1)) {
    await press('y', 'Control');
    expect(await design()).toBe(after);
  }
});

test('a sketch saved while it is drawn is in the file, and closing the window still asks', async () => {
  // This host keeps the parsed file in globalThis.saved and, after the comma, answers with the
  // path that A.path must hold later.
  await run(`newDoc(); globalThis.kelderonHost = {
    saveFile: async ({ data }) => (globalThis.saved = JSON.parse(data), '/x/a.kelderon'),
    readText: async () => '', projectRoot: async () => '/x', joinPath: async parts => parts.join('/') };
    A.sketcher.enter('XY'); A.sketcher.ents.push({ id: 'c', t: 'circle', c: [0, 0], r: 8 })`);
  await press('s', 'Control');
  await page.waitForFunction('globalThis.saved');
  expect(await run('saved.features.map(f => [f.type, f.entities])')).toEqual([['sketch', [{ id: 'c', t: 'circle', c: [0, 0], r: 8 }]]]); // biome-ignore format: short
  expect(await run('[A.features.length, A.path, hasUnsavedWork()]')).toEqual([0, '/x/a.kelderon', true]);
  // This button turns the drawing into a feature, which must get the id already written to the
  // file, so that both saves hold the same sketch.
  await page.click('#palette .primary');
  expect(await run('A.features[0].id === saved.features[0].id')).toBe(true);
  await press('s', 'Control');
  await page.waitForFunction('!A.dirty');
  await run('delete globalThis.kelderonHost');
});
