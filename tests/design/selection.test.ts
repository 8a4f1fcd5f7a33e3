// Selecting by rule, and selections that are kept.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { inWindow, openWindow } from '../window';

let page: Page;
const { run, press } = inWindow(() => page);

beforeAll(async () => {
  page = await openWindow(
    'app/commands/index',
    'app/commands/table',
    'app/document/file',
    'app/display/overlay',
    'app/pointer/click',
    ...['rules', 'items', 'loops', 'sets', 'cells'].map(name => `app/selection/${name}`),
  );
  // Set as globals so that the code strings of later tests can call them. `facing` looks at the
  // first body and rounds the normal: 1 gives faces that look up, 0 upright walls.
  await run(`globalThis.box = (id, w, d, h, at) => ({ id, type: 'box', w, d, h, at, op: 'new' });
    globalThis.faces = (n = 0) => { const body = A.viewer.bodies[n]; return body.faceGroups.map(g => faceItem(body, g.faceId)); };
    globalThis.facing = z => faces().filter(face => Math.round(face.normal[2]) === z)`);
});
afterAll(closePages);
beforeEach(() => run('newDoc()'));

const design = (features: string) => run(`A.features = [${features}]; rebuild()`);
const selected = () => run('A.selection.map(item => item.body).join()');
/**
 * Waits for the exact text, so a count left from the previous setting does not pass.
 */
const info = (text: string) =>
  page.waitForFunction(`document.querySelector('#dialog [data-key=info]').textContent === '${text}'`);

test('by size: the limit itself is taken, and an empty maximum is no limit', async () => {
  // The block is exactly as long as the maximum of 100 that the dialog starts with, and the bar is
  // a hundredth over it.
  await design(`box('block', 100, 50, 20), box('bar', 100.01, 1, 1, [0, 60, 0])`);
  await run(`openCommand('selsize')`);
  await info('1 match');
  expect(await selected()).toBe('block');
  await page.click('#dialog [data-key=max] input', { count: 3 });
  await press('Backspace');
  await info('2 matches');
  await page.select('#dialog [data-key=what] select', 'faces');
  await page.select('#dialog [data-key=measure] select', 'area');
  await page.click('#dialog [data-key=min] input', { count: 3 });
  // The block has two faces of 5000, two of 2000 and two of 1000. Four reach the minimum, those of
  // exactly 2000 included.
  await page.keyboard.type('2000');
  await page.click('#dialog .primary');
  expect(await selected()).toBe('block,block,block,block');
});

test('by name: what was ticked stays while the search hides it', async () => {
  await design(`box('a', 5, 5, 5), box('b', 5, 5, 5, [9, 0, 0])`);
  await run(`A.names.b = 'Lid'; openCommand('selname')`);
  await page.click('#dialog .ticks input');
  await page.type('#dialog [data-key=q] input', 'LI');
  // The search leaves just the row of b, so the first box to tick is now another one than before.
  await page.click('#dialog .ticks input');
  await page.click('#dialog .primary');
  expect(await selected()).toBe('a,b');
});

test('by boundary: a box that touches or pierces the region crosses it', async () => {
  // The region reaches x = 10, where the touching box begins. The piercing one runs from -45 to
  // 45, so its corners all lie outside although it passes through.
  await design(`box('region', 20, 20, 20), box('in', 4, 4, 4), box('touching', 4, 4, 4, [12, 0, 0]),
    box('piercing', 90, 2, 2, [0, 5, 9]), box('far', 4, 4, 4, [40, 0, 0])`);
  const taken = (mode: string) =>
    run(
      `selByBoundary({ boundary: [{ kind: 'body', body: 'region' }], mode: '${mode}', what: 'bodies' }).map(item => item.body).join()`,
    );
  // Crossing includes what is inside. The region itself is in none of the three lists.
  expect(await Promise.all(['inside', 'crossing', 'outside'].map(taken))).toEqual([
    'in',
    'in,touching,piercing',
    'far',
  ]);
});

test.each([
  ['a solid', ''],
  ['a mesh', `, { id: 't', type: 'tessellate', body: 'a' }`],
])('a seed on %s grows over shared edges, up to its bounds', async (_, more) => {
  await design(`box('a', 40, 30, 20)${more}`);
  // Counts different directions, not faces, so that a solid and a mesh of many triangles give the
  // same number.
  const grown = (bounds: string) =>
    run(
      `new Set(seedAndBoundary({ seeds: facing(1), bounds: ${bounds} }).map(face => face.normal.map(Math.round).join())).size`,
    );
  // The seed is the top. Without bounds it reaches all six sides, with the walls as bounds it
  // stays alone, and a seed that is itself a bound yields nothing.
  expect([await grown('[]'), await grown('facing(0)'), await grown('facing(1)')]).toEqual([6, 1, 0]);
});

test('a set finds the wall of a cylinder and its rim again when the model has changed, and says what is gone', async () => {
  await design(`{ id: 'c', type: 'cylinder', radius: 10, height: 20 }, box('b', 5, 5, 5, [30, 0, 0])`);
  // `void` drops the promise. The evaluation would otherwise wait for a dialog that is answered
  // only in the next steps.
  await run(`const rim = A.viewer.bodies[0].edges.find(edge => edge.mid[2] > 19);
    A.selection = [...facing(0), edgeItem('c', rim), faces(1)[0]]; void createSelectionSet()`);
  await page.waitForSelector('#modal input:focus');
  await press('Enter');
  // The cylinder grows and box b is gone, so two of the three items can be found again and one is
  // reported.
  await design(`{ id: 'c', type: 'cylinder', radius: 14, height: 35 }`);
  await run('applySelectionSet(A.selSets[0])');
  const [wall, rim] = await run('A.selection');
  expect([Math.hypot(wall.point[0], wall.point[1]), rim.mid[2]]).toEqual([
    expect.closeTo(14),
    expect.closeTo(35),
  ]);
  expect(await run('A.notes.at(-1)')).toBe('1 item(s) in this set no longer exist');
});

test('a set holds all pieces of a face and an edge that a groove has split', async () => {
  // The groove is 4 wide and runs the full depth of the block. It splits the top face and the top
  // edge at the back into two pieces each.
  const groove = `{ id: 'g', type: 'box', w: 4, d: 30, h: 9, at: [0, 0, 8], op: 'cut' }`;
  await design(`box('b', 30, 20, 10)`);
  // The list of sets is emptied first, because the set made by an earlier test would otherwise
  // still be at index 0.
  await run(`A.selSets = []; A.selection = [faces(0).find(face => face.point[2] > 9),
    edgeItem('b', A.viewer.bodies[0].edges.find(({ mid }) => mid[2] > 9 && mid[1] > 9))]; void createSelectionSet()`);
  await page.waitForSelector('#modal input:focus');
  await press('Enter');
  const kinds = () => run(`applySelectionSet(A.selSets[0]); A.selection.map(({ kind }) => kind).join()`);
  await design(`box('b', 30, 20, 10), ${groove}`);
  expect(await kinds()).toBe('face,face,edge,edge');
  // Applying the set to the split model must not have changed it: without the groove, one face and
  // one edge come back.
  await design(`box('b', 30, 20, 10)`);
  expect(await kinds()).toBe('face,edge');
});

test('a reopened Shell shows its pick on both sides of a groove, and a click on either takes it back', async () => {
  await design(`box('b', 30, 20, 10), { id: 's', type: 'shell', faces: [[-9, 0, 10]], thickness: 1 }`);
  // The right side is evaluated before the assignment, so `A.features[1]` is still the Shell of
  // the old list. It now follows the groove.
  await design(
    `box('b', 30, 20, 10), { id: 'g', type: 'box', w: 4, d: 30, h: 9, at: [0, 0, 8], op: 'cut' }, A.features[1]`,
  );
  // The pending preview is cancelled and run directly, so the model is up to date before the dots
  // are read.
  await run(`editFeature('s'); A.cmd.cancelPreview(); A.cmd._run()`);
  const [here, there] = await run('dotsOf(A.cmd.values.faces[0])');
  expect([here, there[0] > 2, there[2]]).toEqual([[-9, 0, 10], true, 10]);
  // Seen from above, the far piece is in view for the click. Its dot differs from the stored
  // point, yet the whole pick must go.
  await run(`A.viewer.fit([0, 0, 1]); clickAt(...A.viewer.toScreen([${there}]).slice(0, 2))`);
  expect(await run('A.cmd.values.faces')).toEqual([]);
  await run('closeCommand(false)');
});

test('an open rim is one chain, which a seam does not join to the other rim', async () => {
  // Extruding a circle as a surface gives a tube without ends: a rim at z = 0, one at z = 9, and
  // the seam between them.
  await design(`{ id: 's', type: 'sketch', plane: 'XY', constraints: [], entities: [
      { id: 'c', t: 'circle', c: [0, 0], r: 5 }] },
    { id: 'x', type: 'extrude', sketch: 's', distance: 9, surface: true }, box('b', 5, 5, 5, [30, 0, 0])`);
  const chains = (n: number) =>
    run(
      `A.viewer.bodies[${n}].edges.map(edge => openChain(edgeItem(edge.body, edge)).map(one => Math.round(one.mid[2])))`,
    );
  const tube: number[][] = await chains(0);
  // Chains are reduced to the heights they contain. The seam gives an empty chain, and no chain
  // mixes 0 with 9.
  expect([...new Set(tube.map(chain => [...new Set(chain)].join()))].sort()).toEqual(['', '0', '9']);
  expect((await chains(1)).flat()).toEqual([]);
});

test('the cells of a fill are those of the model before the feature, and are ticked one by one or all', async () => {
  // The last feature removes the body, so the cells can only come from the model before it. The
  // plane at z = 4 parts the box into 400 and 600 mm³.
  await design(
    `box('a', 10, 10, 10), { id: 'p', type: 'plane', base: 'XY', offset: 4 }, { id: 'r', type: 'remove', body: 'a' }`,
  );
  await run(`addCommands({ probe: {
      defaults: () => ({ tools: [{ kind: 'body', body: 'a' }], tplanes: [{ kind: 'plane', id: 'p' }], cells: [] }),
      fields: () => [{ key: 'list', type: 'html', html: cellList }] } });
    openCommand('probe', A.features[2])`);
  const rows = await page.$$eval('#dialog .ticks label', labels =>
    labels.map(one => one.textContent!.trim()),
  );
  // The label and the volume run together in the text: "Cell 1" and "400 mm³".
  expect(rows).toEqual(['Cell 1400 mm³', 'Cell 2600 mm³']);
  // The link ticks all cells. The click after it unticks the first, which leaves index 1.
  await page.click('#dialog .link');
  await page.click('#dialog .ticks input');
  expect(await run('A.cmd.values.cells')).toEqual([1]);
});

test('face groups are coloured over their body, and go when it is hidden', async () => {
  // Counts the different colour triples among the vertices of all meshes that carry their own
  // colours.
  const colours = `new Set(A.viewer.world.children.flatMap(group => group.children).filter(one => one.material?.vertexColors && one.isMesh)
    .flatMap(mesh => mesh.geometry.attributes.color.array.join().match(/[^,]+,[^,]+,[^,]+/g))).size`;
  await design(`box('a', 10, 10, 10), { id: 'g', type: 'facegroups', body: 'a' }`);
  // A cube has six faces and so six colours. Once the body is hidden and the model rebuilt, no
  // coloured mesh may remain.
  expect([await run(colours), await run(`A.hidden.bodies.add('a'); rebuild(); ${colours}`)]).toEqual([6, 0]);
});
