// Commands worked in the whole window: picked in the view, typed, dragged, and opened again.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from '../browser';
import { inWindow, openWindow } from '../window';

let page: Page;
beforeAll(async () => {
  page = await openWindow('app/commands/index', 'engine/kernel/occt/index');
  await run('A.viewer.animDur = 0');
});
afterAll(closePages);

/**
 * The helpers are made before the window is open, so they get a way to ask for the page later.
 */
const { run, frames, tool } = inWindow(() => page);
const row = (key: string) => `#dialog [data-key="${key}"]`;
const type = async (key: string, text: string) => {
  // Three clicks select the whole text, so that typing replaces the old value and is not added to
  // it.
  await page.click(`${row(key)} input`, { count: 3 });
  await page.keyboard.type(text);
};
const ok = () => page.click('#dialog .primary');
const volume = () => run('A.result.bodies.reduce((sum, b) => sum + volume(b.shape), 0)');
/**
 * Two corners, the lowest first: [0][0] is the smallest x and [1][2] the greatest z.
 */
const box = (at = 0): Promise<number[][]> => run(`bounds(A.result.bodies[${at}].shape)`);

/**
 * The history is emptied along with the features, so a test can count its own steps from zero.
 * Hidden sketches are not reset here; a test that hides some has to show them again.
 */
async function start(features: object[], view = 'home') {
  await run(`closeCommand(false); A.features = ${JSON.stringify(features)}; A.history = []; rebuild();
    A.viewer.setView('${view}')`);
  await frames();
}
/**
 * Waits for the frames first, since a point projected while the view is still changing would give
 * a pixel that is soon wrong.
 */
async function seen(p: number[]): Promise<[number, number]> {
  await frames();
  return run(`A.viewer.toScreen([${p}]).slice(0, 2)`);
}
/** Clicks where a point of the model is seen, and waits until the preview has taken it in. */
async function pick(...p: number[]) {
  const [x, y] = await seen(p);
  // A small step from the side, so that the pointer really moves even when the same place is
  // clicked twice in a row.
  await page.mouse.move(x - 2, y);
  await page.mouse.click(x, y);
  await page.waitForFunction('!A.cmd?.timer');
}
/**
 * It stands centred on the origin with its foot at z 0, so its sides are at x 30 and -30 and y 20
 * and -20, and its top is at 20. The picks below are worked out from these.
 */
const block = { id: 'b', type: 'box', w: 60, d: 40, h: 20 };

test('a body follows its arrow without a rebuild, and ends where the field says', async () => {
  await start([block]);
  await tool('move');
  await pick(0, 0, 20);
  // The arrow keeps its size on the screen, so the place to grab it is given in pixels: 50 of them
  // from the middle of the body, turned into model units. The drag then goes on by 25 units.
  const pixel = await run('A.viewer.pixelSize()');
  const [from, to] = [await seen([50 * pixel, 0, 10]), await seen([50 * pixel + 25, 0, 10])];
  await run('globalThis.before = A.lastTimes');
  await page.mouse.move(...from);
  await page.mouse.down();
  await page.mouse.move(...to, { steps: 5 });
  await frames();
  const x = await run('A.cmd.values.x');
  // With a precision of -1 anything within 5 of 25 will do, as whole pixels seldom meet the exact
  // value. The checks after it use the x that was really reached.
  expect(x).toBeCloseTo(25, -1);
  // A rebuild would put another object into lastTimes, so the same one means that there was none.
  // Element 12 of the matrix is the shift along x: during the drag only the mesh moves.
  expect(await run('[A.lastTimes === before, A.viewer.bodies[0].mesh.matrix.elements[12]]')).toEqual([
    true,
    x,
  ]);
  await page.mouse.up();
  expect(await run('A.lastTimes === before')).toBe(false);
  expect((await box())[0][0]).toBeCloseTo(x - 30, 9);
  await ok();
  // The whole drag with all its steps is a single entry in the history.
  expect(await run('[A.features[1].t, A.history.length]')).toEqual([[x, 0, 0], 1]);
});

test('the origin of a move is picked anew where the preview shows the body', async () => {
  await start([block, { id: 'c', type: 'cylinder', radius: 8, height: 30, at: [60, 50, 0], op: 'new' }]);
  await tool('move');
  await pick(0, 0, 20);
  await page.click('#dialog [title="Point to Point"]');
  await pick(30, -20, 20);
  await pick(60, 50, 30);
  // From the corner 30, -20, 20 to 60, 50, 30 is a shift of 30, 70, 10, which takes the lowest
  // corner from -30, -20, 0 to 0, 50, 10.
  expect((await box())[0]).toEqual([0, 50, 10].map(v => expect.closeTo(v, 5)));
  await page.click(`${row('from')} button`);
  // This is where the preview shows the corner that was at -30, -20, 20. It has to be read as that
  // original corner: the shift is then 90, 70, 10 and the lowest corner lands on 60, 50, 10. Taken
  // as a plain coordinate it would give another result.
  await pick(0, 50, 30);
  expect((await box())[0]).toEqual([60, 50, 10].map(v => expect.closeTo(v, 5)));
});

test('picked edges are found again after the block has grown', async () => {
  await start([{ ...block, w: 20, d: 20 }]);
  await tool('fillet');
  for (const [x, y] of [
    [10, -10],
    [-10, -10],
    [10, 10],
  ])
    await pick(x, y, 10);
  // The fourth upright edge is hidden from the first view.
  await run(`A.viewer.setView('back')`);
  await pick(-10, 10, 10);
  await ok();
  // Each rounded edge loses (1 - π/4) · r² of its length. With radius 2 and four edges of 20 that
  // is 68.67 of 8000.
  expect(await volume()).toBeCloseTo(7931.33, 2);
  await page.click('#strip .chip', { count: 2 });
  for (const size of ['w', 'd', 'h']) await type(size, '30');
  await ok();
  // For edges of 30 the loss is 103.01 of 27,000. A single edge that was not found again would
  // leave over 25 more.
  expect(await volume()).toBeCloseTo(26_896.99, 2);
});

test('a choice that asks for a face takes the next click', async () => {
  const sketch = {
    type: 'sketch',
    plane: 'XY',
    constraints: [],
    entities: [{ id: 'c', t: 'circle', c: [50, 0], r: 5 }],
  };
  await start([
    { ...block, h: 30 },
    { id: 's', ...sketch },
  ]);
  await tool('extrude');
  await page.select(`${row('op')} select`, 'new');
  await page.select(`${row('extent')} select`, 'object');
  // No button of the field is pressed first: choosing the extent alone must make the face field
  // the active one. The height then comes from the top of the block, z 30.
  await pick(0, 0, 30);
  expect((await box(1))[1][2]).toBeCloseTo(30, 6);
  await page.select(`${row('extent')} select`, 'distance');
  // The field for the face is no longer wanted, so the next click must go to the profiles again.
  expect(await run('A.cmd.activeField.key')).toBe('profiles');
});

test('a hole goes exactly to a point of a sketch, and opens again with its screw size', async () => {
  const top = { o: [0, 0, 20], x: [1, 0, 0], n: [0, 0, 1] };
  const entities = [{ id: 'p', t: 'point', p: [12.5, 7.25] }];
  await start([block, { id: 's', type: 'sketch', plane: top, entities, constraints: [] }]);
  await tool('hole');
  await page.select(`${row('size')} select`, 'M6');
  const [x, y] = await seen([12.5, 7.25, 20]);
  // A few pixels off the point, so the exact coordinates below can only come from the sketch.
  await page.mouse.click(x + 3, y + 2);
  await ok();
  expect(await run('A.features[2].points')).toEqual([[12.5, 7.25, 20]]);
  await run('editFeature(A.features[2].id)');
  expect(await page.$eval(`${row('size')} select`, select => (select as HTMLSelectElement).value)).toBe('M6');
});

test('a point of a hidden sketch takes the hole where it lies, not from a face far below it', async () => {
  const high = { o: [0, 0, 90], x: [1, 0, 0], n: [0, 0, 1] };
  const sketch = (id: string, plane: object, x: number) => ({
    ...{ id, type: 'sketch', plane, constraints: [] },
    entities: [{ id: 'p', t: 'point', p: [x, 5] }],
  });
  await start([block, sketch('s', { ...high, o: [0, 0, 20] }, 10), sketch('t', high, -10)], 'top');
  await run(`A.hidden.sketches.add('s').add('t')`);
  await tool('hole');
  for (const x of [10, -10]) await pick(x, 5, 20);
  // Both clicks aim at the top of the block. The first finds the sketch point at z 20 and stays
  // tied to it through on; the point of the other sketch, 70 higher, is not used, and the click
  // counts as one on the face.
  expect(await run('A.cmd.values.points.map(item => [!!item.on, item.point[2]])')).toEqual([
    [true, 20],
    [false, 20],
  ]);
  // The hidden set outlives start, and later tests need their sketches visible.
  await run('A.hidden.sketches.clear()');
});

test('a click on the dot of a hole takes it back', async () => {
  await start([block]);
  await tool('hole');
  for (const x of [10, -10, 10]) await pick(x, 0, 20);
  // The third click falls on the first dot and removes it, so only the second is left.
  expect(await run('A.cmd.values.points.map(item => Math.round(item.point[0]))')).toEqual([-10]);
});

test('an edge that a preview shortened or took away can be picked and taken back', async () => {
  await start([block]);
  await tool('fillet');
  await pick(30, 0, 20);
  const one = await volume();
  await pick(0, -20, 20);
  expect(await run('A.cmd.values.edges.length')).toBe(2);
  // The rounding is as long as the other edge, less what the corner shares.
  expect(one - (await volume())).toBeCloseTo((2 ** 2 * (4 - Math.PI) * 60) / 4, -1);
  // The middle of the second edge no longer lies on the body, since the rounding has taken it
  // away, yet a click there must still find it.
  await pick(...(await run('A.cmd.values.edges[1].mid')));
  expect(await run('A.cmd.values.edges.length')).toBe(1);
});

test('a click on a round, or on its border, takes its edge back, also after the part has been moved', async () => {
  await start([block]);
  await tool('fillet');
  const edges = () => run('A.cmd.values.edges.map(({ mid }) => mid.map(Math.round))');
  for (const at of [[30, 0, 20], [0, -20, 20]]) await pick(...at); // biome-ignore format: points
  await pick(7, -20, 18);
  // A radius of 2 ends 2 below the top, so the click at z 18 was on the border of the second round
  // and took that edge out.
  expect(await edges()).toEqual([[30, 0, 20]]);
  await pick(7, -20, 20);
  await ok();
  await run(
    `A.features.push({ id: 'm', type: 'move', body: 'b', t: [13, 0, 0] }); rebuild(); editFeature(A.features[1].id)`,
  );
  // The middle of a round of radius 2 is 2 · (1 - 1/√2), about 0.6, in from the old corner on both
  // sides. The move of 13 puts that corner at x 43.
  await pick(43 - 0.6, 5, 20 - 0.6);
  expect(await edges()).toEqual([[13, -20, 20]]);
  await run('closeCommand(false)');
});

test('edges that run on smoothly are taken back together, since one would take the others with it', async () => {
  await start([block, { id: 'f', type: 'fillet', edges: { select: 'vertical' }, radius: 5 }]);
  await run(`const [{ key: body, edges }] = A.viewer.bodies;
    A.selection = edges.filter(({ pts }) => pts.every(p => p.z > 19.9)).map(({ id, mid }) => ({ kind: 'edge', body, id, mid }))`);
  await tool('chamfer');
  // The rounded block has four straight edges and four arcs round its top, and all eight come in
  // from the selection.
  await page.waitForFunction('A.cmd.values.edges.length === 8 && !A.cmd.timer');
  await pick(30, -12, 0);
  await pick(5, -19.5, 19.5);
  // A click on the chamfer of one top edge removes all eight; the edge at the foot, picked in
  // between, stays.
  expect(await run('A.cmd.values.edges.length')).toBe(1);
  await run('closeCommand(false)');
});

test('a number goes into the dialog after picks in the view, and the middle button adds nothing to it', async () => {
  await start([block]);
  await tool('fillet');
  await pick(30, -20, 5);
  const [x, y] = await seen([0, -20, 10]);
  await page.mouse.click(x, y, { button: 'middle' });
  await page.keyboard.type('5');
  // Typed with no click on the field: the digits must reach the radius although the last clicks
  // were in the view.
  expect(await run('[A.cmd.values.edges.length, A.cmd.values.radius]')).toEqual([1, 5]);
});

test('an area lights up under the pointer behind what was made from it, and a click leaves it out', async () => {
  const entities = [0, 30].map((x, i) => ({ id: `c${i}`, t: 'circle', c: [x, 0], r: 9.3 }));
  await start([{ id: 's', type: 'sketch', plane: 'XY', entities, constraints: [] }]);
  await tool('extrude');
  await page.waitForFunction('A.result.bodies.length === 2');
  const note = () => page.$eval('#dialog .info', info => info.textContent);
  expect(await note()).toMatch(/^Selected to begin with/);
  // The area lies at z 0, under the body already made from it, so hovering must look through that
  // body.
  const [x, y] = await seen([30, 0, 0]);
  await page.mouse.move(x, y);
  await page.waitForFunction(`A.hover?.region === 1`);
  await page.mouse.click(x, y);
  await page.waitForFunction('A.result.bodies.length === 1');
  expect(await note()).toMatch(/^It was selected before/);
});

test('the box of a value stands beside the part on which edges are picked', async () => {
  await start([{ ...block, w: 30, d: 20 }]);
  await tool('fillet');
  await pick(15, -10, 10);
  // Tries the four corners of the value box on the screen. If the view finds a face behind any of
  // them, the box covers the part.
  const covered = await run(`(() => {
    const { left, right, top, bottom } = document.querySelector('#manip .well').getBoundingClientRect();
    return [left, right].some(x => [top, bottom].some(y => A.viewer.pick(x, y, { faces: true })));
  })()`);
  expect(covered).toBe(false);
});

test('what is clicked next is taken by the next field: a path after its profile, a face for the plane beside it', async () => {
  const path = { id: 'l', t: 'line', a: [-30, 0], b: [-30, 25] };
  await start([
    { id: 's', type: 'sketch', plane: 'XZ', entities: [path], constraints: [] },
    {
      id: 'k',
      type: 'sketch',
      plane: 'XY',
      entities: [{ id: 'c', t: 'circle', c: [-30, 0], r: 6 }],
      constraints: [],
    },
  ]);
  await run(`openCommand('sweep')`);
  await pick(-28, -3, 0);
  await pick(-30, 0, 15);
  // The circle has radius 6 and the path is 25 long. This comes out only if the second click went
  // to the path and not to the profiles.
  expect(await volume()).toBeCloseTo(Math.PI * 36 * 25, 1);
  await ok();
  await run(`openCommand('offplane')`);
  await pick(-30, 0, 25);
  await type('offset', '7');
  await ok();
  // The sweep ends at z 25, and 7 is added.
  expect(await run('Object.values(A.result.planes)[0].o[2]')).toBeCloseTo(32, 6);
});

test('a profile turns about the line that was drawn for it, wherever that goes; areas are clicked first', async () => {
  const line = { id: 'l', t: 'line', a: [20, -5], b: [20, 40], cons: true };
  const rect = (id: string, x: number) => ({ id, t: 'rect', a: [x, 0], b: [x + 6, 9] });
  await start([
    { id: 's', type: 'sketch', plane: 'XZ', entities: [line, rect('r', 24), rect('q', 34)], constraints: [] },
  ]);
  await run('A.viewer.fit()');
  await tool('revolve');
  await page.waitForFunction('A.result.bodies.length === 2');
  // Both areas are taken at first. This click leaves out the farther one, which would add a second
  // ring to the volume.
  await pick(37, 0, 4);
  await pick(20, 0, 35);
  // The inner radius is the distance from the axis to the near side of the rectangle, which is 6
  // wide and 9 high: 24 - 20 = 4 now, and 24 - 15 = 9 after the line has moved.
  const ring = (r: number) => Math.PI * ((r + 6) ** 2 - r ** 2) * 9;
  expect(await volume()).toBeCloseTo(ring(4), 1);
  await ok();
  await run('A.features[0].entities[0].a[0] = A.features[0].entities[0].b[0] = 15; rebuild()');
  expect(await volume()).toBeCloseTo(ring(9), 1);
});
