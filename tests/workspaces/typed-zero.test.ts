// 0 in the box of a dialog, where no such size can be meant: what it is taken for stands there once the box is left.
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { asUser } from '../user';

let program: Program;
const { run, script, command, press } = asUser(() => program);

beforeAll(async () => {
  program = await startProgram();
  await script(
    `kn.component('A'); kn.box(60, 40, 10); kn.component('B'); kn.box(9, 9, 9, { x: 90 });
    kn.joint('B', [90, 0, 0], [0, 0, 10], { kind: 'revolute' }); kn.camSetup()`,
  );
});
afterAll(() => program?.stop());

const [GEOMETRY, PASSES] = [1, 3];
const study = (type: string) => () => script(`kn.simStudy({ type: '${type}' })`);

// biome-ignore format: a table
const CASES: [id: string, key: string, shown: string, values?: object, tab?: number, before?: () => unknown][] = [
  ['mfg_turngroove', 'peckDepth', '0', {}, PASSES], ['mfg_turnrough', 'css', ''], ['mfg_turnrough', 'stepdown', '1.5', {}, PASSES],
  ['mfg_adaptive', 'feed', '1000'], ['mfg_adaptive', 'stepover', '0.4', {}, PASSES], ['mfg_adaptive', 'stepdown', '3', {}, PASSES],
  ['mfg_drill', 'peckDepth', '2', { cycle: 'peck' }, PASSES], ['mfg_inspectsurf', 'spacing', '2', {}, GEOMETRY],
  ['mfg_post', 'number', '1001'],
  ['anim_transform', 'duration', '1', {}, 0, () => run(`__setWs('animation')`)], ['anim_autoexplode', 'duration', '1.5'], ['anim_callout', 'duration', '2'],
  ['render', 'w', '1920', { size: 'custom' }], ['turntable', 'seconds', '8'], ['turntable', 'fps', '30'],
  ['cpattern', 'n', '1'], ['pathpattern', 'n', '1'], ['pattern', 'nx', '1'], ['insfast', 'teeth', '20', { ftype: 'gear', size: 'm1' }],
  ['sim_settings', 'targetPct', '40', {}, 0, study('shape')], ['sim_settings', 'airSpeed', '1', { coolMode: 'forced' }, 0, study('cooling')],
  ['sim_settings', 'maxP', '100', {}, 0, study('molding')], ['gen_setup', 'massPct', '30', { objective: 'stiff' }, 0, study('generative')],
];

const boxOf = (key: string) => `#dialog [data-key=${key}] input`;
async function shownFor(text: string, key: string): Promise<string> {
  const { page } = program;
  await page.click(boxOf(key), { count: 3 });
  await page.keyboard.press('Backspace');
  await page.keyboard.type(text);
  await page.keyboard.press('Tab');
  return page.$eval(boxOf(key), input => (input as HTMLInputElement).value);
}

test('a typed 0', async () => {
  const shown: unknown[] = [];
  for (const [id, key, , values = {}, tab = 0, before] of CASES) {
    await before?.();
    await command(id);
    await program.page.waitForSelector('#dialog .primary');
    await run(
      `Object.assign(A.cmd.values, ${JSON.stringify(values)}); A.cmd.tab = ${tab}; A.cmd.loadFields(); A.cmd.redraw()`,
    );
    shown.push([id, key, await shownFor('0', key)]);
    await press('Cancel');
  }
  expect(shown).toEqual(CASES.map(([id, key, value]) => [id, key, value]));
});

test('an emptied Steps in Motion Study is 100, also when the window is closed at once', async () => {
  await command('motionstudy');
  expect(await shownFor('', 'steps')).toBe('100');
  await shownFor('30', 'steps');
  await program.page.click(boxOf('steps'), { count: 3 });
  await program.page.keyboard.press('Backspace');
  await program.page.keyboard.press('Escape');
  expect(await run('A.motionStudy.steps')).toBe(100);
});
