// Virtual machines, their challenges and operator screens in the window.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { closePages } from '../browser';
import { onScreen } from '../screen';
import { inWindow, openWindow } from '../window';

let page: Page;
const { run, press, type } = inWindow(() => page);
const { see, click } = onScreen(() => page);
const command = (id: string) => run(`runCommand('${id}')`);
const until = (code: string) => page.waitForFunction(code, { polling: 30 });

beforeAll(async () => {
  page = await openWindow('app/shell/run', 'ui/messages', 'engine/controls/index', 'engine/machine/index');
  await command('hm_screen');
  await page.waitForSelector('#ctSvg');
  await run(`load('/src/workspaces/controls/hmi/screens.ts').then(({ onOperator }) => {
    Object.assign(globalThis, { ui: __CT, told: [], reads: tag => getBit(ui.sim.st, tag) });
    onOperator.push(({ kind }) => told.push(ui.running ? kind : 'too late'));
  })`);
});
beforeEach(() => run('closeModal(); A.controls = null; ui.designChanged()'));
afterAll(closePages);

test('a challenge is started, failed, solved, run by its own buttons and broken', async () => {
  await command('mc_check');
  await click('#modal li .btn', 'Start');
  await click('#ctMachine .btn', 'Check my program');
  await see('#modal', '0 of 6 requirements met');
  await press('Escape');
  await click('#ctMachine .btn', 'Example program');
  await command('mc_check');
  await see('#modal .primary', 'Next challenge: Conveyor stop');
  await press('Escape');
  await run(`ui.proj.sheets.push({ ...newSTSheet(), name: 'Draft', code: 'IF THEN' }); ui.refresh()`);
  await command('mc_check');
  await see('#modal', '6 of 6 requirements met');
  await see('#modal .message', 'Draft does not run: line 1');
  await press('Escape');
  await command('ct_run');
  await see('#ctMachine header', 'Draft does not run: line 1');
  await click('#ctMachine .pb', 'START');
  await until(`reads('M1') && !reads('START')`);
  await click('#ctMachine .btn', 'Faults');
  await click('.menu .item', 'Motor with fan M1: Overload tripped');
  await until(`reads('PL_TRIP') && !reads('M1')`);
  await see('#ctMachine header', '1 fault on');
  await run('ui.resetSim(); ui.undo()');
  await until(`!reads('OL1') && !document.querySelector('#ctMachine .faults')`);
  expect(await run('[ui.proj.sheets.length, ui.proj.scores.starter.stars]')).toEqual([2, 3]);
});

test('a machine of one’s own is put together; its picture follows the state and leaks nothing', async () => {
  await command('mc_new');
  await click('#modal .btn', 'Blank machine');
  await click('#modal .btn', 'Add');
  await press('Escape');
  expect(await run('ui.sheet.parts')).toEqual([]);

  await command('mc_parts');
  for (const kind of ['conveyor', 'tank']) {
    await page.select('#mc-kind', kind);
    await click('#modal .btn', 'Add');
  }
  await type('#modal [id$=-fill]', 'v 1');
  await click('#modal .btn', 'Remove');
  await type('#modal [id$=-inRate]', '8 %');
  await type('#modal [id$=-lowAt]', 'abc\n');
  await see('#modal .why', 'There is no parameter "abc"');
  await type('#modal [id$=-lowAt]', '12,5\n');
  expect(await run('ui.sheet.parts')).toMatchObject([{ type: 'tank', fill: 'V 1', inRate: 8, lowAt: 12.5 }]);

  const half = await run(`{
    ui.startSim(); ui.pauseSim(true); setBit(ui.sim.st, 'V 1', true);
    for (let n = 0; n < 100; n++) ui.stepSim();
    ui.redraw(); ui.mach.draw();
    const meshes = ui.mach.built.picture.parts.children[0].children.filter(mesh => mesh.isMesh && mesh.visible);
    const span = ({ position, scale }) => [-0.5, 0.5].map(end => Math.round(position.y + end * scale.y));
    [meshes.filter(mesh => mesh.scale.y > 1).map(span), meshes.find(mesh => mesh.position.z === -660).material.color.getHexString()]
  }`);
  expect(half).toEqual([
    [
      [250, 750],
      [750, 1350],
    ],
    '3aa757',
  ]);

  const [first, last] = await run(`{
    ui.stopSim();
    ui.sheet.parts = Object.keys(PARTS2).map(type => newPart(type));
    ui.mach.area.style.flex = '0 0 50px';
    const edit = x => { ui.sheet.parts[0].x = x; ui.render(); ui.mach.draw(); return { ...ui.mach.renderer.info.memory }; };
    const memories = [1, 2, 3, 4].map(edit);
    ui.mach.area.style.flex = '';
    [memories[0], memories[3]]
  }`);
  expect(first.textures).toBeGreaterThan(20);
  expect(last).toEqual(first);
});

test('a photo-eye with a new name says where the program still asks for the old one', async () => {
  await command('mc_new');
  await click('#modal button', 'Conveyor stop');
  await run(
    `ui.proj.sheets[0].cells = { '0:0': { type: 'nc', tag: 'PE1' }, '0:7': { type: 'coil', tag: 'CONV' } }; 0`,
  );
  await command('mc_parts');
  await type(`#${await run(`'mc-' + ui.sheet.parts.find(part => part.type === 'sensor').id`)}-tag`, 'B10\n');
  await see('.toast', 'PE1 is still used in Sheet 1, and no part of the machine has that name now');
});

test('a held screen button is let go however the hold ends, and the release is told while the run lasts', async () => {
  await command('hm_button');
  await page.mouse.click(800, 400);
  await press('Escape', 'Enter');
  await page.waitForSelector('#hm-text:focus');
  await type('#hm-tag', 'start\n');
  await command('ct_run');
  const endings = [
    `ctws.dispatchEvent(new PointerEvent('pointercancel'))`,
    `dispatchEvent(new Event('blur'))`,
    'ui.open(ui.proj.sheets[0]); ui.open(ui.proj.sheets[1])',
  ];
  for (const ending of endings) {
    await page.mouse.move(800, 400);
    await page.mouse.down();
    expect(await run(`{ const held = reads('START'); ${ending}; [held, reads('START')] }`)).toEqual([
      true,
      false,
    ]);
    await page.mouse.up();
  }
  await page.mouse.down();
  await page.mouse.down({ button: 'middle' });
  await page.mouse.up();
  await until(`!reads('START')`);
  await page.mouse.up({ button: 'middle' });
  await page.mouse.down();
  await press('Escape');
  await page.mouse.up();
  expect(await run('told.join()')).toBe(Array(5).fill('press,release').join());
});
