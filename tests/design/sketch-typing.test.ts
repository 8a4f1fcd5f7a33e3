// Drawing as a person does it, with values typed on the way.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { inWindow, openWindow } from '../window';

let page: Page;
beforeAll(async () => {
  page = await openWindow('engine/kernel/occt/index', 'app/shell/run');
  await run('A.viewer.animDur = 0');
});
afterAll(closePages);

const { run, frames, tool, press } = inWindow(() => page);
/**
 * Each character is a key press of its own, and Enter takes the value.
 */
const typed = (text: string) => press(...text, 'Enter');

async function move(x: number, y: number) {
  // Asks for the place on the screen anew at each call, so the points of a sketch stay right after
  // a zoom. The test sketches lie on the ground, hence z = 0.
  const [px, py] = await run(`A.viewer.toScreen([${[x, y, 0]}])`);
  // Coming from two pixels beside it makes the pointer travel even where it already stands.
  await page.mouse.move(px - 2, py);
  await page.mouse.move(px, py);
}
async function click(...points: [number, number][]) {
  for (const [x, y] of points) {
    await move(x, y);
    await page.mouse.down();
    await page.mouse.up();
  }
}
const said = () => page.$eval('#pDof', line => line.textContent);
const volume = () => run('A.result.bodies.reduce((sum, b) => sum + volume(b.shape), 0)');

beforeEach(async () => {
  // The page is shared by all tests here, so sketch, features, unit, parameters and view go back
  // to a known state before each.
  await run(
    `A.sketcher.exit(false); A.features = []; A.units = 'mm'; A.params = {}; rebuild(); A.viewer.setView('home')`,
  );
  await frames();
  await tool('sketch');
  await frames();
  await click([50, 50]);
  await frames();
  // The wheel acts where the pointer is, so it is put on the origin first.
  await move(0, 0);
  await page.mouse.wheel({ deltaY: 240 });
  await frames();
});

test('a bracket is drawn, sized, dragged, built and changed', async () => {
  await click([0, 0]);
  await move(30, 0);
  await typed('60');
  await move(60, 5);
  await typed('10');
  // The last click meets the first point: that closes the outline, leaves six lines, and ends the
  // chain with no click pending.
  await click([10, 10], [10, 40], [0, 40], [0, 0]);
  expect(await run('[A.sketcher.ents.length, A.sketcher.clicks.length]')).toEqual([6, 0]);
  await press('c');
  await click([40, 5]);
  await move(42, 5);
  await typed('6');
  expect(await said()).toBe('Free to move: 5 curves');

  // The hole is loose: it goes where it is dragged, and keeps its size.
  await press('Escape');
  // The hole has its centre at x = 40 and radius 3, so this takes hold of its rim. The drag has to
  // move it and not make it larger.
  await move(43, 5);
  await page.mouse.down();
  await move(46, 6);
  await move(51, 6);
  await page.mouse.up();
  const hole = await run('A.sketcher.ents[6]');
  expect(hole).toMatchObject({ r: expect.closeTo(3, 4) });
  expect(hole.c[0]).toBeGreaterThan(45);

  await press('d');
  await click([5, 40], [5, 46]);
  await typed('10');
  await click([0, 20], [-8, 20]);
  await typed('40');
  await click([hole.c[0], hole.c[1]], [0, 20], [20, 20]);
  await typed('45');
  // The 45 typed just before has already moved the hole, so it is picked at its new place.
  await click([45, hole.c[1]], [20, 0], [52, 16]);
  await typed('5');
  expect(await said()).toBe('Fully constrained');

  await tool('finish');
  await tool('extrude');
  await page.click('#dialog .primary');
  const depth = await run('A.features[1].distance');
  // The foot is width × 10, the upright adds 10 × 30, and the hole of radius 3 takes off 9π. For a
  // width of 60 that is about 871.73.
  const area = (width: number) => width * 10 + 300 - 9 * Math.PI;
  expect(await volume()).toBeCloseTo(area(60) * depth, 2);

  await page.click('#strip .chip', { count: 2 });
  await frames();
  // Labels are found by the exact text they show, so this needs the size to read 60 at that
  // moment.
  await page.click('::-p-xpath(//*[@id="labels"]/*[.="60"])', { count: 2 });
  await typed('80');
  await tool('finish');
  expect(await volume()).toBeCloseTo(area(80) * depth, 2);
});

test('a typed size is taken when another one is opened', async () => {
  await press('r');
  await click([0, 0], [40, 30]);
  await press('d');
  await click([20, 0], [20, -8]);
  await typed('50');
  await click([50, 15], [58, 15]);
  await typed('35');
  await press('Escape');
  const open = (size: string) => page.click(`::-p-xpath(//*[@id="labels"]/*[.="${size}"])`, { count: 2 });
  await open('50');
  // No Enter follows: opening the other dimension has to take the 88.
  await press(...'88');
  await open('35');
  await typed('42');
  expect(await run('A.sketcher.cons.flatMap(c => c.v ?? [])')).toEqual([88, 42]);
});

/** The fields follow the pointer from frame to frame. */
async function fields() {
  await frames();
  return page.$$eval('#inline input', inputs => inputs.map(input => input.value));
}
const lineEnd = () => run('A.sketcher.ents.at(-1).b.map(v => Math.round(v * 1e4) / 1e4)');

test('the fields of a line follow the pointer until one is typed into', async () => {
  await run('A.sketcher.snapGrid = false');
  await click([0, 0]);
  await move(-43.3, -25);
  const [length, angle] = (await fields()).map(Number);
  expect([length, angle]).toEqual([expect.closeTo(50, 0), expect.closeTo(30, 0)]);
  // The first Tab leads to the angle and the second back to the length. A line of 50 at 45° ends
  // 50 × cos 45° = 35.3553 away on each axis, on the side where the pointer was.
  await press('Tab', '4', '5');
  await press('Tab', '5', '0', 'Enter');
  expect(await lineEnd()).toEqual([-35.3553, -35.3553]);

  // The next piece of the chain starts with fresh fields; Tab alone holds nothing.
  await press('Tab', 'Tab');
  // From (−35.36, −35.36) to here it is about 55.4, so the length follows the pointer again
  // although Tab went through both fields.
  await move(-35, 20);
  expect(Number((await fields())[0])).toBeCloseTo(55, 0);
  // Letters belong to the field, not to the tools.
  await press('t', 'Escape');
  expect(await run('[A.sketcher.tool, A.sketcher.clicks.length, A.sketcher.ents.length]')).toEqual([
    'line',
    0,
    1,
  ]);
});

test('what cannot be read beside a shape stays red; nothing is drawn until it is corrected or deleted', async () => {
  const wrong = () => page.$$eval('#inline [aria-invalid] ~ .why', notes => notes.map(n => n.textContent));
  const drawn = () => run('A.sketcher.ents.map(e => [e.t, e.r])');
  await press('c');
  await click([0, 0]);
  // A second click on the centre would give a circle of no size: nothing is drawn, and nothing is
  // marked as wrong.
  await click([0, 0]);
  expect(await wrong()).toEqual([]);
  await move(10, 0);
  await typed('Q7');
  expect([await wrong(), await drawn()]).toEqual([['There is no parameter "Q7"'], []]);
  // A click does not get round the unreadable text: it stays in the field, and no circle appears.
  await click([12, 0]);
  expect([await fields(), await drawn()]).toEqual([['Q7'], []]);
  await press('Backspace', 'Backspace');
  await typed('3 1/2 cm');
  // The field holds the diameter: 3 1/2 cm are 35 mm, so the radius is 17.5.
  expect(await drawn()).toEqual([['circle', expect.closeTo(17.5, 6)]]);

  await click([0, 0]);
  await move(10, 0);
  await press('-', '8', 'Enter');
  expect(await wrong()).toEqual(['This has to be more than 0 mm']);
  // With its text deleted the field follows the pointer again: 11 from the centre shows as a
  // diameter of 22.
  await press('Backspace', 'Backspace');
  await move(11, 0);
  expect(Number((await fields())[0])).toBeCloseTo(22, 0);
});

test('Finish Sketch takes what was typed, and names what it leaves out', async () => {
  const sizes = () => run(`A.features[0]?.constraints.flatMap(c => c.v ?? [])`);
  await press('c');
  await click([0, 0]);
  await move(10, 0);
  await press('Q', '7');
  await tool('finish');
  await page.waitForSelector(
    '.toast::-p-text(Diameter “Q7” was left out of the sketch. There is no parameter)',
  );
  // A sketch without sizes would answer an empty list; undefined means that no feature was made at
  // all.
  expect(await sizes()).toBeUndefined();

  await run(`A.sketcher.enter('XY')`);
  await press('r');
  await click([0, 0]);
  await move(30, 20);
  // Neither field gets an Enter, so Finish Sketch itself has to take both values.
  await press('8', '0', 'Tab', '5', '0');
  await tool('finish');
  expect(await sizes()).toEqual([80, 50]);

  await run(`A.sketcher.enter('XY', A.features[0])`);
  await frames();
  await (await page.$$('.dimlabel'))[0].click({ count: 2 });
  await press(...'70.7');
  await tool('finish');
  expect(await sizes()).toEqual([70.7, 50]);
});

test('ø and R are read in every round size, and refused in others', async () => {
  await run(`A.params = { w: { expr: '18' } }`);
  const sizes = `A.sketcher.ents.filter(e => e.r).map(e => e.r)`;
  const kept = `A.sketcher.cons.at(-1)?.expr`;
  // Each row has a tool, its clicks, the typed text, the radius that must come out, and the
  // expression that is kept, if any. `ø` halves the value and `R` takes it as it is: `øw` with w =
  // 18 gives 9, and 1/8 in gives 3.175 mm.
  for (const [id, clicks, text, radius, expr] of [
    ['circle', [[0, 0]], 'ø8,4', 4.2],
    ['circle', [[0, 0]], 'R5', 5],
    ['circle', [[0, 0]], 'øw', 9, 'w'],
    [
      'slot',
      [
        [-10, 0],
        [10, 0],
      ],
      'r2.5',
      2.5,
    ],
    [
      'slot2',
      [
        [-10, 0],
        [10, 0],
      ],
      'ø7',
      3.5,
    ],
    [
      'slotc',
      [
        [0, 0],
        [10, 0],
      ],
      'R 1/8 in',
      3.175,
    ],
    [
      'slot3a',
      [
        [-10, 0],
        [10, 0],
        [0, 6],
      ],
      'R2',
      2,
    ],
  ] as [string, [number, number][], string, number, string?][]) /* biome-ignore format: a table */ {
    await run(`A.sketcher.ents = []; A.sketcher.cons = []; A.sketcher.setTool('${id}')`);
    await click(...clicks);
    await move(2, 9);
    await page.keyboard.type(`${text}\n`);
    // The typed text stands on both sides so that a failing row shows which one it was. A slot has
    // more than one round curve, so one with the right radius is enough.
    expect([text, await run(sizes), await run(kept)]).toEqual([
      text,
      expect.arrayContaining([expect.closeTo(radius, 6)]),
      expr,
    ]);
  }
  await run(`A.sketcher.setTool('polyin')`);
  await click([0, 0]);
  await move(0, 9);
  await page.keyboard.type('R6\n');
  // For this polygon `R` is the distance from the centre to a corner, and the centre is the
  // origin.
  const corner = 'Math.hypot(...A.sketcher.ents.find(e => e.a).a)';
  expect(await run(corner)).toBeCloseTo(6, 4);
  await press('Escape', 'r');
  await click([0, 0]);
  await move(9, 9);
  await page.keyboard.type('ø8\n');
  expect(await page.$eval('#inline .why', note => note.textContent)).toBe('"ø" does not belong in a number');
});

test('a dimension that follows a parameter shows its expression, and keeps it', async () => {
  await run(`A.params = { w: { expr: '20', unit: 'mm', comment: '' } }`);
  await click([0, 0], [30, 10]);
  await press('Escape', 'd');
  await click([15, 5], [10, 20]);
  await typed('w*2');
  const edit = () => page.click('#labels .dimlabel', { count: 2 });
  await frames();
  await edit();
  expect(await fields()).toEqual(['w*2']);
  // A click beside it commits as Enter does, and does nothing else.
  await click([-20, -20]);
  // The parameter is 20, so `w*2` gives 40. Value and expression are both kept.
  expect(
    await run('[A.sketcher.cons.at(-1).v, A.sketcher.cons.at(-1).expr, A.sketcher.hist.length]'),
  ).toEqual([40, 'w*2', 3]);
  expect(await fields()).toEqual([]);
});

test('what a sketch could not take it takes once another side is longer', async () => {
  // A triangle with sides 50, 40 and 30, whose last side should follow c = 95. That cannot close,
  // as 50 + 40 is only 90. With 60 in place of 40 the two reach 110, and the 95 fits.
  await run(`A.sketcher.exit(false); A.params = { c: { expr: '95' } };
    const corners = [[0, 0], [50, 0], [18, 24]];
    const sides = corners.map((a, i) => ({ id: 'e' + i, t: 'line', a, b: [...corners[(i + 1) % 3]] }));
    const joints = sides.map((_, i) => ({ t: 'coincident', refs: [{ e: 'e' + i, k: 'b' }, { e: 'e' + (i + 1) % 3, k: 'a' }] }));
    const sizes = [50, 40, 30].map((v, i) => ({ t: 'len', refs: [{ e: 'e' + i }], v, ...(i === 2 && { expr: 'c' }) }));
    A.features = [{ id: 's', type: 'sketch', plane: 'XY', entities: sides,
      constraints: [...joints, ...sizes].map((c, i) => ({ ...c, id: 'c' + i })) }];
    rebuild(); A.sketcher.enter('XY', A.features[0])`);
  await frames();
  await page.click('#labels .dimlabel::-p-text(40)', { count: 2 });
  await typed('60');
  await tool('finish');
  // The first three constraints are the joints of the corners; the sizes come after them.
  expect(await run('A.features[0].constraints.slice(3).map(c => c.v)')).toEqual([50, 60, 95]);
});

test('fields lie neither under the pointer nor over each other, and let clicks through', async () => {
  await click([0, 0]);
  for (const [x, y] of [
    [5, 1],
    [10, 10],
    [-12.5, 5],
    [0, -10],
    [30, 0],
  ]) {
    await move(x, y);
    await frames();
    const [pointer, first, second] = await run(`[[A.sketcher.mouse.x, A.sketcher.mouse.y],
      ...[...document.querySelectorAll('#inline .live')].map(f => f.getBoundingClientRect().toJSON())]`);
    expect(Math.hypot(first.left - pointer[0], first.top - pointer[1])).toBeLessThan(250);
    for (const { left, right, top, bottom } of [first, second])
      expect(pointer[0] > left && pointer[0] < right && pointer[1] > top && pointer[1] < bottom).toBe(false);
    // Two fields are clear of each other when they are at least one height apart vertically or one
    // width apart sideways.
    expect(
      Math.abs(first.top - second.top) >= first.height || Math.abs(first.left - second.left) >= first.width,
    ).toBe(true);
  }
  const { x, y } = await page.$eval('#inline .live', field => field.getBoundingClientRect().toJSON());
  // This click lands inside a field and has to reach the drawing beneath it, where it ends the
  // line.
  await page.mouse.click(x + 8, y + 8);
  expect(await run('A.sketcher.ents.length')).toBe(1);
});

test('a tangent arc gets its size from where it ends, so no field asks for one', async () => {
  await click([0, 0]);
  await move(20, 0);
  await typed('23.7');
  await page.click('#palette [title="Tangent arc"]');
  await move(60, 40);
  // The start, its direction and the end point settle a tangent arc, so nothing is left to type.
  expect(await fields()).toEqual([]);
  await press('5');
  expect(await page.$$eval('.toast', all => all.at(-1)!.textContent)).toBe(
    'Specify next point first — then give the arc its size with Dimension (D)',
  );
  await click([60, 40]);
  // The arc tool serves for one piece, and then the two fields of a line are back. Switching to
  // the arc and back to the line must bring them again.
  expect(await fields()).toHaveLength(2);
  await page.click('#palette [title="Tangent arc"]');
  await page.click('#palette [title="Line"]');
  expect(await fields()).toHaveLength(2);
  expect(await run('A.sketcher.ents.map(e => e.t)')).toEqual(['line', 'arc']);
});

test('typing into a field beyond the edge moves nothing aside, and is seen', async () => {
  await press('r');
  await click([0, 0]);
  await frames();
  const { right, bottom } = await run(`document.getElementById('view').getBoundingClientRect().toJSON()`);
  // So near the corner that a field placed beside the pointer would stick out of the view.
  await page.mouse.move(right - 5, bottom - 90);
  await press('2', '1', '.', '3', 'Tab', '1', '7', '.', '9');
  // Counts the focused field and all that contain it where they are scrolled: a browser may scroll
  // these to show the caret, and the drawing would shift under the pointer.
  const scrolled = `[...document.querySelectorAll('*')].filter(e => e.contains(document.activeElement) && (e.scrollLeft || e.scrollTop)).length`;
  expect(await run(scrolled)).toBe(0);
  const field = await page.$eval('#inline input:focus', input => input.getBoundingClientRect().toJSON());
  expect([field.right < right, field.bottom < bottom]).toEqual([true, true]);
});

test('keys press no button that was clicked before, and lead to none while a tool waits', async () => {
  // A click made by a key has a `detail` of 0, so only those are noted, and the mouse clicks of
  // the test are not.
  await run(`globalThis.pressed = [];
    addEventListener('click', event => event.detail || pressed.push(event.target.textContent), true)`);
  await page.click('#browser button');
  await press('Tab', 'Enter', 'Tab', 'Space');
  expect(await run('[pressed, A.mode, A.home.on, document.activeElement.tagName]')).toEqual([
    [],
    'sketch',
    false,
    'BODY',
  ]);
  await run(`A.sketcher.exit(false); runCommand('revolve')`);
  await page.click('#browser button');
  // With a dialog open Tab has somewhere to go, and the focus must land inside it.
  await press('Tab');
  expect(await run(`!!document.activeElement.closest('#dialog')`)).toBe(true);
  await press('Escape', 'Escape');
});

test('what stands in the fields means the same after the unit of the design has changed', async () => {
  await run(`A.units = 'in'`);
  await press('c');
  await click([0, 0]);
  await move(10, 0);
  await press(...'1 1/2');
  await run(`A.units = 'mm'`);
  await frames();
  // Typed text gets the unit it was meant in: 1 1/2 in are 38.1 mm across, so the radius below is
  // 19.05.
  expect(await fields()).toEqual(['1 1/2 in']);
  await press('Enter');
  expect(await run('A.sketcher.ents.at(-1).r')).toBeCloseTo(19.05, 9);

  await click([40, 0]);
  await move(50, 0);
  await run(`A.units = 'cm'`);
  // A field without typed text is only converted: 10 mm from the centre make a diameter of 20 mm,
  // shown as 2.0000 cm.
  expect([await fields(), await page.$eval('#inline .unit', unit => unit.textContent)]).toEqual([
    ['2.0000'],
    'cm',
  ]);
});
