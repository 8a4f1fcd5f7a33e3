// The inspections as a person uses them, each on a part with a fault of its kind.
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { asUser } from '../user';

let program: Program;
/**
 * The helpers take a function because the program does not exist until `beforeAll` has run.
 */
const { run, script, clickAt, pointAt, command, type, ok, look, text } = asUser(() => program);
beforeAll(async () => {
  program = await startProgram();
  await program.page.setViewport({ width: 1200, height: 760 });
  await run('__V.animDur = 0');
});
afterAll(() => program?.stop());
// The closing 0 is what the evaluation returns, so the new document itself is not sent back to the
// test.
beforeEach(() => run('__T.close(false); kelderon.newDocument(), 0'));

const RESULT = '#dialog [data-key=res]';
/**
 * The braces keep `kn` local to this run. Without them, a second call on the same page would
 * declare the same constant again.
 */
const build = async (code: string) => {
  await run(`{ const kn = kelderon; ${code}; 0 }`);
  await look([1, -1.5, 1.2]);
};
/**
 * Counts the overlay objects that carry the given tag in their user data, which tells the marks of
 * one inspection from those of another.
 */
const marks = (tag: string) => run(`__V.overlay.children.filter(mark => mark.userData.${tag}).length`);

/**
 * Each call flips the visibility of one kind, so two calls restore it. Escape is pressed
 * afterwards to put the menu away.
 */
async function switchKind(kind: string): Promise<void> {
  const { page } = program;
  await page.click('[data-nav=display]');
  await page.locator('.menu ::-p-text(Object Visibility)').hover();
  await page.locator(`.menu ::-p-text(${kind})`).click();
  await page.keyboard.press('Escape');
}

/** The strongest channel of the picture where a point of the model is seen. */
const hueAt = (point: number[]): Promise<string> =>
  run(`new Promise(done => {
    const off = __V.on('drawn', () => {
      const canvas = __V.renderer.domElement;
      const { left, top, width } = canvas.getBoundingClientRect();
      const [x, y] = __V.toScreen([${point}]);
      const copy = new OffscreenCanvas(1, 1).getContext('2d');
      copy.drawImage(canvas, (left - x) * canvas.width / width, (top - y) * canvas.width / width);
      const rgb = [...copy.getImageData(0, 0, 1, 1).data.slice(0, 3)];
      off();
      done(Math.max(...rgb) - Math.min(...rgb) < 40 ? 'grey' : ['red', 'green', 'blue'][rgb.indexOf(Math.max(...rgb))]);
    });
    __V.requestRender();
  })`);

test('Measure snaps to the corners, and shows them when asked', async () => {
  await build('kn.box(100, 50, 20)');
  await command('measure');
  await program.page.select('#dialog [data-key=units] select', 'in');
  // The click is aimed beside the corner. Exact coordinates in the result show that it was
  // snapped.
  await clickAt([-50, -25, 20], [8, 0]);
  expect(await text(RESULT)).toMatch(/^Area: \d+.000 mm² Point: -50.000, -25.000, 20.000$/);
  await clickAt([50, 25, 20], [-8, 0]);
  // The corners are 100 and 50 apart, which makes √12500 = 111.803 mm, or 4.402 in. The chosen
  // inches are added and do not replace the millimetres.
  expect(await text(RESULT)).toContain(
    'Distance 111.803 mm (4.402 in) X Distance 100.000 mm Y Distance 50.000 mm Z Distance 0.000 mm',
  );
  await program.page.click('#dialog [data-key=snaps] input');
  await pointAt([10, 5, 20]);
  // The two picks, the pointer, four corners, four middles and the centre.
  await program.page.waitForFunction('__V.overlay.children.length === 12');
});

test('a corner that stands out before another body is taken, and not what lies behind it', async () => {
  // The large plate lies 30 below and fills the view around the small box, so a click just off a
  // corner meets the plate.
  await build('kn.box(60, 40, 10); kn.box(400, 400, 4, { z: -30 })');
  await look([1, -1.2, 0.9]);
  await command('axis2pt');
  await clickAt([-30, 20, 10], [-3, -3]);
  await clickAt([30, 20, 10], [4, -2]);
  const picked = await run('[A.cmd.values.p1, A.cmd.values.p2].map(([item]) => item.point)');
  expect(picked).toEqual([[-30, 20, 10], [30, 20, 10]]); // biome-ignore format: one line
  await ok();
});

test('draft shading and a section outlast each other, a rebuild and a theme, but not the design', async () => {
  await build('kn.box(40, 30, 20); kn.box(10, 10, 10, { x: 40 })');
  await command('draftan');
  await clickAt([0, 0, 20]);
  await ok();
  await command('curvmap');
  await clickAt([40, 0, 10]);
  await ok();
  // A further body forces a rebuild, and the theme changes too. Both kept shadings must still be
  // there afterwards.
  await run('kelderon.box(5, 5, 5, { x: -40 }); __V.setTheme("light")');
  // The first two points are the top and a side of the box with the draft analysis. The third is
  // on the other box, which has the curvature map.
  const seen = async () => [await hueAt([0, 0, 20]), await hueAt([0, -15, 8]), await hueAt([40, 0, 10])];
  expect(await seen()).toEqual(['green', 'red', 'blue']);

  await command('section');
  await clickAt([0, 0, 20]);
  // Measured from the top face at z = 20, the offset puts the cut at z = 15.
  await type('offset', '-5');
  await ok();
  expect(await run('A.sections')).toMatchObject([{ name: 'Section1', on: true, plane: { n: [0, 0, 1] } }]);
  // The cap, which is orange, hides the blue line of the Z axis behind it.
  expect(await hueAt([0, 0, 10])).toBe('red');
  // Neither what was cut away nor the cap can be picked.
  expect(await run('__V.pick(...__V.toScreen([0, 0, 20]).slice(0, 2), { faces: true })')).toBeNull();

  await run('kelderon.newDocument(), 0');
  expect(await run('[__V.clip, __V.shadings.length]')).toEqual([null, 0]);
});

test('thin walls are red while the dialog is open, and nothing measured is no success', async () => {
  // The design is still empty here, which must be reported as nothing measured and not as a pass.
  await command('geomvalidation');
  expect(await text(RESULT, 'No wall')).toBe('No wall was measured.');
  await run('__T.close(false)');
  // The shell leaves walls of 1 mm, below the limit of 1.2 that the check reports.
  await build('kn.box(40, 30, 20); kn.shell(1)');
  await command('geomvalidation');
  expect(await text(RESULT, 'Walls')).toBe('Walls thinner than 1.2 mm (thinnest 1.00 mm) — shown in red.');
  await command('thickness');
  await text(RESULT, 'Thinnest wall found: 1.00 mm');
  expect(await hueAt([0, -15, 10])).toBe('red');
  // Closed before its timer has run.
  await type('min', '0.5');
  await ok();
  // The red belonged to the dialog. A timer still pending when it closes must not bring the colour
  // back.
  expect(await hueAt([0, -15, 10])).toBe('grey');
});

test('reach, interference, and what scripts are told of cost and manufacture', async () => {
  await build('kn.box(10, 10, 10); kn.box(8, 8, 8, { z: 20 })');
  await command('access');
  await text(RESULT, '73% of the surface is reachable.');
  // The first box reaches 5 in X and Y and 10 in Z, and this one begins at 0, 0 and 5. They share
  // 5 × 5 × 5 = 125 mm³.
  await run('__T.close(false); kelderon.box(10, 10, 10, { x: 5, y: 5, z: 5 }), 0');
  await command('interference');
  await program.page.click('#dialog .primary');
  expect(await text(RESULT, 'found')).toBe('1 interference found (shown in red): Body1 ↔ Body3: 125.00 mm³');
  await run('__T.close(false)');
  // The mark outlasts its dialog. It goes with the new document that the next build starts.
  expect(await marks('interf')).toBe(1);

  await build('kn.newDocument(); kn.material(kn.box(100, 50, 10), "Aluminum")');
  expect(await marks('interf')).toBe(0);
  expect(await run('kelderon.costEstimate()')).toMatchObject([{ material: 'Aluminum', each: 46.92 }]);
  // Cuts a square pocket, 5 deep, into the top of the block. It has four upright inner corners,
  // and four marks are expected below.
  await run('kelderon.box(20, 20, 9, { z: 5, op: "cut" }), 0');
  await command('dfm');
  await text('#modal', 'Body1 — 1 to look at');
  await program.page.click('#modal .finding .btn');
  expect(await marks('dfm')).toBe(4);
  await program.page.click('#modal .mfoot .btn');
  expect(await marks('dfm')).toBe(0);
});

test('Flatten puts a sketch beside the model', async () => {
  await build('kn.cylinder(10, 20)');
  await command('flatten');
  // The point lies on the wall, as 6² + 8² = 10².
  await clickAt([6, -8, 10]);
  await ok();
  await text('#toasts', 'mm² into a sketch on the XY plane');
  const ends: number[][] = await run('A.features.at(-1).entities.map(line => line.a)');
  const range = (axis: number) => [Math.min, Math.max].map(end => Math.round(end(...ends.map(p => p[axis]))));
  // Unrolled, the wall is 2π × 10 ≈ 63 long and 20 high. It starts at x = 30, clear of the
  // cylinder, which ends at 10.
  expect([range(0), range(1)]).toEqual([
    [30, 93],
    [-10, 10],
  ]);
});

test('a kept analysis is edited from its row, and Cancel gives it back', async () => {
  const { page } = program;
  await build('kn.cylinder(10, 20)');
  await command('minrad');
  // The limit of 12 is above the cylinder's radius of 10, so the wall counts as too tight and
  // turns red.
  await type('r', '12');
  await ok();
  // The analysis has a row to click once its branch of the tree is expanded and the tree is built
  // anew.
  await run('A.expand.add("analysis"); __T.rebuild()');
  await page.locator('#tree ::-p-text(Minimum Radius1)').click({ button: 'right' });
  await page.locator('.menu ::-p-text(Edit Analysis)').click();
  // During the edit the analysis is out of the list and its values live in the dialog. Cancel has
  // to put it back under its old name.
  expect(await run('[A.cmdId, A.cmd.values.r, A.analyses.length]')).toEqual(['minrad', 12, 0]);
  await run('__T.close(false)');
  expect(await run('A.analyses.map(({ name }) => name)')).toEqual(['Minimum Radius1']);
  expect(await hueAt([6, -8, 10])).toBe('red');

  // All analyses are hidden: with the next one that is kept, those that are on are seen again.
  await switchKind('Analysis');
  expect(await hueAt([6, -8, 10])).not.toBe('red');
  await command('section');
  // The cut is at z = 15, above the point tested at z = 10, so the wall there is still in view.
  await run(`A.cmd.values.plane = [{ kind: 'plane', id: 'XY' }]; A.cmd.values.offset = 15`);
  await ok();
  expect(await hueAt([6, -8, 10])).toBe('red');
});

test('a kept comb goes with its rim, and stands on both pieces when a slot cuts it', async () => {
  await build('kn.cylinder(20, 30)');
  await command('curvcomb');
  await clickAt([0, -20, 30]);
  await ok();
  // Gives the top of each comb object, which is the height of the rim it stands on. One rim yields
  // two objects, hence two equal numbers.
  const heights = () =>
    run(`__V.overlay.children.filter(({ userData }) => userData.comb).map(({ geometry }) => {
      geometry.computeBoundingBox(); return Math.round(geometry.boundingBox.max.z); })`);
  expect(await heights()).toEqual([30, 30]);
  // The rim rises to 55 first. The slot then runs from z = 45 up through the top and splits it in
  // two, giving 2 × 2 objects.
  await script(`kn.setParam(kn.features()[0].id, 'height', 55); kn.box(80, 8, 20, { z: 45, op: 'cut' })`);
  expect(await heights()).toEqual([55, 55, 55, 55]);
  // Everything above z = 40 is cut off, including both pieces of the picked rim. The comb
  // disappears and a message says why.
  await script(`kn.box(80, 80, 30, { z: 40, op: 'cut' })`);
  await text('#toasts', 'Curvature comb: 1 of the picked edges is not there');
  expect(await heights()).toEqual([]);
});

test('a kept section and the direction of a kept draft analysis go with their faces', async () => {
  await build('kn.box(40, 30, 20)');
  await command('section');
  await clickAt([5, -5, 20]);
  await type('offset', '-5');
  // The cut of an open dialog stays while something else is hidden.
  await switchKind('Sketches');
  await switchKind('Sketches');
  // The top at 20 less the offset of 5.
  expect(await run('__V.clip.o[2]')).toBe(15);
  await ok();
  const change = (code: string) => script(`const [{ id }] = kn.features(); ${code}; kn.bodies()`);
  // With the box now 50 high the cut follows its face to 50 - 5 = 45. X and Y stay near the point
  // clicked, which is exact only to about a pixel.
  await change('kn.setParam(id, "size", [40, 30, 50])');
  expect(await run('__V.clip')).toEqual({
    o: [expect.closeTo(5, 1), expect.closeTo(-5, 1), 45],
    n: [0, 0, 1],
  });

  // Wraps the method to note the direction handed to the viewer, then calls the original so that
  // the drawing goes on as before.
  await run(
    `const show = __V.setDraftAnalysis; __V.setDraftAnalysis = cfg => { __V.pull = cfg?.dir; show.call(__V, cfg); }`,
  );
  await command('draftan');
  // The pick has no face id, so the face must be found again by its point and normal.
  await run(
    `A.cmd.values.dir = [{ kind: 'face', body: A.result.bodies[0].key, faceId: null, point: [20, 0, 10], normal: [1, 0, 0] }]`,
  );
  await ok();
  // A quarter turn about Z takes the normal from X to Y, and the kept direction has to turn with
  // it.
  await change('kn.move(kn.bodies()[0].key, 0, 0, 0, { rz: 90 })');
  expect(await run('__V.pull.map(Math.round)')).toEqual([0, 1, 0]);
});

test('a screw that is too long for its plate', async () => {
  await build('kn.box(40, 40, 12); kn.hole(0, 0, 12, 6.6, { through: true })');
  await command('insfast');
  // 3.3 is half of the 6.6 hole, so the click falls on its rim.
  await clickAt([3.3, 0, 12]);
  await run('kelderonUI.set("size", "M6"); kelderonUI.set("length", "20")');
  await ok();
  await command('fastener');
  // 20 - 12 = 8 mm stick out.
  await text('#modal', '20 mm 12.0 mm Goes through 12.0 mm and sticks out 8.0 mm');
  await program.page.keyboard.press('Escape');
});

test('the bill of materials names the body that it counts as one part, and not the component with its screws', async () => {
  // The pattern sets a second leg at x = 30. The small cut spans 32.5 to 35.5 and so notches that
  // leg alone, which makes the two parts of Body1 unlike.
  await build(`kn.component('Legs'); kn.box(10, 10, 60, { x: -30 }); kn.pattern(undefined, 2, 60);
    kn.box(3, 10, 5, { x: 34, op: 'cut' }); kn.insertPart('shcs', 'M4', { at: [-30, 0, 60] })`);
  await command('bom');
  expect(await text('#modal .warn')).toMatch(/^Legs › Body1 is 2 parts that are not all alike/);
});
