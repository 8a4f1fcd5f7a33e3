import { expect, test } from 'vitest';
import { type ControlSheet, type SheetHost, sheetsUsing, tagList } from '../controls';
import { projectOf, running, text } from '../controls/ladders.test-kit';
import { newSfcSheet, readStep, Sfc } from '../sfc';
import { applySettings, checkFBD, Fbd, fbdSVG, newBlock, newFbdSheet, wirePath } from '.';

/**
 * The log is the same array the host writes to, so a test can empty it between two phases. Calls
 * that do not matter here do nothing.
 */
function host(sheet: ControlSheet) {
  const log: string[] = [];
  const quiet = () => undefined;
  const ui: SheetHost = {
    sheet,
    sim: null,
    el: { style: { cursor: '' }, setPointerCapture: quiet },
    H: {
      toast: message => log.push(message),
      ask: async () => null,
      editBlock: () => log.push('edit'),
      editStep: () => log.push('edit'),
    },
    // Adds the margins that the editor's local() takes off again, so the tests can give pointer
    // positions in drawing coordinates.
    toSheet: e => ({ x: e.clientX + 20, y: e.clientY + 50 }),
    snap: () => log.push('snap'),
    refresh: () => undefined,
    render: quiet,
    fit: quiet,
    stopSim: quiet,
    hint: quiet,
  };
  return { ui, log };
}

const at = (clientX: number, clientY: number, timeStamp = 0) => ({
  clientX,
  clientY,
  timeStamp,
  pointerId: 1,
});

test('blocks on a loop read the previous scan', () => {
  const [not, or, out] = [
    newBlock('not', 100, 0),
    newBlock('or', 300, 0),
    { ...newBlock('out', 500, 0), tag: 'Y' },
  ];
  const wires = [
    [not, or],
    [or, not],
    [or, out],
  ].map(([a, b]) => ({ id: '', a: a.id, o: 0, b: b.id, i: 0 }));
  // The blocks are listed out of order, and the loop leaves none ready, so position decides: NOT,
  // OR, out. In scan 1 the OR has no value yet, NOT reads false and Y is 1. In scan 2 NOT reads
  // that 1 and Y falls to 0, and so on.
  expect(
    running(projectOf({ ...newFbdSheet(), blocks: [out, or, not], wires })).trace('A', '0000', 'Y'),
  ).toBe('1010');
});

test('a tag that gets a number holds it, also by way of another tag', () => {
  const pairs = [
    ['BATCH', 'COPY'],
    ['130', 'SPEED'],
    ['SPEED', 'BATCH'],
    ['N7', 'LEVEL'],
    ['1', 'ON'],
    ['PB', 'LAMP'],
  ];
  const sheet = newFbdSheet();
  for (const [i, [from, to]] of pairs.entries()) {
    // Names turn into NaN and numerals do not, which separates tags from constants. A constant of
    // 0 would be taken for a tag here.
    const source = Number(from)
      ? { ...newBlock('const', 0, 0), value: from }
      : { ...newBlock('in', 0, 0), tag: from };
    const target = { ...newBlock('out', 300, 0), tag: to };
    sheet.blocks.push(source, target);
    sheet.wires.push({ id: `w${i}`, a: source.id, o: 0, b: target.id, i: 0 });
  }
  const project = projectOf(text('N7 := 42;'), sheet);
  const sim = running(project);
  // The inputs at x = 0 are read before the outputs at x = 300 are written, so a value passes one
  // tag per scan. SPEED holds 130 after scan 1, BATCH after 2 and COPY after 3.
  for (let n = 0; n < 4; n++) sim.scan({ PB: true });
  expect(pairs.map(([, to]) => sim.num(to))).toEqual([130, 130, 130, 42, 1, 1]);
  const kinds = new Map(tagList(project).map(({ name, kind }) => [name, kind]));
  // The constant 1 does not tell whether ON is a bit or a number, and it is listed as a bit. COPY
  // is a number by way of BATCH and SPEED.
  expect(pairs.map(([, to]) => kinds.get(to))).toEqual([
    'number',
    'number',
    'number',
    'number',
    'bit',
    'bit',
  ]);
});

test('a wire that runs backwards goes round', () => {
  // The first wire runs backwards between nearly level pins: the middle height 55 plus 50 gives
  // V105, and 14 units of clearance give 114 and 46. In the second, 25 is just past the limit of
  // 24, so it bends once at 12.5, rounded to 13.
  expect([wirePath(100, 50, 60, 60), wirePath(0, 0, 25, 9)]).toEqual([
    'M100 50h14V105H46V60H60',
    'M0 0H13V9H25',
  ]);
});

test('a diagram is placed, wired, moved and cleared with one undo step each', () => {
  const sheet = newFbdSheet();
  const { ui, log } = host(sheet);
  const editor = new Fbd(ui);
  const drag = (x1: number, y1: number, x2: number, y2: number, time = 0) => {
    editor.down(at(x1, y1, time));
    editor.move(at(x2, y2));
    editor.up(at(x2, y2));
  };
  for (const [type, x, y] of [
    ['in', 160, 115],
    ['and', 445, 131],
  ] as const) {
    editor.setTool(type);
    editor.down(at(x, y));
  }
  // Disarms the tool; otherwise the presses below would place more blocks instead of reaching
  // pins.
  editor.key({ key: 'Escape' });
  drag(400, 135, 220, 115);
  drag(400, 135, 400, 153);
  drag(440, 110, 440, 110);
  // The time of 900 keeps this from counting as a double press with the click before it. The move
  // past the border ends at 1000 - 90 = 910.
  drag(440, 110, 2000, 110, 900);
  // The click without movement left no entry, and the refused wire left a message but no undo
  // step.
  expect(log.splice(0)).toEqual([
    'snap',
    'edit',
    'snap',
    'snap',
    'A wire runs from an output (right side) to an input (left side)',
    'snap',
  ]);
  expect([sheet.blocks[1].x, sheet.wires[0].a]).toEqual([910, sheet.blocks[0].id]);
  applySettings(sheet, sheet.blocks[0], { tag: 'start pb-1', neg: [], def: new Map() });
  expect(sheet.blocks[0].tag).toBe('START PB-1');
  // The AND's second input is unwired yet not reported, because blocks with a variable number of
  // inputs are exempt from that check.
  expect(checkFBD(sheet).map(({ msg }) => msg)).toEqual(['The output of a AND block goes nowhere.']);
  expect(fbdSVG({ ...sheet, name: '<b>' })).not.toContain('<b>');
  editor.key({ key: 'Delete' });
  expect([sheet.blocks.length, sheet.wires, log]).toEqual([1, [], ['snap']]);
});

test('a new chart runs its motor in scans 2 to 62', () => {
  expect(running(projectOf(newSfcSheet())).trace('START', '1'.repeat(64), 'MOTOR')).toBe(
    `0${'1'.repeat(61)}00`,
  );
});

test('a chart is edited by keys, keeps a step, and stops at a step that does not exist', () => {
  const sheet = newSfcSheet();
  const { ui, log } = host(sheet);
  const editor = new Sfc(ui);
  for (const key of [{ key: 'ArrowDown' }, { key: 'Insert' }, { key: 'ArrowDown', altKey: true }])
    editor.key(key);
  expect(sheet.steps.map(step => step.name).join()).toBe('IDLE,RUN,STEP4,DONE');
  // Four steps and four presses: three remove a step and the last is refused.
  for (let n = 0; n < 4; n++) editor.key({ key: 'Delete' });
  expect(log.at(-1)).toBe('A chart keeps at least one step');
  // The condition itself holds a ">" and a minus sign, so the arrow has to be told apart from
  // them. The target "step 2" is looked up as STEP_2.
  const { steps, problem } = readStep(sheet, sheet.steps[0].id, 'idle', '', '1 > -1 -> step 2');
  expect(problem).toBe('IDLE: there is no step called STEP_2.');
  // The steps come back even with a problem, and running them turns the same mistake into a fault.
  const sim = running(projectOf({ ...sheet, steps: steps.slice(0, 1) }));
  sim.scan();
  expect(sim.st.fault).toBe('SFC 1, step IDLE transition: there is no step called STEP_2');
});

test('a renamed step takes along what asks for it in its chart', () => {
  const sheet = newSfcSheet();
  sheet.steps[0].action = "MSG := 'RUN.T'; LAST := run.t;";
  sheet.steps[2].trans = [{ cond: 'NOT START AND RUNTIME.T = 0', to: 'RUN' }];
  const { id, action } = sheet.steps[1];
  const { steps, problem } = readStep(sheet, id, 'Stirring', action, 'RUN.T >= 3000 OR STOP');
  expect(problem).toBeUndefined();
  // The quoted 'RUN.T' and the longer name RUNTIME.T stay as they are, while run.t in small
  // letters is renamed and keeps its own suffix.
  expect(steps.map(step => `${step.action} ${step.trans[0].cond} ${step.trans[0].to}`)).toEqual([
    "MSG := 'RUN.T'; LAST := STIRRING.t; START ",
    'MOTOR := TRUE; STIRRING.T >= 3000 OR STOP ',
    'MOTOR := FALSE; NOT START AND RUNTIME.T = 0 STIRRING',
  ]);
  const project = projectOf({ ...sheet, steps });
  expect(running(project).trace('START', '1'.repeat(64), 'MOTOR')).toBe(`0${'1'.repeat(61)}00`);
  project.sheets.push(text('LAMP := RUN.X;'));
  // The chart still has RUN inside a quoted text, which does not count as a use.
  expect(sheetsUsing(project, 'RUN')).toEqual(['ST 1']);
});
