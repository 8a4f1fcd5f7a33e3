// What a person types into the windows of every editor is stored as it was meant, or refused in words.
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { closePages } from '../browser';
import { inWindow, openWindow } from '../window';

let page: Page;
const { run } = inWindow(() => page);

beforeAll(async () => {
  page = await openWindow(
    'app/shell/run',
    'app/shell/bars/view-dialogs',
    'app/sheet-metal/rules-window',
    'app/looks/manage-materials',
    'app/looks/custom-materials',
    'app/inspect/cost-window',
    'app/document/file',
    'ui/messages',
    'workspaces/controls/panels/motor-dialog',
    'workspaces/drawing/windows',
    'workspaces/manufacture/windows/tool-library',
    'workspaces/manufacture/library',
  );
  await page.setViewport({ width: 1500, height: 900 });
  await run(`keepMaterial('Slate', 2.7); A.params.wide = { expr: '30' }; runCommand('ct_sample')`);
  await page.waitForSelector('#ctMode');
  await run(`runCommand('ct_motor')`);
  await page.waitForSelector('#mt-fla');
});
afterAll(closePages);

/** The window, a field in it, and where its value goes. */
const WINDOWS = {
  grid: ['gridSettings()', '#gridmajor', 'A.viewer.gridMajor'],
  steps: ['setIncrements()', '#incang', 'A.incAng'],
  sheet: ['showSheetMetalRules()', '[name=thickness]', 'Object.values(A.smRules)[0]?.thickness'],
  density: ['manageMaterials()', '[aria-label=Density]', 'loadCustomMats().Slate'],
  rate: ['showCost(); clickOn("Rates…")', '#rate0', 'A.costRates?.machineHr'],
  parameter: [`runCommand('params')`, '[aria-label=Expression]', 'A.params.wide.expr'],
  task: [
    `__CT.open(__CT.proj.sheets[0]); runCommand('ct_props')`,
    '#ct-period',
    '__CT.proj.sheets.map(one => one.period).find(Boolean)',
  ],
  name: [`runCommand('params')`, '[aria-label=Name]', `Object.keys(A.params).join()`],
  voltage: [`runCommand('ct_props')`, '#ct-voltage', '__CT.proj.voltage + __CT.proj.controlV'],
  winding: [
    `__CT.open(__CT.proj.sheets.find(sheet => sheet.motors)); runCommand('ct_props')`,
    '#pw-pri',
    '__CT.sheet.xfmr.pri',
  ],
  wire: [`editMotor()`, '#mt-wire', 'motor().wire'],
  motor: [`editMotor()`, '#mt-fla', 'motor().fla'],
  fuse: [`editMotor()`, '#mt-fuseSize', 'motor().fuseSize'],
  run: [`runCommand('ct_cables')`, 'table input', 'motor().runFt'],
  air: [`runCommand('ct_heat')`, '#ht-ambient', '__CT.proj.heatOpts.ambient * 1.8 + 32'],
  tool: ['toolLibraryModal()', '[aria-label="Corner radius"]', 'camTools()[0].cornerR'],
  tolerance: [`dimTolerance({ type: 'sym' }, 'mm', tol => (globalThis.tol = tol))`, '#tolPlus', 'tol.plus'],
} as const;

const UNITLESS = 'This needs a length, or a number without a unit';
const TWO = 'can mean two things';
// biome-ignore format: a table
const CASES: [keyof typeof WINDOWS, typed: string, result: number | string][] = [
  ['grid', '2,5 cm', 25], ['grid', '0', 50], ['grid', '0.5', 'This has to be at least 1 mm'], ['steps', '22,5 deg', 22.5],
  ['steps', '3 mm', 'This needs an angle'], ['sheet', '1/16 in', 1.5875], ['sheet', '-1', 'This has to be more than 0 mm'],
  ['density', '2,65 g/cm³', 2.65], ['density', 'heavy', 'There is no parameter "heavy"'],
  ['rate', '$1,250.50', 1250.5], ['rate', '1,250', 1250], ['parameter', '8O', '"O" is no unit'],
  ['parameter', 'wide + 1', 'The parameter "wide" has no value'], ['parameter', '3-1/4"', `3-1/4" ${TWO}`],
  ['parameter', '40 mm - 1 in', '40 mm - 1 in'], ['parameter', '35 deg', UNITLESS], ['parameter', '7 s', UNITLESS], ['parameter', '35', '35'],
  ['name', '2nd', 'A name begins with a letter from A to Z'], ['name', 'broad', 'broad'],
  ['voltage', 'mains', 'mainsundefined'], ['voltage', '0,23 kV AC', '0,23 kV AC230'],
  ['winding', 'abc', 'There is no parameter "abc"'], ['winding', '0,4 kV', '400'], ['winding', '208/415 V', '208/415'],
  ['wire', '#8', '#8'], ['wire', 'thick', 'thick'], ['task', '1,5 s', 1500], ['task', '7,000', 7000],
  ['task', '90 s', 'This can be at most 60000 ms'], ['motor', '9,6', 9.6], ['motor', '11 A', 11], ['fuse', '30 A', '30 A'], ['fuse', '20/3', '20/3'], ['fuse', 'FRS-R-20', 'FRS-R-20'],
  ['run', '280 ft', 280], ['run', '1,350', 1350], ['run', 'far', 'There is no parameter "far"'],
  ['air', '97,5', 97.5], ['air', '30 °C', 86], ['tool', '0,4', 0.4], ['tool', '1,200', 1.2],
  ['tolerance', '0,025', 0.025], ['tolerance', '.002 in', 0.0508], ['tolerance', 'small', 'There is no parameter "small"'],
];

test('in every window', async () => {
  await run(`Object.assign(globalThis, {
    clickOn: words => [...document.querySelectorAll('#modal button')].find(one => one.textContent === words).click(),
    motor: () => __CT.proj.sheets.flatMap(sheet => sheet.motors ?? []).at(-1),
    editMotor() {
      closeModal();
      __CT.open(__CT.proj.sheets.find(sheet => sheet.motors));
      ctEditMotor(motor().id);
    },
  }); 0`);
  const results: unknown[] = [];
  for (const [name, typed] of CASES) {
    const [open, field, value] = WINDOWS[name];
    await run(`closeModal(); ${open}; 0`);
    await page.waitForSelector(`#modal ${field}`);
    await page.click(`#modal ${field}`, { count: 3 });
    await page.keyboard.type(`${typed}\n`);
    const [said, stored] = await run(`[document.querySelector('#modal .why')?.textContent, ${value}]`);
    results.push([name, typed, said ?? (typeof stored === 'number' ? Number(stored.toFixed(6)) : stored)]);
  }
  expect(results).toEqual(
    CASES.map(([name, typed, result]) => [
      name,
      typed,
      String(result).includes(TWO) ? expect.stringContaining(TWO) : result,
    ]),
  );
});

test.each([
  ['steps', '[id=incdist]', '4', 'stays'],
  ['density', '[aria-label=Density]', 'dense', 'stays'],
  ['density', '#newmaterial', 'Granite', 'stays'],
  ['density', '[aria-label=Density]', '2.9', 'stores'],
] as const)('a click beside %s, where %s holds "%s", %s', async (name, field, text, outcome) => {
  await run(`closeModal(); ${WINDOWS[name][0]}; 0`);
  await page.click(`#modal ${field}`, { count: 3 });
  await page.keyboard.type(text);
  await page.mouse.click(20, 450);
  expect(await run(`document.querySelector('#modal ${field}')?.value ?? loadCustomMats().Slate`)).toBe(
    outcome === 'stays' ? text : Number(text),
  );
});

test.each([
  ['seconds', '300', 'This can be at most 120 s'],
  ['turns', '-2', 'This has to be at least 0.25'],
])('a turntable is not played with other %s than %s', async (key, text, problem) => {
  await run(`closeModal(); runCommand('turntable'); 0`);
  const field = `#dialog [data-key=${key}]`;
  await page.waitForSelector(`${field} input`);
  await page.click(`${field} input`, { count: 3 });
  await page.keyboard.type(`${text}\n`);
  expect(await page.$eval(field, row => row.parentElement!.textContent)).toContain(problem);
  expect(await run('A.turntable ?? null')).toBeNull();
});
