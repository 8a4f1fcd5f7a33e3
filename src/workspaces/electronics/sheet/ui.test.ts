/*
 * Drives the editor without a window: presses, moves and keys go to the input handlers as sheet
 * coordinates, and the tests then look at the document, the messages and the undo history. Most
 * tests build a small circuit or board, wrap it with `editing`, which stands in for the dialogs
 * and the drawing, and queue answers before the press that asks for them. A few call the board and
 * wire functions directly. The device registry and the hooks `showSheet` and `scriptRun` are
 * shared by the tests, so whoever fills them must empty them again.
 */
import { expect, test } from 'vitest';
import { polyArea } from '../../../base/polygon';
import { scriptRun } from '../../../base/undo-stack';
import type { Vec2 } from '../../../base/vec';
import {
  boardWith,
  join,
  label,
  netsOf,
  pinAt,
  trace,
  withParts,
} from '../../../engine/elec/circuits.test-kit';
import { addPart, addWire, newDocument } from '../../../engine/elec/document';
import { addVia, path45, resizeBoard, setOutline, setRectangle } from '../../../engine/elec/edit/board';
import { lPath } from '../../../engine/elec/edit/wires';
import { deviceById, registerDevice, removeDevice } from '../../../engine/elec/library/registry';
import { ratsnest } from '../../../engine/elec/ratsnest';
import { syncBoard } from '../../../engine/elec/sync';
import type { ElectronicsDocument } from '../../../engine/elec/types';
import { deleteItem } from './items';
import { askNetName } from './schematic-tools';
import { onDouble, onDown, onEscape, onKey, onMove, onUp } from './input';
import type { Mode, Tool } from './tools';
import { ElecUI, showSheet } from './ui';

/**
 * Returns an editor over `doc` with the messages it has shown and a queue of answers to its
 * questions. The document is changed in place, so tests can go on reading `doc`, even after an
 * undo.
 */
function editing(doc: ElectronicsDocument, mode: Mode, tool: Tool = 'select') {
  const said: string[] = [];
  const answers: (string | null)[] = [];
  const nothing = () => undefined;
  const ui = new ElecUI({
    document: () => doc,
    toast: text => said.push(text),
    // Answers are handed out in order. An empty queue gives null, the same as a question that is
    // cancelled.
    ask: async () => answers.shift() ?? null,
    ...{ changed: nothing, stateChanged: nothing, draw: nothing, partProps: nothing },
  });
  // Must come before setTool, because setMode ends by arming 'select'.
  ui.setMode(mode);
  ui.setTool(tool);
  // Hit tests are given the scale, so a fixed one keeps what a press meets the same from test to
  // test.
  ui.view.k = 20;
  // Waits for each press, since a handler may be asking something; the next point then meets the
  // finished edit.
  const press = async (...points: Vec2[]) => {
    for (const p of points) {
      await onDown(ui, p);
      onUp(ui);
    }
  };
  return { ui, said, answers, press };
}

/** Pads 1 of the headers lie at (5.08, 5.08) and (15.24, 5.08). */
// biome-ignore format: two parts
const twoHeaders = (): ElectronicsDocument => ({
  ...newDocument(),
  brd: boardWith([['J1', 'HDR2', 5.08, 3.81], ['J2', 'HDR2', 15.24, 3.81]], { 'J1.1': 'A', 'J2.1': 'A', 'J2.2': 'B' }),
});

test('a symbol that is larger than most is seen whole', () => {
  const chip = deviceById('IC16')!;
  const pins = chip.symbol.pins.map(pin => ({ ...pin, y: 8 * pin.y, by: 8 * pin.by }));
  // Stretches the pins eightfold in y under an id of its own, so the stock device keeps its
  // symbol.
  registerDevice({ ...chip, id: 'X_TALL', imported: true, symbol: { pins } });
  const { sch, brd } = withParts('X_TALL');
  const { ui } = editing({ sch, brd }, 'sch');
  // No window sets the size in pixels here, and the visible area is worked out from it.
  Object.assign(ui.view, { width: 800, height: 600 });
  ui.fit();
  const [, low, , high] = ui.view.area;
  // The stretched pins reach from 8 · −7.62 = −60.96 to 8 · 10.16 = 81.28; both must lie inside
  // the visible area.
  expect([low < 8 * -7.62, high > 8 * 10.16]).toEqual([true, true]);
  // The registry outlives the test, so the device is taken out again.
  removeDevice('X_TALL');
});

test('wires follow a part that is dragged, turned and mirrored; only what changed something is a step', async () => {
  const doc = withParts('NPN', 'R');
  join(doc.sch, 'Q1.C', 'R1.2');
  const { ui, press } = editing(doc, 'sch');
  onDown(ui, [0, 0]);
  // Three moves within one press count as a single step.
  for (const x of [1, 3, 5]) onMove(ui, [x, 0]);
  onUp(ui);
  for (const key of 'mr') onKey(ui, key);
  expect([doc.sch.wires[0].a, netsOf(doc.sch)]).toEqual([[0, -2.54], ['N$1 Q1.C R1.2']]);
  ui.undo();
  await press([5, 0]);
  // Steps to undo, then to redo. Drag, M and R made three, and undo moved one across. The press at
  // (5, 0) changes nothing, so it adds no step and leaves the redo in place.
  expect(ui.steps.steps()).toEqual([2, 1]);
});

test('undo shows the tab on which it takes something back', () => {
  const doc = twoHeaders();
  const { ui } = editing(doc, 'brd');
  // Stands in for the window's tab switch, which a restored step calls when its saved mode differs
  // from the present one.
  showSheet.fill(mode => ui.setMode(mode));
  ui.edit(() => addVia(doc.brd, [20, 20], null));
  // Leaves the tab of the edit, so that the undo has a reason to switch back.
  ui.setMode('sch');
  ui.undo();
  expect([ui.mode, doc.brd.vias]).toEqual(['brd', []]);
  // The hook belongs to the module, and a filled one would go on switching this editor in later
  // tests.
  showSheet.fill(() => undefined);
});

test('copy takes the part that is clicked, then the place', async () => {
  const doc = withParts('R');
  Object.assign(doc.sch.parts[0], { value: '47', rot: 90, mirror: true });
  const { press } = editing(doc, 'sch', 'copy');
  // The first press picks R1 as the pattern and places nothing; the second sets the copy there
  // under the next free reference, R2.
  await press([0, 0], [25.4, 0]);
  expect(doc.sch.parts.map(({ ref, x, value, rot, mirror }) => [ref, x, value, rot, mirror])).toEqual([
    ['R1', 0, '47', 90, true],
    ['R2', 25.4, '47', 90, false],
  ]);
});

test('a part dropped with its pin on another wire says which nets are one now', () => {
  const doc = withParts('R', 'R', 'R', 'R');
  join(doc.sch, 'R1.2', 'R2.1');
  join(doc.sch, 'R3.2', 'R4.1');
  const { ui, said } = editing(doc, 'sch');
  const drop = (x: number, y: number) => {
    // Read anew for each drop, because the press must land where the last drop left the part.
    const [r1] = ui.sch.parts;
    onDown(ui, [r1.x, r1.y]);
    onMove(ui, [x, y]);
    onUp(ui);
  };
  drop(-20.32, 0);
  // Moved over empty sheet the nets stay as they were, so nothing is said.
  expect(said).toEqual([]);
  // Its wired pin 2 comes to lie on pin 1 of R4.
  drop(-15.24, -76.2);
  // Pin 2 lies 7.62 to the right of the part's centre: −15.24 + 7.62 = −7.62, which is where pin 1
  // of R4 is.
  expect(said).toEqual(['N$1 and N$2 are one net now (Ctrl+Z takes it back)']);
});

test('a label that is renamed to a name in use says which nets are one now', async () => {
  const doc = withParts('R', 'R', 'R', 'R');
  join(doc.sch, 'R1.2', 'R2.1');
  join(doc.sch, 'R3.2', 'R4.1');
  const { ui, said, answers } = editing(doc, 'sch');
  label(doc.sch, 'GATE_A', 'R1.2');
  label(doc.sch, 'GATE_B', 'R3.2');
  syncBoard(doc.sch, doc.brd);
  answers.push('GATE_C', 'GATE_B');
  // Loops over a copy, because each question shifts an answer off the queue; over the queue itself
  // the loop would end after one round.
  for (const _ of answers.slice()) await askNetName(ui, doc.sch.labels[0]);
  // The first renaming, to GATE_C, meets no other net and is silent. The second takes the name
  // that the label on R3.2 already has.
  expect(said).toEqual(['GATE_B and GATE_C are one net now (Ctrl+Z takes it back)']);
});

test('a wire that is deleted says how many traces its net took along', () => {
  const doc = withParts('R', 'R');
  join(doc.sch, 'R1.2', 'R2.1');
  syncBoard(doc.sch, doc.brd);
  for (const x of [1, 5]) trace(doc.brd, 'N$1', [x, 1], [x + 4, 1]);
  const { ui, said } = editing(doc, 'sch');
  const [{ id }] = doc.sch.wires;
  deleteItem(ui, { kind: 'wire', id });
  // Takes whatever wires the join drew besides the first, so that nothing of the net is left.
  while (doc.sch.wires.length) deleteItem(ui, { kind: 'wire', id: doc.sch.wires[0].id });
  // Said once, however many wires are deleted: each edit compares the traces before and after it,
  // and these can go only once.
  expect(said).toEqual(['2 traces of N$1 went from the board with the net (Ctrl+Z takes it back)']);
});

test('a wire goes on over empty sheet, steps back with undo, and ends on a pin or a wire', async () => {
  const doc = withParts('R', 'R');
  const { ui, press } = editing(doc, 'sch', 'wire');
  await press([7, 0.5], [15, -10], [15.5, -10], [30, -10]);
  ui.undo();
  // Points 15 and 15.5 snap to the same corner, so the second adds neither click nor step. That
  // makes three clicks, and undo drops the last together with its wires.
  expect([ui.clicks.length, doc.sch.wires.length]).toEqual([2, 2]);
  await press([7.62, -25], [-7.62, 0], [-7.62, -5], [15.24, -5]);
  // Four steps: the corner that undo left, the end on R2.2, then a corner and the end on the first
  // wire. Starting a wire is no step.
  expect([ui.clicks, netsOf(doc.sch), ui.steps.steps()]).toEqual([[], ['N$1 R1.2 R2.2 R1.1'], [4, 0]]);
});

test('a wire that joins pins between its ends says so', async () => {
  const doc = withParts('R', 'IC8');
  const { press, said } = editing(doc, 'sch', 'wire');
  await press(pinAt(doc.sch, 'U1.1'), pinAt(doc.sch, 'U1.3'));
  // Pin 2 lies on the straight line from pin 1 to pin 3 and joins without having been clicked.
  expect(netsOf(doc.sch)).toEqual(['N$1 U1.1 U1.3 U1.2']);
  expect(said).toEqual(['The wire joins the pins on its way, too (Ctrl+Z takes it back)']);
});

test('a second name on a named net says which nets are one now', async () => {
  const doc = withParts('R', 'R', 'R', 'R');
  join(doc.sch, 'R1.2', 'R2.1');
  join(doc.sch, 'R3.2', 'R4.1');
  label(doc.sch, 'V24', 'R1.2');
  const { said, answers, press } = editing(doc, 'sch', 'label');
  answers.push('V5', 'V24');
  await press([0, -63.5], [3.81, -57.15]);
  // The first answer names the net of R3 and R4 V5, which is silent. The second puts V24 on it
  // too, the name that R1 and R2 already have.
  expect(said).toEqual(['V24 and V5 are one net now (Ctrl+Z takes it back)']);
});

test('corners avoid wires and foreign pins where the other corner is free', () => {
  const { sch } = newDocument();
  // Bend 0 goes along x first, bend 1 along y first.
  const corner = (bend = 0) => lPath(sch, [0, 0], [5.08, 2.54], bend)[0];
  expect([corner(), corner(1)]).toEqual([
    [5.08, 0],
    [0, 2.54],
  ]);
  addWire(sch, [
    [2.54, 0],
    [10, 0],
  ]);
  // The wire runs along the leg from (0, 0) to (5.08, 0), so the other corner is taken although
  // the bend is still 0.
  expect(corner()).toEqual([0, 2.54]);
  addPart(sch, 'GND', 2.54, 2.54);
  // The GND part now blocks the leg at y = 2.54 as well. With neither corner free, the one that
  // the bend asks for stands.
  expect(corner()).toEqual([5.08, 0]);
  // Towards (3, 1) the diagonal covers 1 and the straight part 2. Bend 0 goes straight first, to
  // (2, 0); bend 1 goes diagonally first, to (1, 1).
  expect([path45([0, 0], [3, 1])[0], path45([0, 0], [3, 1], 1)[0], path45([0, 0], [-1, 3])[0]]).toEqual([
    [2, 0],
    [1, 1],
    [0, 2],
  ]);
});

test('a question that is cancelled or refused leaves no step; a renamed part keeps its place', async () => {
  const doc = withParts('R', 'R');
  syncBoard(doc.sch, doc.brd);
  // A place set by hand, which would be lost if the renaming made the board part anew.
  doc.brd.parts[0].x = 7;
  const { ui, press, answers, said } = editing(doc, 'sch', 'name');
  answers.push(null, 'R2', 'R9');
  await press([0, 0], [0, 0], [0, 0]);
  // Null is silent, R2 is refused with a message, and R9 alone becomes a step.
  expect([said, ui.steps.steps()]).toEqual([['R2 is already used'], [1, 0]]);
  expect(doc.brd.parts[0]).toMatchObject({ ref: 'R9', x: 7 });
});

test('a route changes layer through a via, and three undos leave no copper', async () => {
  const doc = twoHeaders();
  const { ui, press, said } = editing(doc, 'brd', 'route');
  // Empty board, a pad without a net, the start on J1.1, a pad of net B, then a corner. The three
  // refusals leave the route as it was.
  await press([30, 30], [5.08, 2.54], [5.08, 5.08], [15.24, 2.54], [10.16, 5.08]);
  expect(said.map(text => text.slice(0, 17))).toEqual([
    'Start on a pad, v',
    'That pad has no n',
    'That belongs to B',
  ]);
  onKey(ui, ' ');
  await press([15.24, 5.08]);
  expect([doc.brd.traces.map(({ layer }) => layer), doc.brd.vias.length, ratsnest(doc.brd).unrouted]).toEqual(
    [['top', 'bottom'], 1, 0],
  );
  expect([ui.route, ui.tool]).toEqual([null, 'route']);
  // Elements are evaluated from left to right, so traces and vias are read after the undos.
  // Corner, layer change and finish are the three steps; the fourth undo finds none.
  expect([ui.undo(), ui.undo(), ui.undo(), ui.undo(), doc.brd.traces, doc.brd.vias]).toEqual([
    true,
    true,
    true,
    false,
    [],
    [],
  ]);
});

test('a route under way goes on from what undo has left', async () => {
  const doc = twoHeaders();
  const { ui, press } = editing(doc, 'brd', 'route');
  await press([5.08, 5.08]);
  // Pressed on the starting pad, before there is copper, so the route begins on the bottom layer
  // without a via.
  onKey(ui, ' ');
  await press([7.62, 5.08], [10.16, 10.16]);
  onKey(ui, ' ');
  // The first undo takes back the via of the second Space, the next the trace to (10.16, 10.16).
  // The route then goes on from (7.62, 5.08), on the bottom layer again.
  ui.undo();
  ui.undo();
  await press([15.24, 5.08]);
  expect([doc.brd.traces.map(({ layer }) => layer), doc.brd.vias, ratsnest(doc.brd).unrouted]).toEqual([
    ['bottom', 'bottom'],
    [],
    0,
  ]);
});

test('ripup stops at pads and vias; with Shift it takes the net', () => {
  const doc = twoHeaders();
  for (const x of [6, 8, 10, 12]) trace(doc.brd, 'A', [x, 20], [x + 2, 20]);
  addVia(doc.brd, [10, 20], 'A');
  const { ui } = editing(doc, 'brd', 'ripup');
  onDown(ui, [7, 20]);
  // The press at x = 7 takes the traces from 6 to 8 and 8 to 10, then stops at the via at x = 10.
  expect(doc.brd.traces.map(({ a }) => a[0])).toEqual([10, 12]);
  // The third argument is Shift, which takes the via of the net along with its traces.
  onDown(ui, [13, 20], true);
  expect([doc.brd.traces, doc.brd.vias]).toEqual([[], []]);
});

test.each<Tool>(['select', 'move'])(
  '%s takes a trace that runs across a part, and the part beside it',
  tool => {
    const doc = twoHeaders();
    trace(doc.brd, 'A', [0, 3.81], [20, 3.81]);
    const { ui } = editing(doc, 'brd', tool);
    const pull = (y: number) => {
      onDown(ui, [5.08, y]);
      onMove(ui, [7.62, y]);
      onUp(ui);
      return [ui.sel?.kind, doc.brd.parts[0].x];
    };
    // Pressed on the trace at y = 3.81, J1 stays at 5.08 although the trace crosses it; pressed at
    // y = 5.08, J1 is dragged by 2.54.
    expect([pull(3.81), pull(5.08)]).toEqual([
      ['trace', 5.08],
      ['part', 7.62],
    ]);
  },
);

test('a pour and a via for a net that is drawn later say so, and wait for it', async () => {
  const doc = withParts('R', 'R');
  const { ui, press, answers, said } = editing(doc, 'brd', 'polygon');
  answers.push('VBAT', 'VBAT');
  await press([0, 0], [10, 0], [10, 10]);
  await onDouble(ui, [10, 10]);
  ui.setTool('via');
  await press([5, 5]);
  expect(said).toEqual(Array(2).fill('The schematic has no net VBAT yet'));
  // Edits bring the board in line with the schematic only in this mode, so the next steps depend
  // on it.
  ui.setMode('sch');
  ui.edit(() => join(doc.sch, 'R1.1', 'R2.1'));
  ui.edit(() => label(doc.sch, 'VBAT', 'R1.1'));
  const nets = () => [...doc.brd.zones, ...doc.brd.vias].map(({ net }) => net);
  // Two edits have synchronised the board by now, the first while VBAT did not yet exist, and
  // neither took the waiting copper away.
  expect(nets()).toEqual(['VBAT', 'VBAT']);
  ui.edit(() => Object.assign(doc.sch, { wires: [], labels: [] }));
  // Once the net has existed and is gone, copper no longer waits for it as before: one of the two
  // items goes.
  expect(nets()).toEqual(['VBAT']);
});

test('a pour needs three corners and drops repeats; Escape drops the corners before the tool', async () => {
  const doc = newDocument();
  const { ui, press, answers } = editing(doc, 'brd', 'polygon');
  await press([0, 0], [12.7, 0], [12.7, 0]);
  // Only two different corners so far, so the double-click does not finish the pour and the
  // corners are kept.
  await onDouble(ui, [12.7, 0]);
  answers.push('GND');
  await press([12.7, 12.7], [0, 0], [0, 0]);
  await onDouble(ui, [0, 0]);
  // The last corner repeats the first and is dropped, which leaves three points for the closed
  // shape.
  expect(doc.brd.zones).toMatchObject([
    {
      net: 'GND',
      pts: [
        [0, 0],
        [12.7, 0],
        [12.7, 12.7],
      ],
    },
  ]);
  expect(doc.brd.zones[0].clearance).toBeUndefined();
  ui.setTool('outline');
  await press([0, 0]);
  onEscape(ui);
  // Escape clears the corner but leaves the tool armed, and the one step is the pour: corners
  // alone are not in the history.
  expect([ui.poly, ui.tool, ui.steps.steps()]).toEqual([null, 'outline', [1, 0]]);
});

test.each([
  [5, '2377.6'],
  [100, '2042.3'],
])('a board of 60 × 40 with corners of %d has 28 points and %s mm²', (corner, area) => {
  const { brd } = newDocument();
  setRectangle(brd, 60, 40, corner);
  expect([brd.outline!.length, polyArea(brd.outline!).toFixed(1)]).toEqual([28, area]);
});

test('a drawn outline stays where only the thickness is changed', () => {
  const { brd } = newDocument();
  setOutline(brd, [
    [0, 0],
    [60, 0],
    [60, 40],
    [30, 50],
  ]);
  const drawn = brd.outline;
  resizeBoard(brd, brd.w, brd.h, 0);
  // `toBe` asks for the very same array: with width and height unchanged the outline is not even
  // rebuilt.
  expect(brd.outline).toBe(drawn);
  resizeBoard(brd, 70, brd.h, 0);
  // Another width gives up the drawn shape for a plain rectangle. The height of 50 came from the
  // highest corner of the outline.
  expect([brd.w, brd.h, brd.outline]).toEqual([70, 50, null]);
});

test('each run of a script is one step to undo, beside the edits by hand', async () => {
  const { ui, press } = editing(newDocument(), 'brd', 'hole');
  const counts = () => [ui.brd.holes.length, ui.brd.vias.length];
  // Alike in content but two objects, since it is the run itself that tells which edits belong
  // together.
  const [first, second] = [{ takeBack: [] }, { takeBack: [] }];
  const script = (run: typeof first) => {
    scriptRun.fill(() => run);
    for (const x of [10, 20]) ui.edit(() => addVia(ui.brd, [x, 5], null));
    // Emptied after each run, or the hole placed by hand next would count as part of the script.
    scriptRun.fill(() => undefined);
  };
  await press([5, 5]);
  script(first);
  script(second);
  await press([15, 5]);
  script(second);
  const seen = [counts()];
  while (ui.undo()) seen.push(counts());
  // Holes and vias after each undo. The second run of `second` is a step of its own, because a
  // hole was placed by hand in between.
  expect(seen).toEqual([
    [2, 6],
    [2, 4],
    [1, 4],
    [1, 2],
    [1, 0],
    [0, 0],
  ]);
});
