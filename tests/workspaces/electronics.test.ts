// The circuit editor in the built program: drawn with pointer and keys, scripted, saved and made a solid.
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Program, startProgram } from '../program';
import { onScreen } from '../screen';
import { asUser } from '../user';

let program: Program;
const { script, run, command, said, chooseFile } = asUser(() => program);
const { see } = onScreen(() => program.page);

beforeAll(async () => {
  program = await startProgram();
});
afterAll(() => program?.stop());

const painted = (code: string) => run(`new Promise(requestAnimationFrame).then(() => ${code})`);

async function press(x: number, y: number): Promise<void> {
  const [left, top, view] = await run(`(({ x, y }) => [x, y, __ELEC.view])(elec.getBoundingClientRect())`);
  await program.page.mouse.click(left + view.x + view.k * x, top + view.y - view.k * y);
}

test('a mirrored and turned transistor is drawn where its pins connect, and a text takes one press', async () => {
  const { page } = program;
  await command('el_place');
  await page.waitForSelector('.elec-library input:focus');
  await page.keyboard.type('resistor\n');
  await press(-40, 0);
  await see('#tree', 'R1');
  await command('el_place');
  await page.waitForSelector('.elec-library input:focus');
  await page.keyboard.type('2n3904');
  await page.click('.elec-library .device', { count: 2 });
  await page.keyboard.type('mr');
  await press(0, 0);
  await see('#tree', 'Q1');
  const collector = await painted(`{
    const { x, y } = new DOMPoint(2.54, 5.08).matrixTransform(elecShapes.lastChild.transform.baseVal.consolidate().matrix);
    return [x.toFixed(2), y.toFixed(2)];
  }`);
  expect(collector).toEqual(['-5.08', '-2.54']);

  await page.keyboard.press('t');
  await press(20, 20);
  await page.waitForSelector('#modal input:focus');
  await page.keyboard.type('<b>&\n');
  await press(0, 0);
  expect(await run('[__ELEC.sel.kind, __ELEC.steps.steps()]')).toEqual(['part', [3, 0]]);

  await command('el_schpdf');
  await chooseFile('sheet');
  await said('schematic.svg saved');
  const file = (await readdir(program.home, { recursive: true })).find(name => name.endsWith('sheet.svg'));
  const svg = await readFile(join(program.home, file!), 'utf8');
  expect(svg).toMatch(/^<svg (?=[^>]*xmlns=)(?=[^>]*viewBox="0 0 \d+ \d+").*>&lt;b&gt;&amp;</s);
});

test('a script hears of named nets that it makes one', async () => {
  const { result } = await program.api('/run', {
    lang: 'js',
    code: `
      kn.elecClear();
      for (const x of [0, 25.4, 50.8]) kn.elecPart('R', x, 0);
      kn.elecNet('VCC', ['R1.1', 'R2.1']); kn.elecNet('GND', ['R1.2', 'R3.2']); kn.elecNet('VCC', ['R3.1']);
      kn.elecConnect('R2.1', 'R2.2'); kn.elecConnect('R2.2', 'R3.2'); kn.elecConnect('R1.2', 'R3.1');`,
  });
  expect(result.log).toEqual(['Warning: VCC and GND are one net now']);
});

test('a scripted board becomes a solid, and is the same after saving and opening', async () => {
  const steps = await run('A.history.length');
  const made = await script(`
    kn.elecClear();
    kn.elecPart('R', 0, 0, { fp: 'AXIAL-0.4' }); kn.elecPart('LED', 25, 10);
    kn.elecConnect('R1.2', 'D1.A'); kn.elecNet('VIN', ['R1.1']);
    kn.elecBoard({ outline: [[0, 0], [40, 0], [40, 20]] }); kn.elecBoard({ thickness: 2 });
    kn.elecPlace('R1', 10, 10); kn.elecPlace('D1', 30, 10, { side: 'bottom', rot: 180 });
    const before = kn.elecStats().unrouted;
    kn.elecRoute('N$1', [[15.08, 10], [28.73, 10]]); kn.elecHole(4, 4);
    kn.elecPush3D();
    return [before, kn.elecNets(), kn.elecDRC(), kn.elecPush3D().bodies, kn.costEstimate().map(one => one.material), kn.elecOpen('pcb')];`);
  expect(made).toEqual([
    1,
    [
      { name: 'N$1', pins: ['R1.2', 'D1.A'] },
      { name: 'VIN', pins: ['R1.1'] },
    ],
    [],
    ['Board', 'Copper Top', 'Copper Bottom', 'R1', 'D1'],
    ['FR-4', 'Copper', 'Copper', 'IC Package (epoxy)', 'IC Package (epoxy)'],
    '2D PCB',
  ]);
  expect(await run('A.history.length')).toBe(steps + 1);
  await see('#tree', 'all routed');
  await expect(script(`kn.elecPlace('R1', 'left', 0)`)).rejects.toThrow('x must be a number');
  await expect(script(`kn.elecConnect('R1.3', 'D1.A')`)).rejects.toThrow('R1 has no pin 3 (1, 2)');

  const saved = await run('__T.docJSON()');
  const { elec, features } = JSON.parse(saved);
  expect([features.length, elec.brd.thickness, elec.brd.outline]).toEqual([1, 2, null]);
  await script('kn.elecClear()');
  await run(`__T.loadDoc(${JSON.stringify(saved)})`);
  expect(JSON.stringify(JSON.parse(await run('__T.docJSON()')).elec)).toBe(JSON.stringify(elec));
  expect(await run('__ELEC.steps.steps()')).toEqual([0, 0]);

  const behind = `[...document.querySelectorAll('.toast')].some(one => one.textContent.includes('has changed since'))`;
  await script(`kn.elecOpen('3d')`);
  expect(await run(behind)).toBe(false);
  await script(`kn.elecOpen('pcb'); kn.elecHole(36, 4); kn.elecOpen('3d')`);
  await said('brings this one up to date');
  await script(`kn.elecOpen('pcb')`);
  await run(`kelderonUI.setWorkspace('design')`);
  await said('brings the one in the design up to date');

  // A design without a board does not get one by being opened on the tab that shows the solid.
  await script(`kn.elecOpen('3d')`);
  await run(`__T.loadDoc('{ "app": "Kelderon", "features": [] }')`);
  expect(JSON.parse(await run('__T.docJSON()')).features).toEqual([]);
  await see('#tree', 'nothing to route yet');
});
