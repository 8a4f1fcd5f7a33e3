// The design under its editors: every kind of edit comes back, and a save in the middle loses nothing.
import type { KeyInput, Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

/**
 * One window serves all the tests below, so each sets up its own design and undoes what newDoc()
 * would leave, such as the host, an open panel or a hidden set.
 */
let page: Page;
beforeAll(async () => {
  page = await openWindow(
    'app/commands/index',
    'app/commands/dialog/numbers',
    'app/document/file',
    'app/document/leave',
    'app/document/design-file/recovery',
    'app/display/bodies',
    'app/display/datums',
    'app/display/sketches',
    'app/params/edit',
  );
  await run('A.viewer.animDur = 0');
});
afterAll(closePages);

const run = (code: string): Promise<any> => page.evaluate(code);
/**
 * The held key is let go at the end; otherwise the keys typed by later tests would arrive as
 * shortcuts.
 */
const press = async (key: KeyInput, held: KeyInput) => {
  await page.keyboard.down(held);
  await page.keyboard.press(key);
  await page.keyboard.up(held);
};
const chooseOnChip = async (index: number, label: string) => {
  await page.click(`.chip[data-index="${index}"]`, { button: 'right' });
  await run(
    `[...document.querySelectorAll('.menu .item')].find(i => i.textContent.trim().startsWith('${label}')).click()`,
  );
};

/**
 * One string for the features and the marker, so toBe notices any changed digit and any change in
 * the order of the features.
 */
const design = () => run('JSON.stringify([A.features, A.marker])');

test('every kind of edit is undone and done again to the last digit', async () => {
  await run('newDoc()');
  // By the time the chips are used the strip holds the box, the fillet and the sketch, so Suppress
  // at index 1 falls on the fillet.
  const edits = [
    () => run(`openCommand('box'); typeNumber(A.cmd, 'h', '30'); closeCommand(true)`),
    () =>
      run(`openCommand('fillet'); A.cmd.values.edges = A.viewer.bodies[0].edges.slice(0, 2).map(e => (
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
  ];
  const states = [await design()];
  for (const edit of edits) {
    await edit();
    states.push(await design());
  }
  expect(new Set(states).size).toBe(edits.length + 1);
  for (const before of states.slice(0, -1).reverse()) {
    await press('z', 'Control');
    expect(await design()).toBe(before);
  }
  // After the loop above the design is back in its first state, so redoing starts with the second.
  for (const after of states.slice(1)) {
    await press('y', 'Control');
    expect(await design()).toBe(after);
  }
});

test('Enter is the OK of a dialog, also after a click on an option and after Tab past the last value', async () => {
  await run(
    `newDoc(); A.sketcher.enter('XY'); A.sketcher.ents.push({ id: 'c', t: 'circle', c: [0, 0], r: 8 })`,
  );
  await page.click('#palette .primary');
  const type = async (...keys: KeyInput[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // Looks only after 300 ms, so that a dialog which closes late, or opens again on the same key,
  // is seen as it ends up.
  const isClosed = () => run('new Promise(done => setTimeout(() => done(!A.cmd), 300))');
  await run(`openCommand('extrude')`);
  await page.select('#dialog [data-key=dir] select', 'two');
  await page.click('#dialog [data-key=distance] input', { count: 3 });
  // Two Tabs lead from the first distance to the second, which is there because the direction is
  // set to two.
  await type('5', 'Tab', 'Tab', '7');
  // The click leaves the focus on the button, where Enter would normally press it once more. Here
  // it has to close the dialog.
  await page.click('#dialog [data-key=type] button');
  await type('Enter');
  expect(await isClosed()).toBe(true);
  await run(`openCommand('sphere')`);
  await page.focus('#dialog [data-key=op] select');
  await type('Tab', 'Enter');
  expect(await isClosed()).toBe(true);
  expect(await run('A.features.map(f => f.type)')).toEqual(['sketch', 'extrude', 'sphere']);
  expect(await run('[A.features[1].distance, A.features[1].distance2]')).toEqual([5, 7]);
});

test('a sketch saved while it is drawn is in the file, and what is drawn after it is unsaved', async () => {
  await run(`newDoc(); globalThis.kelderonHost = {
    fileInfo: async path => ({ path }), saveFile: async ({ data }) => (globalThis.saved = JSON.parse(data), '/x/a.kelderon'),
    readText: async () => '', projectRoot: async () => '/x', joinPath: async parts => parts.join('/') };
    A.sketcher.enter('XY'); A.sketcher.ents.push({ id: 'c', t: 'circle', c: [0, 0], r: 8 })`);
  await press('s', 'Control');
  // The path is set only after saveFile has answered, so waiting for the saved data alone could
  // read A.path too early.
  await page.waitForFunction('globalThis.saved && A.path');
  expect(await run('saved.features.map(f => [f.type, f.entities])')).toEqual([
    ['sketch', [{ id: 'c', t: 'circle', c: [0, 0], r: 8 }]],
  ]);
  // The open sketch is in the file though it is not yet among the features, and with nothing drawn
  // since, no work counts as unsaved. The changed radius in the next step must turn that round.
  expect(await run('[A.features.length, A.path, hasUnsavedWork()]')).toEqual([0, '/x/a.kelderon', false]);
  expect(await run('A.sketcher.ents[0].r = 9; hasUnsavedWork()')).toBe(true);
  await page.click('#palette .primary');
  expect(await run('A.features[0].id === saved.features[0].id')).toBe(true);
  await press('s', 'Control');
  await page.waitForFunction('!A.dirty');
  await run('delete globalThis.kelderonHost');
});

test('opening a design out of a sketch and a dialog builds once', async () => {
  // The counter is set to zero again after the sketch has been entered, so that only builds made
  // by loadDoc count. Leaving the sketch and loading the design must share one build.
  await run(`globalThis.text = docJSON(); globalThis.builds = 0; afterBodies.push(() => builds++);
    A.sketcher.enter('XY'); builds = 0; loadDoc(text)`);
  expect(await run('[builds, A.mode]')).toEqual([1, 'model']);
  await run(`openCommand('box'); builds = 0; loadDoc(text)`);
  expect(await run('[builds, A.cmd]')).toEqual([1, null]);
});

test('comments that stand open are those of the design that is opened', async () => {
  await run('newDoc()');
  await page.click('#comments button');
  await page.keyboard.type('Lid');
  // The text is taken before newDoc() empties the design. The field stays open with the focus in
  // it, so what is typed next must go to the new design.
  await run('window.lid = docJSON(); newDoc()');
  await page.keyboard.type('Base');
  await run('window.base = docJSON(); loadDoc(lid)');
  await page.keyboard.type(', grey');
  // Had the field kept its old text, the last words would have been added to Base. They follow
  // Lid, and the text saved for the other design is unchanged.
  expect(await run('[JSON.parse(base).comments, A.comments]')).toEqual(['Base', 'Lid, grey']);
  await page.click('#comments button');
});

test('ten designs are kept for recovery, each once, the latest last', async () => {
  // Twelve designs are made, and the first tick of each must keep nothing. From the third on, a
  // design is renamed and saved again, which has to replace its own copy. The first two then fall
  // out, leaving D3! to D12!.
  const names = await run(`(async () => {
    for (let i = 1; i <= 12; i++) {
      newDoc();
      A.docName = 'D' + i;
      await autosaveTick(); // nothing was changed yet
      A.dirty = true;
      await autosaveTick();
      if (i < 3) continue;
      A.docName += '!';
      await autosaveTick();
    }
    return (await copies()).map(copy => copy.name + JSON.parse(copy.doc).name);
  })()`);
  expect(names).toEqual(Array.from({ length: 10 }, (_, i) => `D${i + 3}!D${i + 3}!`));
  // The clock goes back by a day, so the two new copies bear earlier times than all the others.
  // They must still be kept, and D3! and D4! make room for them.
  const afterSettingBack = await run(`(async () => {
    const now = Date.now;
    Date.now = () => now() - 86_400_000;
    for (const name of ['Before', 'Yesterday']) {
      newDoc();
      [A.docName, A.dirty] = [name, true];
      await autosaveTick();
    }
    Date.now = now;
    return (await copies()).map(copy => copy.name);
  })()`);
  // The new copies come first because their times are earlier. Each older entry holds its name
  // twice, as in D5!D5!, so half of it is cut off.
  expect(afterSettingBack).toEqual([
    'Before',
    'Yesterday',
    ...names.slice(2).map((name: string) => name.slice(0, -name.length / 2)),
  ]);
});

test('a dialog that asks for a sketch shows it, hidden or not; construction geometry keeps its id', async () => {
  // The sketch is hidden in both ways, by itself and with all the others. The dialog has to show
  // it in spite of both and hide it again once it is closed.
  await run(`newDoc(); A.features = [
    { id: 's', type: 'sketch', plane: 'XY', constraints: [], entities: [{ id: 'c', t: 'circle', c: [0, 0], r: 8 }] },
    { id: 'p', type: 'plane', plane: 'XY', offset: 5 }];
    A.hidden.sketches.add('s'); A.hideAllSketches = true; rebuild()`);
  const shown = () => run('A.viewer.sketchGroup.children.length');
  expect(await shown()).toBe(0);
  await run(`openCommand('extrude')`);
  await page.waitForFunction('A.viewer.sketchGroup.children.length === 1');
  await run('closeCommand(false); A.hideAllSketches = false');
  expect(await shown()).toBe(0);
  // Draws the planes anew and then reads them, so a change to the selection or the hidden set
  // shows without a rebuild.
  const planes = () =>
    run(
      'displayPlanes(), A.viewer.planeGroup.children.map(o => [o.userData.planeId, o.material.color.getHex(), o.material.opacity])',
    );
  expect(await planes()).toEqual([['p', 0xf0b24a, 0.18]]);
  await run(`A.selection = [{ kind: 'plane', id: 'p' }]`);
  expect(await planes()).toEqual([['p', 0x2f8fff, 0.35]]);
  // The plane is still selected here, and hiding it must win over that.
  await run(`A.hidden.planes.add('p')`);
  expect(await planes()).toEqual([]);
});

test('a flat pattern takes the place of the bodies, with its bend lines', async () => {
  // The flat result is put together by hand from the built body under another key, so the keys
  // alone tell which of the two is on display.
  await run(`newDoc(); A.features = [{ id: 'a', type: 'box', w: 9, d: 9, h: 9 }]; rebuild();
    A.flatPattern = { body: 'a' };
    A.flatResult = { ...A.result, bodies: [{ ...A.result.bodies[0], key: 'flat' }], bendLines: [{ a: [0, 0, 0], b: [9, 0, 0] }] };
    displayBodies()`);
  const shown = () =>
    run(
      '[A.viewer.bodies.map(b => b.key), A.viewer.overlay.children.filter(o => o.userData.bendLine).length]',
    );
  expect(await shown()).toEqual([['flat'], 1]);
  // The bend line has to go as well, or it would stay over the solid body.
  await run('A.flatPattern = null; displayBodies()');
  expect(await shown()).toEqual([['a'], 0]);
});

test('a parameter is added with the keyboard: its name, Tab, its expression', async () => {
  await run('newDoc()');
  await page.click('#panels .tool[data-id=params]');
  // The order matters, since the second expression uses the first parameter. Nothing is clicked
  // after the button: the name must have the focus at once, Tab must lead to the expression, and
  // the line break is the Enter that confirms it.
  for (const [name, expr] of [
    ['d', '30'],
    ['l', 'd*2'],
  ]) {
    await page.click('[title="Add user parameter"]');
    await page.keyboard.type(name);
    await page.keyboard.press('Tab');
    await page.keyboard.type(`${expr}\n`);
  }
  expect(await run('Object.entries(A.params).map(([name, p]) => [name, p.expr])')).toEqual([
    ['d', '30'],
    ['l', 'd*2'],
  ]);
  await page.keyboard.press('Escape');
});
