// The dialogs of the control logic, typed into as a person would.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from './browser';
import { inWindow, openWindow } from './window';

let page: Page;
const { run, press } = inWindow(() => page);
const status = () => run('document.querySelector("#modal [role=status]").textContent');
const ok = () => page.click('#modal .primary');

beforeAll(async () => {
  page = await openWindow(
    'workspaces/controls/logic/index',
    'engine/controls/index',
    'engine/fbd/index',
    'engine/sfc/index',
  );
  await run(`globalThis.ui = { proj: newProject(), snaps: 0, snap() { this.snaps++ }, show(sheet) { this.sheet = sheet }, stopSim() {}, refresh() {} };
    ui.fbd = new Fbd(ui); ui.sfc = new Sfc(ui); 0`);
});
afterAll(closePages);

test('a data text is stored only when it has no mistakes', async () => {
  await run('ctData(ui)');
  expect(await status()).toBe('✓ No mistakes. 1 type, 3 variables.');
  await page.click('#ct-data');
  await press('Tab', '?');
  await ok();
  expect([await status(), await run('ui.snaps')]).toEqual([expect.stringMatching(/^Line \d+: /), 0]);
  await page.focus('#ct-data');
  await press('Backspace');
  await ok();
  expect(await run('dataOf(ui.proj).vars.size')).toBe(3);
});

test('a step and a block take what is typed', async () => {
  await run('ui.sfc.sel = sfNew(ui).steps[1].id; sfEditStep(ui)');
  await page.waitForSelector('#sf-name:focus');
  await page.keyboard.type('fill tank');
  await press('Enter');
  expect(await run('ui.sheet.steps[1].name')).toBe('FILL_TANK');

  await run(
    'ui.show({ ...newFbdSheet(), blocks: [newBlock("ton", 0, 0)] }); ui.fbd.sel = ui.sheet.blocks[0].id; fbEditBlock(ui)',
  );
  await page.waitForSelector('#fb-1:focus');
  await page.keyboard.type('250 ms');
  await page.click('#fb-0');
  await ok();
  expect(await run('ui.sheet.blocks[0]')).toMatchObject({ neg: [0], def: { 1: 250 } });
});

test('an imported program is added and reported', async () => {
  await run(
    `ctImportL5X(ui, '<Routine Name="R"><Rung><Text>OTE(A)</Text></Rung><Rung><Text>X()</Text></Rung></Routine>')`,
  );
  expect(await run('document.querySelector("#modal").innerText')).toContain(
    '1 of 2 rungs drawn on 1 ladder sheet.',
  );
  expect(await run('[ui.sheet.start, ui.proj.sheets.includes(ui.sheet)]')).toEqual([200, true]);
});
