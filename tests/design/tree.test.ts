// The model browser as a user works it.
import type { ElementHandle, Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

/**
 * One page serves all the tests here, so what a test leaves in the window is still there for the
 * next. beforeEach puts back the document, names, features and open branches that the tests count
 * on.
 */
let page: Page;
beforeAll(async () => {
  page = await openWindow(
    'app/commands/index',
    'app/commands/table',
    'app/document/file',
    'app/browser/index',
  );
  // With no animation time a camera move need not be waited out frame by frame.
  await run('A.viewer.animDur = 0');
});
afterAll(closePages);

/**
 * The string runs in the page, where `A` and the app's functions are globals. The value of its
 * last expression comes back, after waiting if it is a promise.
 */
const run = (code: string): Promise<any> => page.evaluate(code);
/**
 * The order is that of the rows, and click() relies on it: place n here has to be row n there, so
 * a row holds one such span.
 */
const labels = (): Promise<string[]> =>
  run('[...document.querySelectorAll("#tree .pill span")].map(span => span.textContent)');
/** A part of the row with this label. */
async function click(label: string, part = 'span', options = {}) {
  // A label that occurs twice means its first row. One that is not in the tree gives -1, and the
  // click then throws instead of hitting some other row.
  const at = (await labels()).indexOf(label);
  const rows = await page.$$('#tree .trow');
  await (await rows[at].$(part))!.click(options);
}
/** Chooses from the menu that a right-click on the row opens. */
async function choose(label: string, ...way: string[]) {
  await click(label, '.pill', { button: 'right' });
  for (const entry of way) {
    // The item is parked in a global so that evaluateHandle can fetch it as an element for the
    // mouse. Part of the text is enough, and the first item in the page that contains it wins.
    await run(`globalThis.entry = [...document.querySelectorAll('.menu .item')]
      .find(item => item.textContent.includes('${entry}'))`);
    const item = (await page.evaluateHandle('entry')) as ElementHandle;
    // Entries on the way are only hovered, which opens their submenu; the last one is clicked. The
    // comparison is by text, so a path must not use its last word earlier on.
    await (entry === way.at(-1) ? item.click() : item.hover());
  }
}
const hidden = () => run('[...A.hidden.bodies].join()');
/**
 * This asks the meshes in the view, while hidden() asks the stored set, so together they tell
 * whether the two agree.
 */
const shown = () => run('A.viewer.bodies.filter(b => b.mesh.visible).map(b => b.key).join()');

// Three boxes of 9 stand 20 apart, at x = 0, 20 and 40. With the names emptied their rows read
// Body1, Body2 and Body3 for the keys a, b and c. The branch `bg:g` is open for the group with id
// g that a test makes.
beforeEach(() =>
  run(`closeCommand(false); newDoc(); A.expand = new Set(['root', 'bodies', 'sketches', 'bg:g']); A.names = {};
    A.features = ['a', 'b', 'c'].map((id, i) => ({ id, type: 'box', w: 9, d: 9, h: 9, at: [20 * i, 0, 0] })); rebuild()`),
);

test('a name is text, whatever it holds', async () => {
  const name = '<img src=x onerror=alert(1)>';
  await choose('Body1', 'Rename');
  // Keys go to whatever has the focus, so typing has to wait for the input.
  await page.waitForSelector('input:focus');
  await page.keyboard.type(name);
  await page.keyboard.press('Enter');
  await page.waitForFunction('A.names.a');
  expect(await labels()).toContain(name);
  // Had the name been put in as markup, the tree would now hold an image.
  expect(await page.$('#tree img')).toBeNull();
});

test('carets open and close; eyes hide one, a group and all without touching the design', async () => {
  // The item `gone` belongs to no body. It must neither give a row nor disturb the eye of the
  // group.
  await run(`A.brGroups = { bodies: [{ id: 'g', name: 'Pins', items: ['b', 'c', 'gone'] }], sketches: [] };
    A.selection = [{ kind: 'body', body: 'b' }, { kind: 'body', body: 'a' }]; A.dirty = false; A.history = []; renderBrowser()`);
  // Members are listed under their group and not again below it, so Body1 comes after Body3.
  expect((await labels()).slice(-5)).toEqual(['Pins', 'Body2', 'Body3', 'Body1', 'Sketches']);
  await click('Body3', '.eye');
  expect(await shown()).toBe('a,b');
  // Body3 is already hidden and Body2 is not. A group that is partly visible gets hidden as a
  // whole; the next click, with both hidden, shows both.
  await click('Pins', '.eye');
  expect(await shown()).toBe('a');
  // Hiding b has also taken it out of the selection, while a stays selected.
  expect(await run('A.selection.map(i => i.body).join()')).toBe('a');
  await click('Pins', '.eye');
  expect(await shown()).toBe('a,b,c');
  await click('Bodies', '.eye');
  expect(await hidden()).toBe('a,b,c');
  await click('Bodies', '.twist');
  expect((await labels()).slice(-2)).toEqual(['Bodies', 'Sketches']);
  // Hiding and folding neither mark the document as changed nor add a step to the history.
  expect(await run('[A.dirty, A.history.length]')).toEqual([false, 0]);
});

test('bodies, planes and axes go into the field that asks for them, else into the selection', async () => {
  await click('Body1');
  await page.keyboard.down('Shift');
  await click('Body3');
  // A second Shift click on the same row leaves it selected: here Shift adds and does not toggle.
  // Body2 between the two is not taken either, so it is no range.
  await click('Body3');
  await page.keyboard.up('Shift');
  expect(await run('A.selection.map(i => i.body).join()')).toBe('a,c');
  // The field is made active by hand, found by what it accepts. The answer `b` alone shows that
  // the click went there and that a and c did not come along.
  await run(`openCommand('shell'); A.cmd.activeField = A.cmd.fields.find(f => f.filter === 'bodies')`);
  await click('Body2');
  expect(await run('A.cmd.allSelections().map(i => i.body).join()')).toBe('b');
  // The row of an axis exists only while the construction branch is open, hence the expand before
  // the rebuild.
  await run(`A.features.push({ id: 'x', type: 'axis', name: 'Pivot', d: [0, 0, 1] }); A.expand.add('construction'); rebuild();
    openCommand('revolve'); A.cmd.activeField = A.cmd.fields.find(f => f.filter === 'axes')`);
  await click('Pivot');
  expect(await run('A.cmd.values.axisPick[0].id')).toBe('x');
  await run('openCommand("box")');
  await run('A.expand.add("origin"); renderBrowser()');
  await click('XY');
  expect(await run('document.querySelector(".toast:last-child").textContent')).toBe(
    'This command does not take a plane',
  );
  // The field for edges comes first and the one for planes second. The plane has to skip `a`, land
  // in `p` and make that the active field.
  await run(`addCommands({ probe: { name: 'Probe', defaults: () => ({ a: [], p: [] }), fields: () => [
    { key: 'a', type: 'sel', filter: 'edges' }, { key: 'p', type: 'sel', filter: 'planes' }] } }); openCommand('probe')`);
  await click('XZ');
  expect(await run('[A.cmd.values.p[0].id, A.cmd.activeField.key]')).toEqual(['XZ', 'p']);
});

test('the user keeps bodies in groups and places of the camera in views', async () => {
  // Enter accepts the name that the input offers. Waiting until the input is gone keeps the next
  // menu from opening while the old one is still being named.
  const enter = async () => {
    await page.waitForSelector('input:focus');
    await page.keyboard.press('Enter');
    await page.waitForSelector('input:focus', { hidden: true });
  };
  await run(`A.selection = [{ kind: 'body', body: 'b' }]`);
  await choose('Bodies', 'New Body Group');
  await enter();
  await choose('Body1', 'Move to Group', 'New Group');
  await enter();
  // This path needs the group made just before to have been offered the name Body Group2.
  await choose('Body2', 'Move to Group', 'Body Group2');
  // Both bodies end in the second group and the first is empty, although b was selected when that
  // one was made.
  expect(await run('A.brGroups.bodies.map(group => group.items.join())')).toEqual(['', 'a,b']);
  await run('A.viewer.setView("front")');
  await choose('Named Views', 'New Named View');
  await enter();
  await run('A.viewer.setView("top")');
  await click('View1');
  // From the front the camera stands on the negative y side, so its direction from the target has
  // y = -1. From the top y would be about 0, so the condition holds only once the stored view is
  // back.
  await page.waitForFunction('A.viewer.camera.position.clone().sub(A.viewer.target).normalize().y < -0.99');
});

test('the menus of sketches and planes work on the row that was clicked', async () => {
  // The sketch is pushed last, which is why `A.features.at(-1)` finds it further down. Its one
  // circle gives the single profile that Extrude counts.
  await run(`A.features.push({ id: 'p', type: 'plane', name: 'Shelf', base: 'XY', offset: 5 },
    { id: 's', type: 'sketch', name: 'Ring', plane: 'XY', constraints: [], entities: [{ id: 'c', t: 'circle', c: [0, 0], r: 3 }] });
    A.expand.add('construction'); rebuild()`);
  await choose('Ring', 'Extrude');
  expect(await run('[A.cmd.values.sketch, A.cmd.values.profiles.length]')).toEqual(['s', 1]);
  await run('closeCommand(false)');
  await run(`globalThis.kelderonHost = { saveFile: async file => (globalThis.saved = file).defaultName }`);
  await choose('Ring', 'Export DXF');
  await page.waitForFunction('globalThis.saved');
  // The host is removed in the same call that reads the file. The name and the test for CIRCLE are
  // joined into one string, hence `Ring.dxftrue`.
  expect(await run('delete globalThis.kelderonHost; saved.defaultName + /CIRCLE/.test(saved.data)')).toBe(
    'Ring.dxftrue',
  );
  // The command waits for a plane, and the click on the row of Shelf supplies it. The sketch then
  // refers to `p` instead of XY.
  await choose('Ring', 'Redefine Sketch Plane');
  await click('Shelf');
  expect(await run('A.features.at(-1).plane.ref')).toBe('p');
  await choose('Shelf', 'Create Sketch');
  // If the plane had no reference, the answer would be the mode, which tells more than undefined.
  expect(await run('A.sketcher.plane.ref ?? A.mode')).toBe('p');
  await run('A.sketcher.exit(false)');
  await choose('Ring', 'Select Sketch Plane');
  // The note names Shelf only because the sketch was moved there above.
  expect(await run('A.notes.at(-1)')).toBe('Sketch plane: Shelf');
  await choose('Ring', 'Slice Sketch');
  expect(await run('[A.mode, A.viewer.clipPlanes.length]')).toEqual(['sketch', 1]);
  await run('A.sketcher.exit(false)');
});

test('Revolve opens with the axis of the row filled in', async () => {
  await run(`A.features.push({ id: 'ax', type: 'axis', kind: 'twopoints', name: 'Pivot', p1: [0, 0, 0], p2: [0, 9, 0] });
    A.expand.add('construction'); rebuild()`);
  await choose('Pivot', 'Revolve around this axis');
  expect(await run('[A.cmdId, A.cmd.values.axisPick]')).toEqual(['revolve', [{ kind: 'axis', id: 'ax' }]]);
});

test('a component that has lost its last body keeps its row and those of its joints', async () => {
  // The list becomes Base, boxBase, Arm, boxArm, then the joint and the removal of boxArm. One
  // body of two is left, and Arm must still have its row.
  await run(`A.expand.add('joints'); A.features = [
    ...['Base', 'Arm'].flatMap(name => [{ id: name, type: 'component', name }, { id: 'box' + name, type: 'box', w: 9, d: 9, h: 9 }]),
    { id: 'j', type: 'joint', name: 'Hinge', comp1: 'Base', comp2: 'Arm', origin1: [0, 0, 9], origin2: [0, 0, 0] },
    { id: 'r', type: 'remove', body: 'boxArm', unjoins: true }]; rebuild()`);
  expect(await run('[A.result.errors, A.result.bodies.length]')).toEqual([{}, 1]);
  expect(await labels()).toEqual(expect.arrayContaining(['Arm', 'Hinge']));
});

test('the wheel over a long tree scrolls it and leaves the view alone', async () => {
  // Sixty copies with the keys k0 to k59 go straight into the result, since only the number of
  // rows matters. The next rebuild discards them.
  await run(
    `A.result.bodies = Array.from({ length: 60 }, (_, i) => ({ ...A.result.bodies[0], key: 'k' + i })); renderBrowser()`,
  );
  const distance = 'A.viewer.camera.position.length()';
  const before = await run(distance);
  const box = (await (await page.$('#tree'))!.boundingBox())!;
  await page.mouse.move(box.x + box.width - 5, box.y + 100);
  await page.mouse.wheel({ deltaY: 120 });
  // The tree scrolls by just the 120 that the wheel gave, so the whole turn went to it.
  await page.waitForFunction('document.querySelector("#tree").scrollTop === 120');
  expect(await run(distance)).toBe(before);
});

test('the wheel over the rows of a short tree zooms the view, as between them', async () => {
  const distance = 'A.viewer.camera.position.length()';
  const before = await run(distance);
  const [row] = await page.$$('#tree .pill');
  await row.hover();
  await page.mouse.wheel({ deltaY: -120 });
  // The earlier distance is written into the condition as text. A number printed by JavaScript
  // reads back as the same number, so the comparison is exact.
  await page.waitForFunction(`${distance} !== ${before}`);
});
