// New designs whose work is done in another workspace, tried with editors that only note what they are asked.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from '../browser';
import { openWindow } from '../window';

let page: Page;
const run = (code: string): Promise<any> => page.evaluate(code);

beforeAll(async () => {
  page = await openWindow(
    'app/newdesign/create',
    'app/workspace/table',
    'app/workspace/switch',
    'app/commands/table',
    'app/document/units',
  );
  await run(`globalThis.asked = [];
    for (const id of ['drawing', 'drafting', 'controls', 'panel', 'electronics'])
      MANIFESTS.get(id).editor = async () => ({ editor: { addEmpty: () => asked.push('empty') } });
    for (const id of ['dwg_create', 'el_place']) CMDS.set(id, { name: id, run: () => asked.push(id) })`);
});
afterAll(closePages);

test.each([
  [{ k: 'drawing', dwgType: 'drawing' }, 'design', 'Before', ['dwg_create']],
  [{ k: 'drawing', dwgType: 'template' }, 'design', 'Before', ['empty']],
  [{ k: 'draft' }, 'drafting', 'Before', []],
  [{ k: 'controls' }, 'controls', 'Untitled', []],
  [{ k: 'panel' }, 'panel', 'Untitled', []],
  [{ k: 'elib' }, 'electronics', 'Untitled', ['el_place']],
])('%j leads to %s with the design %s', async (choice, workspace, name, asked) => {
  // The kinds that keep the design have no reason to ask about its changes.
  await run(
    `asked.length = 0; A.docName = 'Before'; A.dirty = ${name === 'Before'}; createNewKind(${JSON.stringify(choice)})`,
  );
  expect(await run('[currentWorkspace(), A.docName, asked]')).toEqual([workspace, name, asked]);
});

test('an electronics design opens behind its card, until another tab or workspace is shown', async () => {
  for (const leave of [
    `document.querySelector('#tabs .tab:nth-child(2)').click()`,
    `setWorkspace('design')`,
  ]) {
    await run(`createNewKind({ k: 'elec' })`);
    expect(await page.$('#elecstart')).not.toBeNull();
    await run(leave);
    expect(await page.$('#elecstart')).toBeNull();
  }
});

test('custom units are taken as chosen', async () => {
  await run(`createNewKind({ k: 'assembly', units: 'custom', len: 'm', mass: 'lb' })`);
  expect(await run('[A.units, A.massUnit, A.designType, A.tab]')).toEqual(['m', 'lb', 'assembly', 'SOLID']);
});

test('a unit set as default is stored, and the next design starts with it', async () => {
  await run(`setDefaultUnit('cm'); createNewKind({ k: 'controls' })`);
  expect(await run(`[A.units, JSON.parse(localStorage['kelderon.prefs2'])['du.design']]`)).toEqual([
    'cm',
    'cm',
  ]);
});
