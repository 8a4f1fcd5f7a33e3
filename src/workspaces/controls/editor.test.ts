// The editor without its window: history, sheets, the run against a made-up clock, the meter, the commands.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CMDS } from '../../app/commands/table';
import { A } from '../../app/state';
import { addManifest } from '../../app/workspace/add';
import { getBit, type LadderSheet, newProject, TagNames, TYPES } from '../../engine/controls';
import { ladder, projectOf, text } from '../../engine/controls/ladders.test-kit';
import { keepPart } from '../../engine/panel';
import { withMotors } from '../../engine/panel/panels.test-kit';
import { SheetView, wheelZoom } from '../../ui/sheet-view';
import { ui } from './core';
import { fitSheet } from './core/surface';
import { alikeTypes, deviceRows, fieldProblem, storedValue } from './dialogs/device-rows';
import { ctNewSheet, ctSample, place } from './ladder/edit';
import { manifest } from './manifest';
import { bench, meterDown, meterReading, startTroubleshoot, toggleMeter } from './run/meter';

const sheet = () => ui.sheet as LadderSheet;
const pass = (ms: number) => vi.advanceTimersByTime(ms);
/**
 * The 50 ms let the run take in the new input, and they count: a timer started this way has 50 ms
 * behind it.
 */
const set = (tag: string, on: boolean) => {
  ui.sim!.st.inputs.set(tag, on);
  pass(50);
};

beforeEach(() => {
  vi.useFakeTimers();
  A.controls = null;
  ui.designChanged();
});
afterEach(() => {
  ui.stopSim();
  vi.useRealTimers();
});

test('a fit centres the sheet beside the tree, and a zoom keeps the point under the pointer', () => {
  const view = new SheetView({ zoom: [0.3, 6], fit: [0.3, 2.4] }, { width: 1500, height: 800 });
  // The tree takes 300 of the 1500 pixels; 1200 less 40 is 1160, and 1160 / 772 = 1.5026. Half the
  // 40 is left on either side, so x = 320. The height of 1790 does not count in this fit.
  fitSheet(view, [772, 1790], 0);
  const near = (x: number, y: number, k: number) => ({
    x: expect.closeTo(x, 1),
    y: expect.closeTo(y, 1),
    k: expect.closeTo(k, 3),
  });
  expect(view).toMatchObject(near(320, 14, 1.5026));
  view.zoomAt([700, 214], wheelZoom(-400));
  // The scale grew by 2.738 / 1.5026 = 1.822. The pointer was 380 right of the sheet's corner and
  // 200 below it; these become 692.4 and 364.4, and 700 − 692.4 = 7.6, 214 − 364.4 = −150.4.
  expect(view).toMatchObject(near(7.6, -150.4, 2.738));
});

test('a new ladder goes on from the last ladder, and is named by all sheets', () => {
  // The text sheet counts for the name, so the new one is the third, but not for the line numbers,
  // which go on from the first ladder at 200.
  ui.proj.sheets.push(text(''));
  ctNewSheet();
  expect(ui.sheet).toMatchObject({ name: 'Sheet 3', start: 200 });
});

test('undo and redo show the sheet on which they change something', () => {
  const first = sheet().id;
  ctNewSheet();
  const second = sheet().id;
  place(sheet(), { r: 0, c: 2 }, 'coil');
  place(sheet(), { r: 1, c: 2 }, 'coil');
  ui.open(ui.proj.sheets[0]);
  const seen = () => [ui.sheet.id, Object.keys(sheet().cells).length];
  ui.undo();
  expect(seen()).toEqual([second, 1]);
  ui.undo();
  ui.redo();
  expect(seen()).toEqual([second, 1]);
  ui.redo();
  expect(seen()).toEqual([first, 0]); // where the first undo was asked for
});

test('undo marks the design changed and leaves what was typed without a step', () => {
  // Trying a contact in column 7 leaves no step behind, so undo has nothing to take back.
  place(sheet(), { r: 0, c: 7 }, 'no');
  expect(ui.undo()).toBe(false);
  place(sheet(), { r: 0, c: 2 }, 'coil');
  const scores = { door: { stars: 3, passed: 6, total: 6 } };
  // Set without ui.snap, so these belong to no step and an undo must not take them away.
  Object.assign(ui.proj, { scores, vdMax: 5 });
  A.dirty = false;
  ui.undo();
  expect([sheet().cells, ui.proj.scores, A.dirty]).toEqual([{}, scores, true]);
  delete ui.proj.vdMax;
  ui.redo();
  // The coil asked for in column 2 stands in column 7. vdMax was deleted after the undo, and redo
  // does not bring it back.
  expect([Object.keys(sheet().cells), ui.proj.vdMax]).toEqual([['0:7'], undefined]);
});

test('a chosen part goes with its device, away with it, and comes back with it', () => {
  A.controls = withMotors({});
  const motors = () => ui.proj.sheets.flatMap(one => (one.kind === 'power' ? one.motors : []));
  // Makes one step of history. The parts are read after the render, by which time entries for
  // devices that are gone have been dropped.
  const edit = (change: () => void) => {
    ui.snap();
    change();
    ui.render();
    return ui.proj.partsByTag;
  };
  const chosen = { M1: 'c3', OL1: 'o6', T1: 'g2' };
  ui.proj.partsByTag = { ...chosen };
  const coil = edit(() => {
    sheet().cells['0:7'].tag = 'M9';
    keepPart(ui.proj, 'M1', 'M9');
  });
  // The starter on the power sheet is still M1, so the part stays with that name.
  expect(coil).toEqual(chosen);
  ui.undo();
  // The rung of the ladder still asks for M1 and OL1.
  const renamed = edit(() => {
    motors()[0].ol = 'OL7';
    keepPart(ui.proj, 'OL1', 'OL7');
  });
  expect(renamed).toEqual({ M1: 'c3', OL7: 'o6', T1: 'g2' });
  ui.undo();
  expect(ui.proj.partsByTag).toEqual(chosen);
  expect(edit(() => ui.proj.sheets.pop())).toEqual({ T1: 'g2' });
  ui.undo();
  ui.redo();
  expect(ui.proj.partsByTag).toEqual({ T1: 'g2' });
  // Chosen since, for the coil that is left.
  ui.proj.partsByTag!.M1 = 'c1';
  expect(edit(() => (sheet().comments = {}))).toEqual({ M1: 'c1', T1: 'g2' });
  ui.undo();
  ui.undo();
  expect(ui.proj.partsByTag).toEqual(chosen);
  ui.redo();
  // The redo returns to the step as it was left, with c1 chosen after it, not to the bare result
  // of the removal.
  expect(ui.proj.partsByTag).toEqual({ M1: 'c1', T1: 'g2' });
});

test('a drive is not the contactor that was chosen for its starter, nor a breaker the holder of its fuses', () => {
  A.controls = withMotors({});
  const [motor] = ui.proj.sheets.flatMap(one => (one.kind === 'power' ? one.motors : []));
  const chosen = { M1: 'c1', OL1: 'o3', FU1: 'g3', T1: 'g2' };
  ui.proj.partsByTag = { ...chosen };
  ui.snap();
  Object.assign(motor, { vfd: true, prot: 'breaker' });
  ui.render();
  expect(ui.proj.partsByTag).toEqual({ T1: 'g2' });
  ui.undo();
  expect(ui.proj.partsByTag).toEqual(chosen);
});

test('undoing an import brings the old project back with its own parts', () => {
  ui.proj.partsByTag = { M1: 'mine' };
  ui.snap();
  ui.proj = { ...newProject(), partsByTag: { M1: 'theirs' } };
  ui.undo();
  expect(ui.proj.partsByTag).toEqual({ M1: 'mine' });
  ui.redo();
  expect(ui.proj.partsByTag).toEqual({ M1: 'theirs' });
});

test('a timer counts simulated time: none while paused, a quarter at a quarter of the speed', () => {
  A.controls = projectOf(ladder({ '0:0': 'ss IN', '0:7': 'tcoil TR1' }));
  ui.startSim();
  const timer = ui.sim!.st.timers.get('TR1')!;
  set('IN', true);
  pass(450);
  ui.pauseSim();
  pass(3000);
  ui.pauseSim();
  pass(450);
  // 50 + 450 before the pause and 450 after it make 950; the 3000 paused ms add nothing. The next
  // 50 reach the preset of 1000.
  expect(timer).toMatchObject({ acc: 950, dn: false });
  pass(50);
  expect(timer.dn).toBe(true);
  set('IN', false);
  expect(timer).toMatchObject({ acc: 0, dn: false });
  ui.setSimSpeed(0.25);
  set('IN', true);
  pass(1950);
  // 50 + 1950 = 2000 ms of the clock, a quarter of which is 500.
  expect(timer.acc).toBe(500);
});

test('a break pauses at the change and not again on resuming; a chart keeps two minutes', () => {
  ctSample();
  ui.proj.trend = ['M1'];
  ui.breaks.add('M1');
  ui.startSim();
  set('PB2', true);
  expect(ui.sim).toMatchObject({ paused: true, why: 'M1 changed from 0 to 1' });
  ui.pauseSim();
  pass(130_000);
  const samples = ui.sim!.hist.get('M1')!;
  // One sample per 100 ms: 1200 of them cover two minutes, and first and last lie 1199 × 100 = 119
  // 900 ms apart.
  expect([ui.sim!.paused, samples.length, samples.at(-1)!.t - samples[0].t]).toEqual([false, 1200, 119_900]);
});

/** A press with the meter on line 100, at so many cells from the left rail. */
function touch(cells: number): void {
  // There is no window to measure, so the pointer's place is given directly: the left rail at 70,
  // 64 to a cell.
  vi.spyOn(ui, 'toSheet').mockReturnValue({ x: 70 + 64 * cells, y: 70 });
  meterDown({} as PointerEvent, sheet(), { r: 0, c: Math.floor(cells) });
  pass(50);
}
const volts = () => meterReading(sheet())?.volts;

test('the meter reads the supply across an open contact and nothing across a closed one', () => {
  ctSample();
  toggleMeter();
  for (const at of [0.5, 1.5, 0, 1]) touch(at);
  expect(volts()).toBe(120);
  ui.proj.controlV = 24;
  expect(volts()).toBe(24);
  touch(0.5);
  expect(volts()).toBe(0);
});

test('an open coil has voltage across it and stays off, through a reset, until the meter is put away', () => {
  ctSample();
  // A fixed 0.5 makes the same fault come every time: the coil M1, open.
  startTroubleshoot(() => 3.5 / 7);
  ui.resetSim();
  for (const at of [1.5, 7, 8]) touch(at);
  expect([volts(), getBit(ui.sim!.st, 'M1')]).toEqual([120, false]);
  bench.ts!.guessing = true;
  touch(3.5);
  bench.ts!.guessing = true;
  touch(7.5);
  expect(bench.ts).toMatchObject({ measures: 1, wrong: 1, won: true });
  toggleMeter();
  pass(50);
  expect(getBit(ui.sim!.st, 'M1')).toBe(true);
});

test.each([
  ['light', 'Tag|Description|I/O address|Lens color', 10],
  ['ol', 'Tag|Description|I/O address', 14],
  ['fls', 'Timer|On time = off time (ms)|Description', 5],
  ['ffu', 'Control tag|FIFO (array tag)|Dest|Length|Description', 1],
  ['fbc', 'Tag|Description', 1],
  ['mcr', 'Description', 1],
  ['bor', 'Source A|Source B|Dest|Description', 8],
  ['nedge', 'Tag|Description', 2],
])('the properties of %s ask %s and offer %i types', (type, labels, alike) => {
  expect([
    deviceRows(type)
      .map(([, label]) => label)
      .join('|'),
    alikeTypes(type).length,
  ]).toEqual([labels, alike]);
});

test.each([
  ['b', ' 10', 10],
  ['b', 'n1', 'N1'],
  ['b', '1e999', '1E999'],
  ['preset', '-5', 0],
  ['preset', 'abc', 0],
  ['label', '7', '7'],
  ['expr', ' n1 + 1', 'n1 + 1'],
] as const)('%s typed as "%s" is stored as %j', (key, typed, stored) => {
  expect(storedValue(key, typed)).toBe(stored);
});

test.each([
  ['b', '12,5', 12.5],
  ['b', '−3', -3],
  ['b', 'LEVEL', 'LEVEL'],
  ['b', '1m', '1M'], // a motor of the project
  ['b', '1,500', '1,500 can mean two things: write 1.5 or 1500'],
  ['b', '50 %', '50 % is no number, and no tag is called so'],
  ['b', '2M', '2M is no number, and no tag is called so'],
  ['preset', '7,000', 7000],
  ['preset', '2,5 s', 2500],
  ['preset', 'T#3s', 3000],
  ['preset', 'soon', 'There is no parameter "soon"'],
  ['desc', '50 % open', '50 % open'],
] as const)('%s typed as "%s" gives %j', (key, typed, result) => {
  // 1M is the only tag known here, so 1m is taken as that motor while 2M is neither number nor
  // tag.
  const names = new TagNames({ own: ['1M'], whole: [], others: [] });
  expect(fieldProblem(key, typed, 'tof', names) ?? storedValue(key, typed, 'tof')).toBe(result);
});

test('all 163 commands are on the toolbar or in its menus, and each has an action', async () => {
  addManifest(manifest);
  // Loaded for its side effect: nothing is taken from it by name, yet afterwards the commands have
  // their actions.
  await import('./editor');
  // A group without a menu counts with its tools; where there is a menu, a tool missing from it is
  // not counted.
  const placed = new Set(manifest.tabs!.LADDER.flatMap(({ tools, menu = tools }) => menu as string[]));
  placed.delete('-');
  expect([...placed].sort()).toEqual(Object.keys(manifest.commands!).sort());
  expect([placed.size, Object.keys(TYPES).length]).toEqual([163, 71]);
  expect([...placed].filter(id => !CMDS.get(id)?.run)).toEqual([]);
  expect(['fb_ge', 'fb_rtrig'].map(id => CMDS.get(id)!.name)).toEqual(['FBD >= (compare)', 'FBD R_TRIG']);
});
