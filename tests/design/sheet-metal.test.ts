// An electronics box: four flanges, a hem, a hole across a bend, and its flat pattern.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { dxfToEntities } from '../../src/engine/importers';
import { type Program, startProgram } from '../program';
import { asUser } from '../user';

/**
 * The tests share this one program, and the first three build on each other: the rule made in the
 * first sizes the flanges of the second, and the third bends up the same sheet. The later ones
 * call `newDocument` to start afresh.
 */
let program: Program;
const { run, clickAt, command, type, ok, look } = asUser(() => program);
beforeAll(async () => {
  program = await startProgram();
  await program.page.setViewport({ width: 1200, height: 760 });
  await run('__V.animDur = 0');
});
afterAll(() => program?.stop());

/**
 * Length of the flat strip that becomes a right-angled bend: the angle times (radius + K ×
 * thickness). With radius 1, thickness 1 and K 0.44 it is about 2.262.
 */
const BA = (Math.PI / 2) * (1 + 0.44);
const flatSize = async () => (await run('kelderon.flatPattern()')).size as number[];

test('a rule of its own is made in the rules window', async () => {
  const { page } = program;
  await command('smrules');
  await page.locator('#modal ::-p-text(New Rule)').click();
  await page.locator('#modal .primary').click();
  await page.waitForSelector('.sheet-rules');
  for (const [name, text] of [
    ['thickness', '1'],
    ['radius', '2/2'],
    ['k', '7'],
  ]) {
    // Three clicks select the old text, so that typing replaces it, and the tab leaves the field.
    // The rule ends up with 1 for `2/2`, while the 7 for K is not kept and 0.44 stands.
    await page.click(`#modal [name=${name}]`, { count: 3 });
    await page.keyboard.type(`${text}\t`);
  }
  await page.click('#modal .primary');
  await page.locator('#modal .mfoot .btn:last-child').click();
  expect(await run('[A.smActive, A.smRules[A.smActive]]')).toMatchObject([
    'Custom (mm)',
    { thickness: 1, radius: 1, k: 0.44 },
  ]);
});

test('a flange that is edited without a new pick makes the flat pattern longer by as much', async () => {
  await run('kelderon.sketch("XY").rect(120, 80, { x: 60, y: 40 }), 0');
  await look([1, -1.5, 2]);
  await command('flange');
  await clickAt([60, 40, 0]);
  await ok();
  await command('flange');
  await clickAt([120, 40, 1]);
  await ok();
  const [before] = await flatSize();
  // Radius plus thickness, here 2, comes off on both sides of the bend: the sheet's 120 leaves
  // 118, and the flange's height of 10 leaves 8. With the bend that is about 128.262.
  expect(before).toBeCloseTo(118 + BA + 8, 3);
  // No edge is clicked after this, so the flange has to keep the one it was made on.
  await program.page.click('.chip[data-index="2"]', { count: 2 });
  await type('height', '12');
  await ok();
  expect((await flatSize())[0] - before).toBeCloseTo(2, 6);
});

test('the flat pattern of the box measures what the bend formula says', async () => {
  await command('flange');
  await clickAt([0, 40, 1]);
  await clickAt([60, 0, 1]);
  await clickAt([60, 80, 1]);
  await type('height', '12');
  await ok();
  await look([1, -1.5, 2]);
  await command('hem');
  await clickAt([60, 79, 12]);
  await ok();
  await command('unfold');
  await ok();
  // Cut while the sheet lies flat: with radius 4 about y = 1 it reaches across the bend, and
  // folding has to take it along.
  await run('kelderon.hole(60, 1, 1, 8, { through: true })');
  await command('refold');
  await ok();
  expect(await run('[A.result.errors, A.result.warnings]')).toEqual([{}, {}]);

  await command('flatpattern');
  await clickAt([40, 40, 1]);
  await ok();
  expect(await run('__V.overlay.children.filter(one => one.userData.bendLine).length')).toBe(5);
  const path = join(program.home, 'box.dxf');
  await program.api('/export', { format: 'dxf', path });
  const text = readFileSync(path, 'utf8');
  const drawn = dxfToEntities(text);
  const span = (axis: number) => {
    const ends = drawn.flatMap(e => (e.t === 'line' ? [e.a[axis], e.b[axis]] : []));
    return Math.max(...ends) - Math.min(...ends);
  };
  // Both ends lose 2, so 120 leaves 116, and each flange of height 12 adds its bend and 10: about
  // 140.524.
  expect(span(0)).toBeCloseTo(116 + 2 * (BA + 10), 4);
  // The hem turns through half a circle, so its strip is π times (0.025 + 0.44), and 5 more lie
  // flat behind it.
  expect(span(1)).toBeCloseTo(76 + 2 * (BA + 10) + Math.PI * (0.025 + 0.44) + 5, 4);
  expect(drawn.filter(e => e.t === 'circle').map(e => e.r)).toEqual([4]);
  // Group code 8 of DXF names the layer: four flanges and the hem put five things on the layer
  // BEND.
  expect(text.match(/\n *8\nBEND\n/g)).toHaveLength(5);

  await command('finishflat');
  expect(await run('[A.flatPattern, A.flatPatterns.length]')).toEqual([null, 1]);
});

test('a changed rule reaches sheets that were made by dialog, and its window names those with sizes of their own', async () => {
  const { page } = program;
  await run(`kelderon.newDocument(); kelderon.sketch('XY').rect(137.4, 83.2)`);
  await command('flange');
  await clickAt([0, 0, 0]);
  await ok();
  await look([1, -1.5, 2]);
  await command('flange');
  await clickAt([0, -41.6, 2.5]);
  await ok();
  // From here this flange has a radius of its own, which the change of the rule below must leave
  // alone.
  await run(`kelderon.setParam(A.features[2].id, 'radius', 1)`);
  await command('smrules');
  await page.waitForSelector('.sheet-rules');
  await page.click('#modal [name=thickness]', { count: 3 });
  await page.keyboard.type('3.2');
  // A click on the heading takes the focus out of the field; neither Enter nor Tab is pressed.
  await page.click('#modal h3');
  await page.waitForFunction('__A.result.bodies[0].sm.t === 3.2 && __A.result.bends[0].t === 3.2');
  const apart = await page.$eval('.own-sizes', row => row.textContent);
  expect([apart, await run('A.result.bends[0].R')]).toEqual([expect.stringMatching(/\(Bend Radius 1\)$/), 1]);
  await page.locator('#modal .mfoot .btn:last-child').click();
});

test('a flange on a sheet goes by the rule of that sheet, whichever is active by then', async () => {
  await run(`kelderon.newDocument(); kelderon.sketch('XY').rect(97.4, 53.2);
    A.smRules = { Thin: { thickness: 1.2, radius: 1, k: 0.4 } }; A.smActive = 'Thin'`);
  await command('flange');
  await clickAt([0, 0, 0]);
  await ok();
  await run(`A.smActive = 'Steel (mm)'`);
  await look([1, -1.5, 2]);
  await command('flange');
  await clickAt([0, -26.6, 1.2]);
  const shown = '#dialog [data-key=ruleInfo]';
  expect(await program.page.$eval(shown, row => row.textContent)).toContain('Thin — thickness 1.2 mm, K 0.4');
  await ok();
  const [, width] = await flatSize();
  // The rule Thin still counts: 53.2 + 10 less twice (1 + 1.2), plus a bend of about 2.325, makes
  // about 61.125.
  expect(width).toBeCloseTo(53.2 + 10 - 2 * (1 + 1.2) + (Math.PI / 2) * (1 + 0.4 * 1.2), 3);
  // What was typed holds for that flange alone.
  await command('flange');
  await type('radius', '1.7');
  await clickAt([0, 26.6, 1.2]);
  await ok();
  await command('flange');
  await clickAt([48.7, 0, 1.2]);
  await ok();
  expect(await run('A.result.bends.map(bend => bend.R)')).toEqual([1, 1.7, 1]);
});
