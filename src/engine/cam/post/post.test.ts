/*
 * Checks the text that postProcess writes for each kind of control. Most tests build small
 * operations by hand, post them against one shared stock and look for a fragment of the result,
 * with line breaks shown as '|'. They cover the order of tool changes, rises, cycles, probing,
 * turning, rotary feeds and the cleaning of names, and input that has to be refused. The last test
 * goes the whole way: it models a bracket, computes toolpaths, posts them and has the program read
 * back and checked for gouges and collisions. That one needs the kernel, which is loaded before
 * any test runs.
 */
import { beforeAll, expect, test } from 'vitest';
import { cut, cylinder, fuse, rotated } from '../../kernel/occt';
import { loadKernel } from '../../kernel/occt/node';
import { checkRuns, readProgram } from '../checker.test-kit';
import { block, contextOf, machined, post } from '../parts.test-kit';
import { MACHINES } from '../machines';
import { newOp, newSetup } from '../records';
import { defaultTools } from '../sample-tools';
import { heldTo, speedsFor } from '../tools';
import type { Box, CamOperation, Toolpath, ToolpathMove } from '../types';
import { postProcess } from '.';
import { POSTS } from './dialects';

beforeAll(loadKernel);

/**
 * The stock's top front left corner is at -1, -1, 21, and the expected numbers count from there: x
 * 10 becomes X11.000, z 20 becomes Z-1.000 and z 31 becomes Z10.000.
 */
const ctx = { stock: { min: [-1, -1, 0], max: [101, 51, 21] } as Box, tools: defaultTools() };
const MOVES: ToolpathMove[] = [
  { k: 'r', x: 10, y: 10, z: 31 },
  { k: 'p', x: 10, y: 10, z: 20 },
  { k: 'c', x: 60, y: 10, z: 20 },
];
/**
 * The number picks the tool by its id and comes back as the T word in the expected text. The last
 * argument is spread last, so it can replace anything, the toolpath too.
 */
const op = (tool: number, path: Partial<Toolpath> = {}, more: Partial<CamOperation> = {}): CamOperation => ({
  ...newOp('face', 1, `tool${tool}`),
  toolpath: { moves: MOVES, length: 0, time: 0, ...path },
  ...more,
});
/**
 * With '|' for each line break a case fits on one line, and '||' is an empty line in the program.
 */
const program = (id: string, ops: CamOperation[], setup = newSetup()) =>
  postProcess(setup, ops, ctx, { post: id }).replaceAll('\n', '|');

/**
 * A rapid to x 72, z 32 is expected as X44.000 Z2.000: 22 mm from cx, doubled to a diameter, and 2
 * mm in front of zFront.
 */
const lathe = {
  type: 'turnrough',
  cx: 50,
  cy: 0,
  zFront: 30,
  feedRev: 0.25,
  css: 180,
  rStock: 22,
  passes: 1,
} as const;
/**
 * The holes start 1 mm under the stock's top, so bottom 10 is Z-11.000, and R is 2 mm above the
 * hole at Z1.000.
 */
const cycle = [20, 80].map(x => ({ x, y: 20, top: 20, bottom: 10, through: false }));
/**
 * The hole lies on the axis of the lathe path above and begins at its zFront, so bottom 18 is
 * expected as Z-12.000. The pitch comes back as K0.700 or F0.700, depending on the control.
 */
const tapped = { cycle: [{ x: 50, y: 0, top: 30, bottom: 18, through: false }], pitch: 0.7 };
/**
 * A lone pierce of half a second, enough to show whether a control is given seconds or
 * milliseconds.
 */
const torch = {
  beam: 'plasma',
  kerf: 1.5,
  pierces: 1,
  moves: [{ k: 'p', x: 0, y: 0, z: 0, pierce: 0.5 }],
} satisfies Partial<Toolpath>;
/**
 * The move aims 5 mm below the surface it expects at z 20, so the probe meets the part before the
 * move ends: Z-6.000 is commanded and Z-1.000 expected.
 */
const touch: ToolpathMove = {
  k: 'p',
  x: 50,
  y: 25,
  z: 15,
  probe: true,
  expect: [50, 25, 20],
  set: { axis: 'Z', value: 0 },
  what: 'top of the part',
};

// biome-ignore format: a table
test.each<[string, CamOperation[], string]>([
  ['grbl', [op(1), op(5)], 'G21|G90 G94 G17||(Face1)|M5|T1|S10000 M3|M8|G0 X11.000 Y11.000 Z10.000|G1 X11.000 Y11.000 Z-1.000 F300|G1 X61.000 Y11.000 Z-1.000 F1000||(Face1)|M5|M9|G0 Z10.000|M5|T5|M0|S10000 M3|M8|'],
  ['haas', [op(1)], '(T1 D=6 Ø6 mm flat end mill)|N20 G21|N30 G90 G94 G17 G40 G49 G80|N40 G54||(Face1)|N50 T1 M6|N60 S10000 M3|N70 G43 H1|N80 M8|'],
  ['generic', [op(15, { cycle, cycleMode: 'G83', peck: 3 })], 'T15 M6|S5000 M3|M8|G0 X21.000 Y21.000 Z5.000|G98 G83 X21.000 Y21.000 Z-11.000 R1.000 Q3.000 F375|X81.000 Y21.000 Z-11.000 R1.000|G80|G0 Z10.000'],
  ['grbl', [op(58, { moves: [touch], probe: { kind: 'wcs', touches: 1 } })], 'G38.2 X51.000 Y26.000 Z-6.000 F100 (expect X51.000 Y26.000 Z-1.000)|G10 L20 P1 Z0.000 (the top of the part is now Z0)'],
  ['generic', [op(70, { lathe })], 'G18|G50 S3000 (top speed)|G96 S180 M3 (surface speed, m/min)|G99 (feed per turn)'],
  ['linuxcnc', [op(70, { lathe }), op(71, { lathe })], 'G94 (feed per minute)||(Face1)|G0 X88.000|G0 Z51.000|M5|M9|T71 M6'],
  ['linuxcnc', [op(59, { beam: 'laser', kerf: 0.2, pierces: 1 })], '(LASER CUTTER - KERF 0.2 MM - 1 PIERCE)|G0 X11.000 Y11.000|M3 S800|G1 X61.000 Y11.000 F1200|M5'],
  ['mach3', [op(61, torch)], 'G4 P0.50 (pierce)'],
  ['tormach', [op(61, torch)], 'G4 P0.50 (pierce)'],
  ['fanuc', [op(61, torch)], 'G4 P500 (pierce)'],
  ['marlin', [op(61, torch)], 'G4 P500 (pierce)'],
  ['linuxcnc', [op(5, { rotary: { cy: 0, cz: 0, safe: 30 } })], 'M5|M9|G0 Z30.000'],
  ['linuxcnc', [op(1), op(5, { rotary: { cy: 0, cz: 0, safe: 30 } })], 'G0 Z10.000|M0 (SET Z0 ON THE ROTARY AXIS AND A0 TO THE +Y SIDE UP, THEN PRESS CYCLE START)|M5|M9|G0 Z30.000|T5 M6'],
  ['linuxcnc', [op(15, { cycle, cycleMode: 'G81' }), op(70, { lathe })], 'G0 Z51.000|M5|M9|T70 M6'],
  ['generic', [op(58, { moves: [touch], probe: { kind: 'wcs', touches: 1 } })], 'PROBING CYCLE)|M0'],
  ['linuxcnc', [op(70, { lathe }), op(53, { ...tapped, cycleMode: 'G84' })], 'G0 Z2.000|G33.1 Z-12.000 K0.700|G0 X0.000 Z1.000'],
  ['linuxcnc', [op(70, { lathe }), op(57, { ...tapped, cycleMode: 'G74' })], 'M4|'],
  ['generic', [op(70, { lathe }), op(53, { ...tapped, cycleMode: 'G84' })], 'G0 Z2.000|G99 (feed per turn)|G84 Z-12.000 F0.700|G80|G98 (feed per minute)|G0'],
  ['grbl', [op(70, { lathe }), op(71, { lathe })], 'M3|G0 Z1.000|G0 X'],
  ['generic', [op(70, { lathe, moves: [{ k: 'r', x: 72, y: 0, z: 32 }] })], '(feed per turn)|G0 X44.000 Z2.000'],
  ['linuxcnc', [op(5, { multiAxis: true })], 'G49|G43 H5'],
  ['linuxcnc', [op(7, {}, { name: 'x) G0 Z-50 (\nM3' })], '|(x] G0 Z-50 [ M3)|'],
  ['linuxcnc', [op(1, {}, { name: 'LOGOPEN,/etc/x' })], '|(- LOGOPEN'],
  ['grbl', [op(1), op(1, {}, { rpm: 500 })], '(Face1)|S500 M3|G0'],
  ['grbl', [op(1, {}, { name: 'Äußere Tasche à 4 × Ø6 – фаска!' })], '|(Außere Tasche a 4 x Ø6 - -а-ка-)|'],
  ['haas', [op(1, {}, { name: 'Äußere Tasche!' })], '|(Äußere Tasche!)|'],
])('%s, case %#', (id, ops, expected) => {
  // A fragment fixes the order of neighbouring lines and leaves the rest of the program open. In
  // the cases with odd names, brackets replace parentheses and a space replaces the line break, so
  // a name cannot end its own comment and become a command.
  expect(program(id, ops)).toContain(expected);
});

// biome-ignore format: a table
test.each<[string, string, CamOperation[], number]>([
  ['grbl', 'Bottom front left', [op(1), op(5)], 2],
  ['linuxcnc', 'Bottom center', [op(1, { cycle, cycleMode: 'G81' })], 1],
  ['mach3', 'Top center', [op(1), op(22), op(21)], 1],
  ['linuxcnc', 'Top center', [op(1, { moves: [...MOVES, { k: 'r', x: 120, y: 10, z: 31 }] }), op(5)], 1],
  ['fanuc', 'Bottom center', [op(1), op(22)], 0],
  ['grbl', 'Bottom center', [op(59, { beam: 'laser', kerf: 0.2, pierces: 1 })], 0],
])('%s, %s: a tool that may stand beside the stock rises before it goes across', (id, point, ops, times) => {
  const setup = newSetup();
  setup.wcs.point = point;
  // Coolant comes on at the end of a tool change, so each piece after an M8 starts with the first
  // move of an operation. What stands before the first M8 is dropped.
  const changed = program(id, ops, setup).split(/M8\|/).slice(1);
  // A rise is a rapid with Z alone, after a line number if there is one. The move to x 120 in one
  // case leaves the stock, which ends at 101, so the tool after it has to rise even with the
  // origin on top.
  expect(changed.filter(rest => /^(N\d+ )?G0 Z\d/.test(rest))).toHaveLength(times);
});

test('a part that turns under the tool is fed as fast as asked, and turns to its first ring above the stock', () => {
  // Three points at radius 10. The second turns by 90 degrees and the third only moves along X, so
  // timed feed has to come on for one move and go off again.
  const ring = [0, 90, 90].map(
    (a, i): ToolpathMove => ({ k: i ? 'c' : 'p', x: 9 + i, y: 0, z: 0, a, ry: 10 }),
  );
  const path = { rotary: { cy: 0, cz: 0, safe: 30 }, moves: [{ ...MOVES[0], x: 9 }, ...ring] };
  const turned = program('linuxcnc', [op(5, path)]);
  expect(turned).toContain('M8|G0 Z30.000|');
  // A quarter turn at 10 mm and 1 mm along X take 15.74 mm.
  expect(turned).toContain(
    '|G93 (F is one divided by the minutes of the move)|G1 X11.000 Y1.000 Z10.000 A90.000 F63.533|G94|G1 X12.000 Y1.000 Z10.000 A90.000 F1000|',
  );
  // The same turn without G93 on a control whose dialect does not ask for it.
  expect(program('haas', [op(5, path)])).not.toContain('G93');
  // With the half turn, angle 0 becomes A180, and x 9 becomes X-10.000.
  const back = program('linuxcnc', [op(5, path)], {
    ...newSetup(),
    wcs: { point: 'Top front left', flipX: true, flipY: false },
  });
  expect(back).toContain('G0 X-10.000 Y-1.000 Z30.000 A180.000|G1 X-10.000 Y-1.000 Z10.000 A180.000 F300');
});

test('a spindle that is held back takes the feeds with it, once', () => {
  const machine = MACHINES.find(({ id }) => id === 'haasmini')!;
  const fast = op(2, {}, { rpm: 18_000, feed: 2160, plunge: 450 });
  // 18000 rpm held to 6000 is a third, so the feeds fall from 2160 to 720 and from 450 to 150.
  const { rpm, feed, plunge } = heldTo(machine.rpm, speedsFor(fast, undefined));
  // The second round hands in numbers that are already held back. They must come out unchanged,
  // not cut to a third again.
  for (const given of [fast, { ...fast, rpm, feed, plunge }]) {
    const text = program('haas', [given], { ...newSetup(), machine });
    expect([text.match(/S\d+/g), text.match(/F\d+/g)]).toEqual([['S6000'], ['F150', 'F720']]);
  }
  // With a limit above the speed asked for, the feed stays as given.
  expect(program('haas', [fast], { ...newSetup(), machine: { ...machine, rpm: 20_000 } })).toContain('F2160');
});

test('one flip turns both axes, and what cannot run is refused', () => {
  // Only flipX is set, yet Y changes its sign too: a half turn about Z cannot mirror one axis
  // alone.
  expect(
    program('grbl', [op(1)], { ...newSetup(), wcs: { point: 'Top front left', flipX: true, flipY: false } }),
  ).toContain('X-11.000 Y-11.000');
  expect(() => program('grbl', [op(53, { cycle, cycleMode: 'G84', pitch: 0.7 })])).toThrow(
    'Face1: tapping needs',
  );
  // Text in place of a number could carry a command into the program, so it has to throw.
  expect(() => program('grbl', [op(1, {}, { rpm: '1 G0' as never })])).toThrow('not a usable number');
  expect(program('linuxcnc', [op(5, { multiAxis: true })])).not.toContain('G43.4');
  // Plain objects inherit a property of this name, so a careless lookup would find something.
  expect(() => program('constructor', [])).toThrow('no post');
});

test('a bracket is machined from three sides without a collision, on every control', {
  timeout: 120_000,
}, () => {
  const angle = fuse([block(50, 30, 8), block(8, 30, 26)]);
  const bracket = cut(angle, [
    post(6, 38, 15, 0, 8),
    block(14, 18, 3, [14, 6, 5]),
    cylinder(4, 8, [0, 15, 18], [1, 0, 0]),
  ]);
  // The bracket as modelled, then turned a quarter about Y and half round about X, each with a
  // stock and operations of its own.
  [bracket, rotated(bracket, 90, [0, 0, 0], [0, 1, 0]), rotated(bracket, 180, [0, 0, 0], [1, 0, 0])].forEach(
    (side, i) => {
      const on = contextOf(side);
      const ops = [
        machined(on, 'face', 8),
        machined(on, 'adaptive', 1, { stepdown: 6 }),
        machined(on, 'horizontal', 1),
        machined(on, 'contour2d', 3),
        machined(on, 'drill', i === 1 ? 19 : 16, { cycle: 'peck' }),
      ];
      // Compared as whole lists, so a failure shows which operation had an error and what it was.
      expect(ops.map(({ error }) => error)).toEqual(ops.map(() => null));
      // The first side goes through each post, the other two through one, which keeps the running
      // time down.
      for (const id of i ? ['linuxcnc'] : POSTS.keys()) {
        // One control gets inches, so that conversion and its rounding are read back as well.
        const text = postProcess(on.setup, ops, on, { post: id, units: id === 'haas' ? 'in' : 'mm' });
        // The id is the message of the assertion, and tells which control's program failed.
        expect(checkRuns(on, readProgram(text, on), 0.5), id).toMatchObject({ gouge: 0, collisions: 0 });
      }
    },
  );
});
