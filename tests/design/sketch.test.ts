// Sketching as a person does it: planes picked, curves clicked, the result built into a body.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { inWindow, openWindow } from '../window';

let page: Page;
// The window opens once and serves all tests here, so what one test leaves in the page meets the
// next one unless beforeEach resets it. With animDur at 0 the view should reach its goal at once,
// and the perspective set here is what leaving a sketch has to bring back.
beforeAll(async () => {
  page = await openWindow('app/commands/index', 'app/params/propagate', 'engine/kernel/occt/index');
  await run(`A.viewer.animDur = 0; A.viewer.setProjection('perspective')`);
});
afterAll(closePages);

/**
 * The helpers take a function rather than the page itself, because page is still undefined when
 * this line runs and is only assigned in beforeAll.
 */
const { run, frames, tool, press } = inWindow(() => page);

// Any open sketch or command is closed before the features are emptied, so neither can work on a
// design that is gone. A.units and A.params are not set here: a test that needs parameters sets
// its own, and one that changes the unit puts it back.
beforeEach(async () => {
  await run(`A.sketcher.exit(false); closeCommand(false); A.features = []; A.history = []; A.hidden.sketches.clear();
    A.dirty = false; rebuild(); A.viewer.setView('home')`);
  await frames();
});

/** Clicks where a point of the model, or of the sketch on the XY plane, is seen. */
async function click(x: number, y: number, z = 0, count = 1) {
  // The screen position is worked out from the current view, so a view change still under way has
  // to be drawn first, or the click would land beside the point.
  await frames();
  const [px, py] = await run(`A.viewer.toScreen([${[x, y, z]}])`);
  // The pointer first stops two pixels to the left, so the page sees it move onto the point before
  // the button goes down, as with a hand-held mouse.
  await page.mouse.move(px - 2, py);
  await page.mouse.click(px, py, { count });
}
/**
 * The inner volume is the page's own function, not this one, as the string runs in the window. A
 * design without bodies gives 0.
 */
const volume = () => run('A.result.bodies.reduce((sum, b) => sum + volume(b.shape), 0)');

test('a profile clicked on a picked plane becomes a body, and the body follows the sketch', async () => {
  await tool('sketch');
  // No face is in the way in the empty design, so this point at z = 0 picks the XY plane. The
  // corners below are then clicked in that plane.
  await click(50, 50);
  expect(await run('[A.mode, A.viewer.projection]')).toEqual(['sketch', 'orthographic']);
  // The fifth corner repeats the first. That closes the outline, so five clicks give four lines
  // and leave no started line in clicks.
  for (const corner of [
    [-60, -50],
    [60, -50],
    [60, 50],
    [-60, 50],
    [-60, -50],
  ])
    await click(corner[0], corner[1]);
  expect(await run('[A.sketcher.ents.length, A.sketcher.clicks.length]')).toEqual([4, 0]);
  await page.click('#palette .primary');
  expect(await run('[A.mode, A.viewer.projection, A.dirty]')).toEqual(['model', 'perspective', true]);
  await tool('extrude');
  await page.click('#dialog .primary');
  // The depth is read from the new extrude instead of being written here, so the test holds for
  // whatever distance the dialog offers.
  const depth = await run('A.features[1].distance');
  expect(await volume()).toBeCloseTo(120 * 100 * depth, 3);

  await page.click('#strip .chip', { count: 2 });
  await tool('dimension');
  // The first click takes the bottom edge, which runs from -60 to 60 at y = -50, and the second
  // places its dimension below it. Typing 200 then stretches the width from 120 to 200 while the
  // height stays 100.
  await click(0, -50);
  await click(0, -80);
  await press('2', '0', '0', 'Enter');
  await tool('finish');
  // The extrude was not opened again. Its volume can only change because finishing the sketch
  // rebuilt what depends on it.
  expect(await volume()).toBeCloseTo(200 * 100 * depth, 3);
});

test('a new sketch closes the command that is open, but keeps one that Enter has just confirmed', async () => {
  // Enter confirms the box, so it has to survive the start of the sketch as the one feature.
  await run(`openCommand('box')`);
  await press('Enter');
  await tool('sketch');
  expect(await run('[A.mode, A.cmd, A.features.length]')).toEqual(['pickPlane', null, 1]);
  await press('Escape');
  // This extrude is left unconfirmed. Starting a sketch drops it, so the count stays at 1 and
  // A.cmd is null again.
  await tool('extrude');
  await tool('sketch');
  expect(await run('[A.mode, A.cmd, A.features.length]')).toEqual(['pickPlane', null, 1]);
  await press('Escape');
});

/**
 * This is source text, not an object: each run that splices it in builds a fresh sketch in the
 * page. The line starts at y = 1e-8 although it is constrained to be horizontal, so solved
 * coordinates written back into the feature would show up in a comparison of the JSON.
 */
const SKETCH = `{ id: 'sk1', type: 'sketch', name: 'Sketch1', plane: 'XY', constraints: [
  { id: 'k1', t: 'horizontal', refs: [{ e: 'a' }] }, { id: 'k2', t: 'len', refs: [{ e: 'a' }], v: 30, lp: [0, -9] }],
  entities: [{ id: 'a', t: 'line', a: [0, 1e-8], b: [30, 0] }] }`;

test('a sketch that was only looked at leaves the design as it was', async () => {
  // The first sketch that is entered after the start.
  await run(`A.sketcher.entered = null; A.features = [${SKETCH}]; rebuild()`);
  // The copy is text and is taken after the rebuild, so it cannot change along with the features,
  // and whatever the rebuild itself writes is already in it.
  const before = await run('JSON.stringify(A.features)');
  await page.click('#strip .chip', { count: 2 });
  await frames();
  expect(await page.$$eval('#labels .dimlabel', labels => labels.map(l => l.textContent))).toEqual(['30']);
  expect(await run('A.viewer.projection')).toBe('orthographic');
  await tool('finish');
  // Looking must cost nothing: no step to undo, no unsaved change, and no sign of one in the
  // title.
  expect(await run('[A.history.length, A.dirty, document.title]')).toEqual([0, false, 'Untitled - Kelderon']);
  expect(await run('JSON.stringify(A.features)')).toBe(before);
});

test('a click picks the smallest area under it', async () => {
  await run(`A.features = [{ id: 'sk1', type: 'sketch', plane: 'XY', constraints: [], entities: [
    { id: 'r', t: 'rect', a: [-50, -50], b: [50, 50] }, { id: 'c', t: 'circle', c: [0, 0], r: 20 }] }];
    rebuild(); A.viewer.setView('top')`);
  await tool('extrude');
  // The field is emptied first, so that the volume below comes from the click alone and not from
  // something the dialog had chosen already.
  await page.click('#dialog [title=Clear]');
  // The point is inside the square but outside the circle of radius 20. Both the whole square and
  // the square without the circle cover it, and the second is smaller.
  await click(35, 0);
  await page.click('#dialog .primary');
  // The area is 100 * 100 - π * 20², about 8743.36, and a depth of 10 makes that 87,433.6. The
  // whole square would give 100,000.
  expect(await volume()).toBeCloseTo(87_433.6, 1);
  // The point (50, 10) is on the right edge of the square. The pick finds the curve exactly there,
  // while eight pixels further right it must find nothing.
  const [curve, beside] = await run(`A.hidden.sketches.clear(); rebuild();
    [0, 8].map(off => { const [x, y] = A.viewer.toScreen([50, 10, 0]); return A.sketcher.pickCurve(x + off, y); })`);
  expect([curve.entity, curve.sketch, beside]).toEqual(['r', 'sk1', null]);
});

test('a sketch on a face stands in its plane; a construction plane just behind the face is meant too', async () => {
  await run(
    `A.features = [{ id: 'bx1', type: 'box', w: 80, d: 60, h: 20 }]; rebuild(); A.viewer.setView('top')`,
  );
  await frames();
  // The top face is at z = 20, and the construction plane is put 0.3 and then 0.7 below it. The
  // nearer plane wins over the face, the farther one does not, so the limit lies between the two.
  const behind = await run(`[0.3, 0.7].map(depth => {
    A.result.planes = { p: { o: [0, 0, 20 - depth], x: [1, 0, 0], n: [0, 0, 1] } };
    A.sketcher.startPlanePick();
    const [x, y] = A.viewer.toScreen([10, 10, 20]);
    const hit = A.sketcher.planeHit(x, y);
    A.sketcher.cancelPlanePick();
    return hit.ref ?? hit.face.kind;
  })`);
  expect(behind).toEqual(['p', 'face']);
  // The planes were written straight into the result, so they are taken out again before the real
  // pick; otherwise the last one would still be there.
  await run('A.result.planes = {}');
  await tool('sketch');
  await click(10, 10, 20);
  // The click was at (10, 10), yet the origin of the sketch is (0, 0, 20): the height comes from
  // the face, not the position from the pointer.
  const { o, x, n, face } = await run('A.sketcher.plane');
  expect([o, x, n]).toEqual([
    [0, 0, 20],
    [1, 0, 0],
    [0, 0, 1],
  ]);
  expect(face.p[2]).toBeCloseTo(20, 6);
});

test('over the labels of a sketch, too, the wheel zooms and the middle button moves the view', async () => {
  await run(`A.features = [${SKETCH}]; rebuild()`);
  await page.click('#strip .chip', { count: 2 });
  await frames();
  await page.hover('#labels .dimlabel');
  const seen = () => run('[A.viewer.pixelSize(), A.viewer.target.x]');
  // A smaller pixelSize means that a pixel covers less of the model, so the view is closer. The
  // wheel has to shrink it by more than a tenth.
  const [size] = await seen();
  await page.mouse.wheel({ deltaY: 300 });
  const [closer, x] = await seen();
  expect(closer).toBeLessThan(size * 0.9);
  // Zooming shifts the label on the screen, so the pointer has to find it again before the middle
  // button goes down; the drag must start on the label to prove anything.
  await frames();
  await page.hover('#labels .dimlabel');
  await page.mouse.down({ button: 'middle' });
  await page.mouse.move(900, 300);
  await page.mouse.up({ button: 'middle' });
  expect((await seen())[1]).not.toBeCloseTo(x, 3);
});

test('a sketch moves to another plane as one step, and parameters drive it while it is open', async () => {
  // The length constraint, index 1, gets the parameter as its expression. With planePickFor set,
  // the pick moves the existing sketch instead of starting a new one.
  await run(`A.params = { width: { expr: '30' } };
    A.features = [${SKETCH}]; A.features[0].constraints[1].expr = 'width'; rebuild();
    A.planePickFor = 'sk1'; A.sketcher.startPlanePick()`);
  // This point has y = 0 and lies well above the XY plane, so the click means the XZ plane, whose
  // normal is (0, -1, 0) here.
  await click(50, 0, 50);
  expect(await run('[A.mode, A.features[0].plane.n, A.history.length]')).toEqual(['model', [0, -1, 0], 1]);
  await page.click('#strip .chip', { count: 2 });
  // The sketch is open at this moment, so the new value must reach the sketcher's own entities.
  // Finishing then stores 45 in the feature.
  await run(`A.params.width.expr = '45'; rebuildFromParams()`);
  expect(await run('A.sketcher.ents[0].b[0] - A.sketcher.ents[0].a[0]')).toBeCloseTo(45, 6);
  await tool('finish');
  expect(await run('A.features[0].constraints[1].v')).toBe(45);
});

test('sizes typed with parameters while drawing follow them', async () => {
  await run(`A.params = { w: { expr: '30' } }; A.sketcher.enter('XY', null)`);
  await tool('rect');
  await click(0, 0);
  // With w = 30 the text gives 60. Only the first of the two sizes has been typed, hence true and
  // false; Tab then leads to the second.
  await press('2', '*', 'w');
  // Scripts can read along.
  expect(await run('[A.sketcher.typedVals[0], A.sketcher.typedTouched]')).toEqual([60, [true, false]]);
  await press('Tab', 'w', 'Enter');
  expect(await run('A.sketcher.typedTouched')).toBeNull();
  await tool('slot');
  // The two clicks set the ends of the slot, w is typed as its width, and the click after that
  // completes it.
  for (const x of [0, 40]) await click(x, -40);
  await press('w');
  await click(20, -30);
  await run(`A.params.w.expr = '20'; rebuildFromParams()`);
  // With w at 20 the rectangle measures 40 by 20. The slot keeps half its typed width, 10, and the
  // brackets make a sum such as a+b be halved as a whole.
  expect(await run(`A.sketcher.cons.flatMap(({ expr, v }) => expr ? [[expr, v]] : [])`)).toEqual([
    ['2*w', 40],
    ['w', 20],
    ['(w)/2', 10],
  ]);
});

test('undo takes back the last line of a chain; opening another sketch keeps what was drawn', async () => {
  await run(`A.features = [${SKETCH}, { ...${SKETCH}, id: 'sk2', plane: 'XZ' }]; rebuild()`);
  await page.click('#strip .chip', { count: 2 });
  await tool('line');
  // Three clicks make two joined lines, which with the line already in the sketch is three
  // entities. Undo removes one of them and leaves two.
  for (const y of [40, 60, 80]) await click(-40, y);
  await page.keyboard.down('Control');
  await press('z');
  await page.keyboard.up('Control');
  expect(await run('A.sketcher.ents.length')).toBe(2);
  await tool('spline');
  // The spline is not finished by hand. Opening the second sketch has to complete it and store the
  // first sketch, whose three entities are the old line, the remaining new line and the spline.
  for (const y of [40, 60]) await click(40, y);
  await page.click('#strip .chip:nth-child(2)', { count: 2 });
  expect(await run('[A.sketcher.editF.id, A.features[0].entities.length]')).toEqual(['sk2', 3]);
});

test('the view turns back to the model after a sketch, also when the design takes long to rebuild', async () => {
  // The clock is replaced by a number the test moves itself, and each timeline hook adds 1000 to
  // it, so the rebuild on exit seems to outlast the 450 of the animation. Deleting the own
  // property of performance afterwards uncovers the built-in now again.
  const ways = await run(`(async () => {
    const { drawTimeline } = await load('/src/app/document/hooks.ts');
    const towards = () => A.viewer.camera.position.clone().sub(A.viewer.target).normalize();
    const before = towards();
    const frame = () => new Promise(requestAnimationFrame).then(() => towards().dot(before));
    A.sketcher.enter('XY', null);
    await frame();
    let now = 0;
    performance.now = () => now;
    A.viewer.animDur = 450;
    drawTimeline.fill(() => (now += 1000));
    A.sketcher.exit(false);
    const ways = [await frame()];
    now += 450;
    ways.push(await frame());
    delete performance.now;
    A.viewer.animDur = 0;
    return ways;
  })()`);
  // These are dot products of unit vectors, where 1 means the same direction. Had the slow rebuild
  // counted as animation time, the first frame would already be at 1; one full duration later it
  // has to be.
  expect(ways[0]).toBeLessThan(0.9);
  expect(ways[1]).toBeCloseTo(1, 6);
});

test('the part stays where it was after a sketch, and in sight when the view was zoomed over low and high faces', async () => {
  const sketch = 'A.sketcher.enter({ o: [0, 0, 10], x: [1, 0, 0], n: [0, 0, 1] })';
  await run(`A.features = [{ id: 'bx1', type: 'box', w: 80, d: 60, h: 10 },
    { id: 'bx2', type: 'box', w: 20, d: 20, h: 90, op: 'join' }]; rebuild();
    A.viewer.animateTo([1, -1, 1], [0, 0, 1], [5, 6, 45])`);
  await frames();
  await run(sketch);
  await frames();
  await run('A.sketcher.exit(false)');
  await frames();
  // Nothing was zoomed or moved in the sketch, so the target returns exactly, its height of 45
  // included, although the sketch lies at 10.
  expect(await run('A.viewer.target.toArray()')).toEqual([5, 6, 45]);
  await run(sketch);
  // The view zooms in over the low box at x = 30 and out again over the tower at x = 0. After that
  // the target has to be at 10, the height of the low face and of the sketch plane.
  for (const x of [30, 0]) {
    await frames();
    const [px, py] = await run(`A.viewer.toScreen([${x}, 0, 10])`);
    await page.mouse.move(px, py);
    await page.mouse.wheel({ deltaY: x ? 600 : -600 });
  }
  await run('A.sketcher.exit(false)');
  await frames();
  expect(await run('A.viewer.target.z')).toBeCloseTo(10, 6);
});

test('F6 shows the whole sketch, also what reaches beyond the part', async () => {
  // The line is pushed in directly, past the drawing tools, so render has to be called for it. It
  // is 480 wide beside a box of 20.
  await run(`A.features = [{ id: 'b', type: 'box', w: 20, d: 20, h: 5, op: 'new' }]; rebuild(); A.sketcher.enter('XY');
    A.sketcher.ents.push({ id: 'far', t: 'line', a: [-310, 40], b: [170, 260] }); A.sketcher.render()`);
  await press('F6');
  await frames();
  const ends: number[][] = await run(
    'A.sketcher.ents.map(({ a, b }) => [a, b].map(p => A.viewer.toScreen([...p, 0]))).flat()',
  );
  const { left, right, top, bottom } = await page.$eval('#view', view =>
    view.getBoundingClientRect().toJSON(),
  );
  expect(ends.filter(([x, y]) => x < left || x > right || y < top || y > bottom)).toEqual([]);
  // Being inside the window is not enough, since a view zoomed far out would pass too. The line
  // also has to fill over a quarter of the width.
  expect(Math.abs(ends[1][0] - ends[0][0])).toBeGreaterThan((right - left) / 4);
});

test('the grid lies under the sketch, however flat the view', async () => {
  // Entering a sketch switches to orthographic, so the perspective and the low view have to be set
  // after it.
  await run(`A.sketcher.enter('XY', null); A.viewer.setProjection('perspective');
    A.viewer.animateTo([1, -1.2, 0.5], [0, 0, 1], [0, 0, 0], 250)`);
  await frames();
  // Each part of the grid is tested at its own lowest height: the sketch origin must fall within
  // its extent in x and y.
  const seen = await run(`A.sketcher.gridGroup.children.map(({ geometry }) => {
    geometry.computeBoundingBox();
    return geometry.boundingBox.containsPoint({ x: 0, y: 0, z: geometry.boundingBox.min.z });
  })`);
  expect(seen).toEqual([true, true]);
});

test('a text is typed beside the sketch, follows its dialog live, and becomes a body', async () => {
  const box = (key: string) => `#dialog [data-key=${key}] :is(input, textarea)`;
  await run(`A.sketcher.enter('XY'); A.sketcher.setTool('sktext')`);
  await click(-20, 10);
  await press('I', 'Enter', 'l'); // the click left the caret in the box, and Enter stays there
  expect(await run('A.cmd.values.text')).toBe('I\nl');
  await press('Backspace', 'Backspace');
  // Three clicks select the old size, so the typed digits replace it instead of being added to it.
  await page.click(box('size'), { count: 3 });
  await press(...'20.48');
  await page.waitForFunction('A.sketcher.skText?.size === 20.48');
  // In the size field Enter confirms the command, unlike in the text box, where it starts a new
  // line.
  await press('Enter');
  await page.waitForFunction('!A.cmd');
  await run(`A.sketcher.setTool('sktext')`);
  await click(10, 10);
  // The second text is emptied again before finishing, so it must leave no entity: only the first
  // one is counted.
  await press('x', 'Backspace');
  await tool('finish');
  expect(await run('[A.mode, A.cmd, A.features[0].entities.length]')).toEqual(['model', null, 1]);

  await tool('extrude');
  await page.click('#dialog .primary');
  // The I of the font is 202 by 1493 of its 2048 units.
  expect(await volume()).toBeCloseTo(2.02 * 14.93 * (await run('A.features[1].distance')), 1);
});

test('a conic asks how far it goes to its apex, in plain numbers whatever the unit', async () => {
  await run(`A.units = 'in'; A.sketcher.enter('XY'); A.sketcher.setTool('conic')`);
  await click(-40, 0);
  await click(40, 0);
  await click(0, 40);
  await press('Escape'); // closes the field, but keeps what was clicked
  // This point lies beyond the apex at y = 40. It adds no fourth click and completes nothing, and
  // the number typed next is taken up while it is being typed.
  await click(20, 60);
  await press('0', '.', '7');
  expect(await run('[A.sketcher.clicks.length, A.sketcher.conicRho]')).toEqual([3, 0.7]);
  // The x makes the entry unreadable as a number, so Enter creates nothing and the three clicks
  // remain for another try.
  await press('x', 'Enter');
  expect(await run('[A.sketcher.ents.length, A.sketcher.clicks.length]')).toEqual([0, 3]);
  await press('1', '.', '5', 'Enter');
  expect(await run('A.sketcher.ents.length')).toBe(0); // no conic goes beyond its apex
  await press('0', '.', '8', 'Enter');
  // The unit has to be put back here, as beforeEach leaves it alone. The 0.8 typed under inches is
  // still 0.8 below, so it was not converted as a length.
  await run(`A.units = 'mm'`);
  const [{ apex, rho }] = await run('A.sketcher.ents');
  expect([apex, rho]).toEqual([[0, 40], 0.8]);
});

test('a face projected into a sketch extrudes, and a curve of another sketch lands on that face', async () => {
  await run(`A.features = [
    { id: 'sk1', type: 'sketch', plane: 'XY', constraints: [], entities: [
      { id: 'r', t: 'rect', a: [-30, -20], b: [30, 20] }, { id: 'h', t: 'circle', c: [10, 0], r: 8 }] },
    { id: 'ex1', type: 'extrude', sketch: 'sk1', profiles: [0], distance: 10, op: 'new' },
    { id: 'sk2', type: 'sketch', plane: { o: [0, 0, 30], x: [1, 0, 0], n: [0, 0, 1] }, constraints: [],
      entities: [{ id: 'q', t: 'line', a: [-25, 15], b: [60, 15] }] }]; rebuild()`);
  const plate = await volume();
  await run(`A.sketcher.enter({ o: [0, 0, 10], x: [1, 0, 0], n: [0, 0, 1] }); A.sketcher.setTool('project')`);
  // The point is on the plate but clear of the hole, which reaches from x = 2 to 18, so the click
  // takes the face.
  await click(-20, 0, 10);
  await run(`A.sketcher.setTool('intcurve')`);
  await click(-10, 15, 30);
  await click(-20, 0, 10);
  // The line runs on to x = 60 but the plate ends at 30, so the landed curve stops there. Its last
  // number is 0, not 10, because points are kept relative to the sketch plane.
  expect(await run(`A.sketcher.ents.at(-1).pts.at(-1).map(v => +v.toFixed(3))`)).toEqual([30, 15, 0]);
  // Leaving with true stores the sketch, as index 3 after the three features above. The landed
  // curve starts at x = -25, inside the outline, so it does not divide the profile.
  await run(`A.sketcher.exit(true);
    A.features.push({ id: 'ex2', type: 'extrude', sketch: A.features[3].id, profiles: [0], distance: 10, op: 'new' }); rebuild()`);
  // Twice the volume means that the hole was projected along with the outline; without it the
  // second body would be larger than the plate.
  expect(await volume()).toBeCloseTo(2 * plate, 3);
});
