/*
 * Drives a real DraftUI without a window: typed words go through `script`, clicks through a
 * Pointer, and the results are read from the document, the log or the undo history. Hooks that
 * would draw or notify do nothing, and the one for text answers at once. Commands run
 * asynchronously, so a test has to yield after an entry before it gives the next one or looks at
 * the result. Most cases begin with `board`, which types a first line of commands into a blank
 * drawing.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../base/vec';
import { scriptRun } from '../../base/undo-stack';
import { wait } from '../../base/wait';
import { endDir } from '../../engine/draft/curves';
import { dimPrims } from '../../engine/draft/dimensions';
import { blankDraft } from '../../engine/draft/document';
import { stretch } from '../../engine/draft/grips';
import { measure } from '../../engine/draft/measure';
import { draftSketchEnts } from '../../engine/draft/to-sketch';
import type { Dim, DimPoints, Pline } from '../../engine/draft/types';
import type { DraftHooks } from './board';
import { DraftUI } from './command-line';
import { copyClip } from './commands/blocks';
import { COMMANDS } from './commands/table';
import { addLayer, editLayer, nextColor, setCurrent } from './layers';
import { Pointer } from './pointer';
import { findSnap } from './snaps';

/** "!x,y" is a click. */
async function board(typed: string, unit = 'mm') {
  // One object for the whole life of the board: commands, undo and redo change it in place.
  const D = blankDraft(unit);
  const quiet = () => undefined;
  const hooks = {
    document: () => D,
    params: () => ({}),
    changed: quiet,
    draw: quiet,
    toast: quiet,
    editText: async () => 'note',
  };
  const ui = new DraftUI(hooks as unknown as DraftHooks, COMMANDS);
  // At 40 pixels to a unit, the 7 pixels within which a click picks something are 0.175 units. The
  // clicks and snap distances below depend on this scale.
  ui.view.s = 40;
  await type(ui, typed);
  return ui;
}

/**
 * An empty string yields one empty word, for which `script` does nothing. The reason that `script`
 * returns for a refused word is dropped here; tests that need it call `script` themselves or read
 * the log.
 */
async function type(ui: DraftUI, typed: string) {
  for (const word of typed.split(' ')) {
    if (word[0] === '!') new Pointer(ui).down(ui.view.toPixel(word.slice(1).split(',').map(Number) as Vec2));
    // A click needs its own pause for the command to reach its next prompt; `script` already waits
    // after a word.
    await (word[0] === '!' ? wait(0) : ui.script(word));
  }
}

/**
 * The kind of each entity and its measures to three decimals, leaving out those that are null.
 */
const summary = ({ D }: DraftUI) =>
  D.ents
    .map(e =>
      [e.t, ...Object.values(measure(e, D)).flatMap(v => (v === null ? [] : +v.toFixed(3)))].join(' '),
    )
    .join(', ');

// The expected numbers follow from the geometry. Rounding one corner of a 20 by 10 rectangle with
// radius 2 takes 4 off the outline and adds a quarter circle of 3.142, so 60 becomes 59.142. A
// chamfer of 3 and 4 replaces 7 by 5, giving 58, and cuts 6 off the area of 200. The block in the
// last row is called "constructor" because plain objects inherit that name, so a lookup that
// ignores ownership would find something that is no block.
test.each([
  ['L 0,0 @3,0 4<90 9,9 u c', 'line 3, line 4, line 5'],
  ['PL 0,0 10,0 A 10,10 ;', 'pline 25.708'],
  ['REC 0,0 20,10 F R 2 !10,0 !20,5', 'pline 59.142 199.142'],
  ['REC 0,0 20,10 CHA D 3 4 !20,5 !10,0', 'pline 58 194'],
  ['L 0,0 8,0 ; L 10,2 10,10 ; F R 2 !1,0 !10,9', 'line 8, line 8, arc 3.142'],
  ['REC 0,0 20,10 L 0,20 9,20 ; F !10,0 !5,20', 'pline 60 200, line 9'],
  ['REC 0,0 20,10 L 5,-5 5,5 ; TR !2,0 ;', 'line 10, pline 55'],
  ['L 0,0 2,0 ; C 10,0 3 EX !1.9,0 ;', 'line 7, circle 18.85 28.274'],
  ['POL 4 0,0 c 10 S 5,-20 20,20 0,0 5,0', 'pline 90 500'],
  ['L 0,0 2,0 ; A C 1,0 2,0 0,0 J all ; SC all ; 0,0 2', 'pline 10.283 6.283'],
  ['L 1,0 2,0 ; AR all ; P 0,0 3 ; MI all ; 0,0 0,1 Y', 'line 1, line 1, line 1'],
  ['L 0,0 2,0 ; B all ; constructor 0,0 I ; 5,5 ; X all ;', 'line 2, line 2'],
])('%s, undone and redone', async (typed, expected) => {
  const ui = await board(typed);
  expect(summary(ui)).toBe(expected);
  // A copy is needed: undo changes the same document, and without it the last comparison would
  // hold the document against itself.
  const done = structuredClone(ui.D);
  while (ui.undo());
  expect(ui.D).toEqual(blankDraft());
  while (ui.redo());
  expect(ui.D).toEqual(done);
});

test('each run of a script is one step to undo', async () => {
  const ui = await board('L 0,0 1,0 ;');
  for (const typed of ['C 0,0 1 L 0,0 2,0 ; LA Walls', 'E all ; C 0,0 2 L 0,0 3,0 ;']) {
    const run = { takeBack: [] };
    // Steps made while the same run object is returned are merged into one; a new object for the
    // next script begins a new step.
    scriptRun.fill(() => run);
    await type(ui, typed);
  }
  // This state belongs to the module, so it must be put back for later tests. It also makes the
  // last line a step of its own.
  scriptRun.fill(() => undefined);
  await type(ui, 'L 0,0 4,0 ;');
  const seen = [summary(ui)];
  while (ui.undo()) seen.push(summary(ui));
  expect(seen).toEqual([
    'circle 12.566 12.566, line 3, line 4',
    'circle 12.566 12.566, line 3',
    'line 1, circle 6.283 3.142, line 2',
    'line 1',
    '',
  ]);
});

// Compares only the last line of the log. The dimension from 0,0 to 30,40 is placed to the right
// of both points and so measures the height, 40. The circle through 12,5 has radius 13, the root
// of 144 + 25. An offset of 3 into a rectangle 4 high would leave nothing, hence the refusal.
test.each([
  ['PL 0,0 ; AA 0,0 3,0 3,4 ;', 'Area = 6.0000,  perimeter = 12.0000'],
  ['DLI 0,0 30,40 60,20', 'Dimension = 40'],
  [
    'DLI 0,0 7430,0 9,-600',
    'Its text is 2.5 high, too small to read. Type D and give 50 as the Overall scale',
  ],
  [
    'DT 0,0 0.05 0',
    'The text is 0.05 high, too small to read here. Select it, type PR, and change its Height',
  ],
  ['D ; ; ; 50 DLI 0,0 7430,0 9,-600', 'Dimension = 7430'],
  ['L 9,0 0,0 0,9 ; DAN !5,0 !0,5 -5,-2', 'Angle = 270°'],
  ['C 0,0 12,5', 'Radius 13, through the point 12,5. For twelve and a half type 12.5'],
  ['C 0,0 D 3,14', 'Diameter 14.3178, through the point 3,14. For three point one four type 3.14'],
  ['O 0,75', 'First point 0,75. For three quarters type 0.75'],
  ['REC 0,0 10,4 O 3 !5,0 5,1', 'That object cannot be offset that far to that side.'],
  [
    'C 0,0 1 B all ; a 0,0 B all ; b 0,0 B all ; a',
    'Block a cannot hold itself. Explode it first, or choose another name.',
  ],
  ['C 0,0 1 H 5,5', 'No closed area there — the shapes around the point must meet with no gaps.'],
])('%s says so', async (typed, line) => expect((await board(typed)).log.at(-1)).toBe(line));

test('arcs leave along the side before them, and count in areas', async () => {
  const ui = await board('PL 0,0 10,0 A 10,10 ;');
  // The side runs to the right and the arc turns through a half circle, so it ends running to the
  // left.
  expect(endDir((ui.D.ents[0] as Pline).pts)[0]).toBeCloseTo(-1);
  // The 1 behind the first point makes that side a half circle of radius 10 bulging outwards. The
  // area is 200 + 157.0796, and the outline 10 + 20 + 10 + 31.4159.
  ui.add({
    t: 'pline',
    pts: [
      [0, 0, 1],
      [20, 0, 0],
      [20, 10, 0],
      [0, 10, 0],
    ],
    closed: true,
  });
  await type(ui, 'AA !20,5');
  expect(ui.log.at(-1)).toBe('Area = 357.0796,  perimeter = 71.4159');
});

test('a hatch fills the area between crossing circles', async () => {
  const { D } = await board('C 0,0 10 C 10,0 10 H 5,0 ;');
  // The hatch comes third, after the circles. The lens shared by two circles of radius 10 whose
  // centres are 10 apart measures 122.837.
  expect(measure(D.ents[2], D).area).toBeCloseTo(122.837, 3);
});

test('what a hatch cannot fill stays selected', async () => {
  const ui = await board('L 0,0 9,0 ;');
  ui.select(ui.D.ents);
  await type(ui, 'H ;');
  expect(ui.selected()).toEqual(ui.D.ents);
});

test('a command that draws on a layer that is off says so, once', async () => {
  const ui = await board('');
  editLayer(ui, '0', { on: false });
  await type(ui, 'L 0,0 9,0 9,9 ;');
  // Two segments are added but one warning appears, because the running command remembers that it
  // has given it.
  expect(ui.log).toEqual(['Command: LINE', 'Layer "0" is off: what is drawn on it does not show.']);
});

test('of two commands started in one tick only the last runs', async () => {
  // Without a closing ";" LINE is still waiting, so both requests have to wait until it unwinds.
  // By then ARC has raised the request number, and CIRCLE gives up before it reaches the log.
  const ui = await board('L 0,0 1,0 1,1');
  for (const name of ['CIRCLE', 'ARC']) void ui.run(name);
  await wait(0);
  expect([ui.log, ui.D.ents.length]).toEqual([['Command: LINE', 'Command: ARC'], 2]);
  await ui.run('UNDO');
  // The cancelled LINE kept its two segments, and they go together as a single step.
  expect(ui.D.ents).toEqual([]);
});

/** A dimension of another program, at half its length, with the text that came with it. */
async function pictured(text: string) {
  // The points are 90 apart and the style halves the length, so the measured number is 45. The
  // insert shows a block holding the text that came along.
  const ui = await board('');
  const dim: DimPoints = { k: 'lin', p1: [0, 0], p2: [90, 0], loc: [90, 9], ang: 0, style: { lfac: 0.5 } };
  ui.set({ blocks: { '*D1': { ents: [{ t: 'text', p: [45, 10], h: 2.5, s: text }] } } });
  ui.add({ t: 'insert', name: '*D1', p: [0, 0], isDim: true, dim });
  // Tells whether the insert has been turned into a real dimension, whose label is computed, or
  // still shows its block.
  const shown = () => {
    const [e] = ui.D.ents;
    return e.t === 'dim' ? dimPrims(e, ui.D).label : 'its picture';
  };
  return { ui, shown };
}

// A text of 45 agrees with what is measured, so editing or scaling can turn the picture into a
// dimension; 1 3/4" does not agree, and the picture stays. Moving keeps the picture too. In an
// entered text "<>" stands for the measured number, and null is a cancelled edit.
test.each([
  ['45', 'ED', null, '45'],
  ['45', 'ED', 'about <>', 'about 45'],
  ['1 3/4"', 'ED', null, 'its picture'],
  ['1 3/4"', 'ED', '1 3/4"', 'its picture'],
  ['45', 'M all ; 0,0 5,5', null, 'its picture'],
  ['45', 'SC all ; 0,0 2', null, '90'],
])('%s of another program, after %s with %s typed', async (text, typed, entered, expected) => {
  const { ui, shown } = await pictured(text);
  ui.hooks.editText = async () => entered;
  ui.selectAll();
  // ED works on what is selected. The other commands must start with nothing selected, or they
  // would skip the question that "all" answers.
  if (typed !== 'ED') ui.select([]);
  await type(ui, typed);
  await wait(0);
  expect(shown()).toBe(expected);
});

test('a dimension that is pasted keeps its number, whatever the style there', async () => {
  const [from, to] = [await board('DLI 0,0 30,40 60,20'), await board('')];
  // The length of 40 times 10 gives the 400 that must survive in a drawing with its own style.
  from.set({ dim: { ...from.D.dim, lfac: 10 } });
  from.selectAll();
  copyClip(from);
  // Each board has its own clipboard, so the test carries it over by hand.
  to.clip = from.clip;
  await type(to, 'PASTECLIP 0,0');
  expect(dimPrims(to.D.ents[0] as Dim, to.D).label).toBe('400');
});

test('stretching what a dimension of another program measures changes its number', async () => {
  const { ui, shown } = await pictured('45');
  // The box holds the end at 90 but not the one at 0. Moving it by 10 makes the length 100, and
  // half of that is 50.
  ui.rep(ui.D.ents, e => stretch(e, [80, -1, 95, 20], [10, 0], ui.D) ?? e);
  expect(shown()).toBe('50');
});

test('an inch drawing takes typed units, and goes to a sketch in millimetres', async () => {
  const ui = await board('C 0,0 1', 'in');
  // Numbers come back in the drawing's unit, here inches.
  expect([ui.num('2 in'), ui.num('25.4 mm')]).toEqual([2, 1]);
  expect(draftSketchEnts(ui.D)).toMatchObject([{ r: 25.4 }]);
});

test('an end wins over a nearer midpoint, but not over a much nearer one', async () => {
  const ui = await board('L 0,0 0.9,0 ;');
  // The midpoint lies at 0.45. At 0.25 it is nearer than the end, 0.2 against 0.25, and the end
  // still wins; at 0.3 it is 0.15 against 0.3, and the midpoint does.
  expect([0.25, 0.3].map(x => findSnap(ui, [x, 0])?.k)).toEqual(['end', 'mid']);
});

test('the cursor snaps whenever a command waits, also for objects', async () => {
  const ui = await board('L 0,0 9,0 ;');
  const snapped = () => {
    new Pointer(ui).move(ui.view.toPixel([0.1, 0.1]));
    return ui.snap?.k;
  };
  expect(snapped()).toBeUndefined();
  await type(ui, 'TR');
  expect(snapped()).toBe('end');
});

/**
 * Leaves three entities in the drawing, the inserted block and two lines, and two more lines
 * inside the block "door".
 */
async function withWalls() {
  const ui = await board('');
  setCurrent(ui, addLayer(ui, 'Walls')!.name);
  await type(ui, 'L 0,0 1,0 1,1 ; B all ; door 0,0 L 5,5 6,5 6,6 ;');
  return ui;
}

test('renaming a layer is one step, blocks included', async () => {
  const ui = await withWalls();
  const layers = () => [...ui.D.ents, ...ui.D.blocks.door.ents].map(({ layer }) => layer);
  // The layers are read right after each step, since the next one changes the same document. Five
  // names are expected: three entities and two in the block.
  const seen = [() => editLayer(ui, 'Walls', { name: 'Outer' }), () => ui.undo(), () => ui.redo()].map(
    step => {
      step();
      return layers();
    },
  );
  expect(seen).toEqual(['Outer', 'Walls', 'Outer'].map(name => Array(5).fill(name)));
  for (const name of 'abcde') addLayer(ui, name);
  // Layer 0, Outer and the five new ones make seven.
  expect([ui.D.layers.length, nextColor(ui.D)]).toEqual([7, 1]);
});

test('pasting into another drawing brings blocks and layers', async () => {
  const [from, to] = [await withWalls(), await board('')];
  from.selectAll();
  copyClip(from);
  to.clip = from.clip;
  await type(to, 'PASTECLIP 0,0');
  expect([to.D.blocks, to.D.layers, to.D.ents.length]).toEqual([from.D.blocks, from.D.layers, 3]);
});

test('a unit behind a space, which has ended the number, is no unknown command', async () => {
  const ui = await board('C 0,0 5');
  // No prompt is waiting any more, so "mm" arrives as a command name; the hint repeats the 5 typed
  // before it. Further down, "in" meets a prompt for a point and has to get the same hint.
  expect(await ui.script('mm')).toContain('write the unit right behind it: 5mm');
  await type(ui, 'U C 0,0 5mm');
  expect(summary(ui)).toBe('circle 31.416 78.54');
  await type(ui, 'L 0,0 1/2');
  expect(await ui.script('in')).toContain('right behind it: 1/2in');
  await type(ui, '; U L 0,0 @1/2in,0 ;');
  // Half an inch in a millimetre drawing is 12.7.
  expect(summary(ui)).toBe('circle 31.416 78.54, line 12.7');
});
