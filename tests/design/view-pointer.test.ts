// The pointer on the 3D view: what a click selects, and what the fields of a command take.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

/**
 * The tests share this page. beforeEach does not reset everything: a test that sets `A.selTool` or
 * `A.unselectable` has to undo it.
 */
let page: Page;
const run = (code: string): Promise<any> => page.evaluate(code);
/**
 * The timeout set inside the frame callback fires after the other callbacks of that frame, so what
 * they do is finished by then.
 */
const frame = () => page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done))));

beforeAll(async () => {
  page = await openWindow(
    'app/commands/index',
    'app/commands/table',
    'app/selection/index',
    'app/pointer/index',
    'app/document/undo',
  );
  await run(`A.viewer.animDur = 0; A.viewer.setProjection('perspective')`);
});
afterAll(closePages);

beforeEach(async () => {
  // The box spans x from -20 to 20, y from -15 to 15 and z from 0 to 20, and the points below rely
  // on that. Old toasts go, or said() could answer with the message of an earlier test.
  await run(`closeCommand(false); A.selection = []; A.selFilter = {}; A.hidden.bodies.clear();
    A.features = [{ id: 'bx', type: 'box', w: 40, d: 30, h: 20 }]; rebuild(); A.viewer.setView('home'); A.viewer.fit();
    document.querySelector('#toasts')?.replaceChildren()`);
  // The view gets two frames to take up the new camera before a test asks where points are seen.
  await frame();
  await frame();
});

/**
 * The array becomes a list of three numbers inside the code. Only x and y are kept of what comes
 * back.
 */
const seen = (point: number[]): Promise<[number, number]> => run(`A.viewer.toScreen([${point}]).slice(0, 2)`);
/** A click where a point of the model is seen. */
async function click(point: number[], key?: 'Shift' | 'Control', beside = 0) {
  const [x, y] = await seen(point);
  if (key) await page.keyboard.down(key);
  // `beside` moves the click sideways in pixels, independent of the scale of the model.
  await page.mouse.click(x + beside, y);
  if (key) await page.keyboard.up(key);
}
/** Opens a command with one field, which takes what the words say. */
const ask = (field: string) =>
  run(`addCommands({ probe: { name: 'Probe', defaults: () => ({ p: [] }), fields: () => [{ key: 'p', type: 'sel', ${field} }] } });
    openCommand('probe')`);
const taken = () => run('A.cmd.values.p.map(i => i.kind + (i.snap ? " " + i.snap : "")).join()');
const said = () => run('document.querySelector(".toast:last-child")?.textContent ?? ""');

/**
 * TOP and FRONT lie inside their faces, away from the edges. EDGE lies on the line these two faces
 * share, and NOTHING is far off the box.
 */
const TOP = [5, 0, 20];
const FRONT = [3, -15, 9];
const EDGE = [6, -15, 20];
const NOTHING = [-200, -200, 0];
/**
 * Faces are told apart by their rounded normal; an item without one, such as an edge, gives its
 * kind. A rounded -0 does no harm, as join() prints it as 0.
 */
const normals = () => run('A.selection.map(i => i.normal?.map(Math.round).join() ?? i.kind)');

test('clicks select, add and take away', async () => {
  await click(TOP);
  expect(await normals()).toEqual(['0,0,1']);
  await click(FRONT, 'Shift');
  // Control adds just as Shift does.
  await click(EDGE, 'Control');
  expect(await normals()).toEqual(['0,0,1', '0,-1,0', 'edge']);
  await click(TOP, 'Shift');
  // With Shift held, a click beside the part leaves the selection alone.
  await click(NOTHING, 'Shift');
  expect(await normals()).toEqual(['0,-1,0', 'edge']);
  // A plain click while two things are selected keeps the clicked one and drops the other.
  await click(FRONT);
  expect(await normals()).toEqual(['0,-1,0']);
  // Now it is the only one selected, and the same click empties the selection.
  await click(FRONT);
  expect(await normals()).toEqual([]);
});

test('a double click on an edge takes a loop of edges through it', async () => {
  const [x, y] = await seen(EDGE);
  await page.mouse.click(x, y, { count: 2 });
  const loop = await run('A.selection.map(({ mid }) => mid.map(Math.round).join())');
  // Four edges are the outline of one face. The clicked edge borders the top and the front, and
  // its middle, 0,-15,20, is on either outline, so the test accepts both.
  expect(loop).toHaveLength(4);
  expect(loop).toContain('0,-15,20');
});

test('the selection filter decides what a face and an edge give', async () => {
  const given: Record<string, string> = {};
  for (const off of [
    '',
    'edges',
    'faces',
    'faces bodies',
    'faces edges',
    'edges bodies',
    'faces edges bodies',
  ]) {
    // The words are the kinds switched off; a kind that is not mentioned stays on.
    await run(`A.selFilter = {}; for (const key of '${off}'.split(' ')) A.selFilter[key] = false`);
    const kinds = [];
    for (const point of [TOP, EDGE]) {
      // Without this the second click would meet what the first one selected.
      await run('A.selection = []');
      await click(point);
      kinds.push(await run('A.selection[0]?.kind ?? "-"'));
    }
    given[off] = kinds.join(' ');
  }
  // With edges off, a click on an edge gives the face there. With faces off, a face gives its
  // body, and with bodies off too it gives nothing. A dash means an empty selection.
  expect(given).toEqual({
    '': 'face edge',
    edges: 'face face',
    faces: 'body edge',
    'faces bodies': '- edge',
    'faces edges': 'body body',
    'edges bodies': 'face face',
    'faces edges bodies': '- -',
  });
});

test('a press that moves is no click, and many moves in a frame look once, at the last place', async () => {
  const [x, y] = await seen(TOP);
  await page.mouse.move(x, y);
  await page.mouse.down();
  // Six pixels between press and release are enough to make this a drag.
  await page.mouse.move(x + 6, y);
  await page.mouse.up();
  expect(await normals()).toEqual([]);
  // An own property covers the method `pick` and notes each place it is asked about; deleting it
  // uncovers the method again. The first frame lets an earlier look finish. The 200 events then
  // come within one task, and only the last, at 400 + 200 = 600, may be looked up.
  const looks = await run(`(async () => {
    const { viewer } = A, looks = [], canvas = viewer.renderer.domElement;
    viewer.pick = (x, y) => void looks.push([x, y]) ?? null;
    await new Promise(requestAnimationFrame);
    for (let i = 1; i <= 200; i++)
      canvas.dispatchEvent(new PointerEvent('pointermove', { clientX: 400 + i, clientY: 300 }));
    await new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done)));
    delete viewer.pick;
    return looks;
  })()`);
  expect(looks).toEqual([[600, 300]]);
});

/** Answers how much is selected then. */
async function drag(from: number[], ...way: number[][]) {
  await page.mouse.move(from[0], from[1]);
  await page.mouse.down();
  // Each leg is made in three moves, so places between the corners are reported as well.
  for (const [x, y] of way) await page.mouse.move(x, y, { steps: 3 });
  await page.mouse.up();
  return run('A.selection.length');
}

test('a box to the right takes what lies inside, to the left what it touches; hidden faces only when told', async () => {
  await run('A.viewer.zoomAt(640, 450, 2)'); // with room around the part
  await frame();
  // Each corner supplies one side of the box on the screen: the leftmost x, the rightmost x, the
  // highest y and the lowest y. map() also passes an index, which seen() ignores.
  const [[left], [right], [, top], [, bottom]] = await Promise.all(
    [[-20, -15, 0], [20, 15, 0], [-20, 15, 20], [20, -15, 0]].map(seen), // biome-ignore format: a list
  );
  const corners = [
    [left - 20, top - 20],
    [right + 20, bottom + 20],
  ];
  // The whole part is inside, yet only the three faces turned to the viewer count.
  expect(await drag(corners[0], corners[1])).toBe(3);
  // Far from the middle of a triangle.
  const [x, y] = await seen([18, -13, 20]);
  // Six pixels inside the top face: to the right nothing lies within, to the left the face is
  // touched.
  expect(await drag([x - 3, y - 3], [x + 3, y + 3])).toBe(0);
  expect(await drag([x + 3, y + 3], [x - 3, y - 3])).toBe(1);
  await run('A.selFilter.through = true');
  // With `through` the three faces at the back come along, which makes 6.
  expect(await drag(corners[0], corners[1])).toBe(6);
  await ask("filter: 'edges'");
  await drag(corners[0], corners[1]);
  // `through` is still on, so the field gets the edges at the back too, all 12 of the box.
  expect(await run('A.cmd.values.p.length')).toBe(12);
});

test('an outline takes the edges wholly inside it, paint what the pointer crosses', async () => {
  // These are the screen places of the two ends of the front top edge.
  const [[x, y], [u, v]] = await Promise.all([seen([-20, -15, 20]), seen([20, -15, 20])]);
  await run(`A.selTool = 'freeform'`);
  // The outline runs 9 pixels beyond both ends, 30 above and 9 below, so this edge alone fits
  // inside. Its left side is never drawn: the last point is joined to the first.
  expect(await drag([x - 9, y - 30], [u + 9, v - 30], [u + 9, v + 9], [x - 9, y + 9])).toBe(1);
  // Edges are off because the stroke from the top to the front crosses the one between them. What
  // remains is the two faces.
  await run(`A.selTool = 'paint'; A.selFilter.edges = false`);
  expect(await drag(await seen(TOP), await seen(FRONT))).toBe(2);
  // beforeEach leaves the tool alone, and the next test needs ordinary clicks.
  await run('A.selTool = null');
});

test('a right press selects what it hits, and a flick from there runs a command', async () => {
  const [x, y] = await seen(FRONT);
  await page.mouse.click(x, y, { button: 'right' });
  expect(await normals()).toEqual(['0,-1,0']);
  // Escape closes the menu that the right click opened, so the first flick starts without one.
  await page.keyboard.press('Escape');
  const flick = async (dx: number, dy: number) => {
    await page.mouse.move(x, y);
    await page.mouse.down({ button: 'right' });
    await page.mouse.move(x + dx, y + dy, { steps: 3 });
    await page.mouse.up({ button: 'right' });
    return run('A.cmd && A.cmdId');
  };
  expect(await flick(20, -20)).toBe('presspull');
  // Eight pixels each way are too short for a flick. No command starts, and the answer is the one
  // still open from before.
  expect(await flick(8, -8)).toBe('presspull');
  // The menu stays, and its whole left side means Cancel now.
  const middle = await run('document.querySelector("#marking").getBoundingClientRect().toJSON()');
  // The click lands 300 pixels left of the menu's edge and still counts: the direction decides,
  // not the distance.
  await page.mouse.click(middle.x - 300, middle.y);
  expect(await run('A.cmd')).toBeNull();
  // Outside a command it means Undo.
  await run(`snapshot(); A.features[0].h = 25; rebuild()`);
  await page.mouse.click(x, y, { button: 'right' });
  const centre = await run('document.querySelector("#marking").getBoundingClientRect().toJSON()');
  await page.mouse.click(centre.x - 400, centre.y);
  expect(await run('A.features[0].h')).toBe(20);
});

test('the pointer goes through a body that is unselectable', async () => {
  await run(`A.features.push({ id: 'lid', type: 'box', w: 40, d: 30, h: 2, at: [0, 0, 22], op: 'new' }); rebuild();
    A.unselectable.add('lid')`);
  // The point lies on top of the lid, which spans z from 22 to 24. The click has to reach the box
  // below.
  await click([5, 0, 24]);
  // The set is cleared in the same call, ahead of the check, because beforeEach does not do it.
  expect(await run('A.unselectable.clear(); A.selection.map(item => item.body)')).toEqual(['bx']);
});

test('fields take what they ask for and say so when they get something else', async () => {
  await run(
    `A.features.push({ id: 'cy', type: 'cylinder', radius: 15, height: 20, at: [60, 0, 0], op: 'new' }); rebuild(); A.viewer.fit()`,
  );
  await frame();
  // The cylinder stands at x = 60 with a radius of 15, so this point is on its round side, facing
  // the front.
  const ROUND = [60, -15, 10];
  await ask("filter: 'planes'");
  await click(ROUND);
  expect(await said()).toBe('Pick a flat face or a construction plane');
  await click(TOP);
  expect(await taken()).toBe('face');
  // `anyFace` lifts the demand for a flat face, so the place refused before is taken now.
  await ask("filter: 'planes', anyFace: true");
  await click(ROUND);
  expect(await taken()).toBe('face');
  await ask("filter: 'axes'");
  await click(TOP);
  expect(await said()).toBe('Pick an edge or a construction axis');
  await ask("filter: 'bodies'");
  await click(TOP);
  // The second click hits another face of the same body. To this field that is the same item
  // again, so it is taken out.
  await click(FRONT);
  expect(await taken()).toBe('');
  await ask("filter: 'faces', planar: true");
  await click(ROUND);
  expect(await said()).toBe('Pick a flat face');
  // The cylinder stands in for a bend around its axis, of which one half is there.
  await ask("filter: 'bendfaces'");
  // R and t add up to 15, the radius of the cylinder, and a to b covers its height of 20. The
  // direction w points to positive x, so only the half on that side belongs to the bend.
  const bend = `{ id: 'b1', origin: [60, -13, 0], u: [0, 0, 1], w: [1, 0, 0], n: [0, 1, 0],
    xc: 0, theta: Math.PI / 2, BA: 22, a: 0, b: 20, leg: 0, R: 13, t: 2 }`;
  // At x = 9 the y is -√(225 - 81) = -12, a point on the cylinder. The bends are set in the same
  // call as the click, so no rebuild can come between.
  const clickBend = async (x: number) =>
    run(`A.result.bends = [${bend}]; clickAt(${await seen([60 + x, -Math.sqrt(225 - x * x), 10])}, false)`);
  await clickBend(-9);
  expect(await said()).toContain('Click a bend');
  await clickBend(9);
  expect(await taken()).toBe('bendref');
});

test('a profile of another sketch starts the list anew, and a click on it again takes it out', async () => {
  // Each sketch has two circles of radius 10 and 9 whose centres are 25 apart. They do not touch,
  // so there are two profiles per sketch.
  await run(`A.features = [-30, 30].map((x, i) => ({ id: 's' + i, type: 'sketch', plane: 'XY', constraints: [],
      entities: [{ id: 'a', t: 'circle', c: [x, 0], r: 10 }, { id: 'b', t: 'circle', c: [x, 25], r: 9 }] }));
    rebuild(); A.viewer.fit(); openCommand('extrude')`);
  await frame();
  await frame();
  const picked = () => run('[A.cmd.values.sketch, ...A.cmd.values.profiles]');
  // Extrude opens with the last sketch and both its profiles filled in.
  expect(await picked()).toEqual(['s1', 0, 1]);
  // One click on the other sketch drops both profiles of s1. The lengths count the sketch id too,
  // so 2 means one profile and 3 means two.
  await click([-30, 0, 0]);
  expect(await picked()).toHaveLength(2);
  await click([-30, 25, 0]);
  expect(await picked()).toHaveLength(3);
  await click([-30, 0, 0]);
  await run('closeCommand(true)');
  // The two sketches are features 0 and 1, so the extrusion is 2. It keeps the one profile not
  // clicked again, and that gives one body.
  expect(await run('[A.features[2].sketch, A.features[2].profiles.length, A.result.bodies.length]')).toEqual([
    's0',
    1,
    1,
  ]);
});

test('a field that snaps takes corners, and faces a little beside the pointer', async () => {
  await ask("filter: 'points', snap: true");
  await click([19.6, -14.6, 20]);
  // The click is 0.4 off the corner in x and y, yet the field gets the corner itself.
  expect(await run('A.cmd.values.p[0].point.map(Math.round)')).toEqual([20, -15, 20]);
  // This edge is the left outline of the box, so 8 pixels further left there is no face under the
  // pointer. The middle of the edge is taken all the same.
  await click([-20, -15, 10], undefined, -8);
  expect(await taken()).toBe('point corner,point midpoint');
});

test('construction geometry is picked through its lines, the nearest first', async () => {
  // The geometry is put straight into the result, without features. A rebuild would replace it, so
  // only the display is renewed.
  await run(`A.result.planes = { pl: { o: [0, 0, 24], x: [1, 0, 0], n: [0, 0, 1], size: 60 } };
    A.result.axes = { ax: { o: [0, 0, 28], d: [0, 1, 0], len: 30 } };
    A.result.points = { pt: { p: [8, 8, 24] } };`);
  await run(`load('/src/app/display/datums.ts').then(m => m.displayPlanes())`);
  await frame();
  const at = async (point: number[], kinds: string) =>
    run(`pickConstruction(${await seen(point)}, '${kinds}'.split(' '))?.id ?? null`);
  // The axis lies 4 above the plane and is met first. Asked for planes alone, the same place gives
  // the plane.
  expect(await at([0, 5, 28], 'plane axis cpoint')).toBe('ax');
  expect(await at([0, 5, 28], 'plane')).toBe('pl');
  expect(await at([8, 8, 24], 'cpoint')).toBe('pt');
  // Only the plane is here, and its kind was not asked for.
  expect(await at([-5, -5, 24], 'axis cpoint')).toBeNull();
  // Now the plane cuts through the box at z = 5. Where the top covers it, it cannot be picked; at
  // x = 28, y = -25 it sticks out of the box, still within its half size of 30.
  await run(`A.result.planes.pl.o[2] = 5; load('/src/app/display/datums.ts').then(m => m.displayPlanes())`);
  expect(await at(TOP, 'plane')).toBeNull();
  expect(await at([28, -25, 5], 'plane')).toBe('pl');
});

test('the face at a point is the one whose surface is nearest, not the nearest centre', async () => {
  await run(`A.features = [{ id: 'pl', type: 'box', w: 200, d: 20, h: 20 }]; rebuild()`);
  const at = (point: number[]) => run(`faceItemAtPoint([${point}])?.normal.join() ?? null`);
  // The top is 0.5 away, but its centre is 95 away, while the centre of the end face is less than
  // 12 away. Going by centres would give the end face.
  expect(await at([95, 0, 20.5])).toBe('0,0,1');
  // A distance of exactly 1 still counts, and 1.01 does not.
  expect(await at([95, 0, 21])).toBe('0,0,1');
  expect(await at([95, 0, 21.01])).toBeNull();
  // The faces of a hidden body are not looked at, even when the point lies right on one.
  await run('A.viewer.bodies[0].visible = false');
  expect(await at([95, 0, 20])).toBeNull();
});
