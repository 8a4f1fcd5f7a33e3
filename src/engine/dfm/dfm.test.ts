/*
 * Builds small solids with the real kernel and pins down what the hole finder, the process checks
 * and the cost estimate say of them. A few makers at the top give blocks with known sizes, so that
 * expected depths, areas and prices can be worked out by hand. The table of cases compares whole
 * messages in order, so a change of wording, rounding or sequence in the checks fails here. The
 * cost tests use the default rates unless a case hands in its own, and so depend on those numbers
 * too.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import type { Vec3 } from '../../base/vec';
import { boxBetween, cut, cylinder, fuse, planeFace, sphere, splitBy } from '../kernel/occt';
import { loadKernel } from '../kernel/occt/node';
import { ORIGIN_PLANES } from '../kernel/planes';
import type { KernelShape } from '../kernel/types';
import { flange, hole, plate, sheet } from '../sheetmetal/sheets.test-kit';
import { checkBody } from './check';
import { costCSV, estimateCost } from './cost';
import { holes } from './holes';
import { DEFAULT_RATES, shopRates } from './tables';

// No shape can be made before this has run. Bodies of `describe` and tables of `test.each` are
// evaluated earlier, while tests are collected, so shapes are made inside tests or handed over as
// functions.
beforeAll(loadKernel);

const Z: Vec3 = [0, 0, 1];
/**
 * Stands on z = 0 with one corner at the origin; at the default height it holds 50,000 mm³.
 */
const block = (h = 10) => boxBetween([0, 0, 0], [100, 50, h]);
const drilled = (dia: number, h = 10) => cut(block(h), [cylinder(dia / 2, h, [50, 25, 0], Z)]);
/**
 * The axis runs along Y at mid-height of a 20 mm block, through its whole width of 50 mm.
 */
const bored = (dia: number) => cut(block(20), [cylinder(dia / 2, 50, [50, 0, 10], [0, 1, 0])]);
/**
 * The floor lies at z = 4 and the top is open, which leaves walls of 6 mm and four upright inside
 * corners.
 */
const pocketed = () => cut(block(), [boxBetween([10, 10, 4], [40, 40, 10])]);
const texts = (shape: KernelShape, process: string) => checkBody({ shape }, process).map(issue => issue.text);

describe('holes', () => {
  test('go all the way round: a rounded inner corner, a slot and a boss are none', () => {
    // Only a quarter of this cylinder lies in the block, so its wall spans 90° and leaves a gap
    // far wider than the finder allows.
    const notch = cut(block(), [cylinder(5, 10, [0, 0, 0], Z)]);
    // The two round ends have different axes, so neither half can complete the other.
    const slot = fuse([
      boxBetween([40, 20, 0], [60, 30, 10]),
      ...[40, 60].map(x => cylinder(5, 10, [x, 25, 0], Z)),
    ]);
    // This wall does go all the way round, but it faces away from its axis.
    const boss = fuse([block(), cylinder(5, 20, [50, 25, 0], Z)]);
    expect([notch, cut(block(), [slot]), boss].flatMap(holes)).toEqual([]);
  });

  test('one in two faces is one; one drill through two walls makes two', () => {
    // At y = 25.5 the plane passes beside the axis at y = 25 and splits the wall into two unequal
    // faces, which must be joined again to go round.
    const plane = { ...ORIGIN_PLANES.XZ, o: [0, 25.5, 0] as Vec3 };
    const [split] = holes(splitBy(drilled(6), [planeFace(plane, [46, -1], [54, 11])]));
    expect(split).toMatchObject({ dia: 6, depth: 10 });
    expect(split.faces.length).toBeGreaterThan(1);
    // The box removes y from 5 to 42, leaving walls of 5 and 8 mm on one common axis. The gap
    // between them starts a second hole.
    const walls = cut(bored(6), [boxBetween([10, 5, 2], [90, 42, 20])]);
    expect(
      holes(walls)
        .map(({ depth }) => depth)
        .sort(),
    ).toEqual([5, 8]);
  });
});

// Each row gives the process, a name for the title, a maker and the full list of messages. Several
// sit at a limit: 6.35 mm is a drill only as 16/64 inch, and a hole 50 mm deep at Ø5 is exactly
// ten diameters and passes, while 60 mm does not.
test.each<[string, string, () => KernelShape, string[]]>([
  ['machining', 'a block', block, []],
  ['machining', 'a quarter-inch hole as deep as it is wide', () => drilled(6.35, 6.35), []],
  [
    'machining',
    'a pocket',
    pocketed,
    [
      "4 sharp inside corners (up to 6.0 mm tall): a round end mill can't cut them square — add fillets of at least R1.5 or dog-bone reliefs",
    ],
  ],
  [
    'machining',
    'a rib on a wall, whose centre lies behind the rib',
    () => fuse([block(), boxBetween([70, 50, 2], [80, 60, 8])]),
    [
      "2 sharp inside corners (up to 6.0 mm tall): a round end mill can't cut them square — add fillets of at least R1.5 or dog-bone reliefs",
    ],
  ],
  [
    'machining',
    'an odd hole',
    () => drilled(6.8),
    ["Hole Ø6.80 mm isn't a standard drill size — it needs boring or a reamer (nearest drill Ø6.75)"],
  ],
  ['machining', 'a hole of ten diameters', () => drilled(5, 50), []],
  [
    'machining',
    'a deeper one',
    () => drilled(5, 60),
    [
      'Deep hole Ø5.00 × 60.0 mm (12× its diameter): needs peck drilling or a gun drill; keep holes under 10× diameter',
    ],
  ],
  [
    'machining',
    'a bore',
    () => bored(10),
    ['Hole Ø10.00 mm is drilled from the side: an extra setup on a 3-axis mill'],
  ],
  [
    'machining',
    'a ball',
    () => sphere(9, Z),
    ['Free-form surface: needs 3D toolpaths (slower, ball end mill)'],
  ],
  [
    'printing',
    'a long foil',
    () => boxBetween([0, 0, 0], [300, 9, 0.5]),
    [
      'The part (300 × 9 × 1 mm) is bigger than the 256 × 256 × 256 mm build plate — split it or turn it',
      "Something is only 0.50 mm thick — under two 0.4 mm nozzle widths it won't print",
    ],
  ],
  [
    'printing',
    'a shelf',
    () => fuse([drilled(1.5), boxBetween([100, 0, 8], [110, 50, 10])]),
    [
      '1 overhanging face (500 mm²) steeper than 45° from upright: needs supports, or turn the part so they face up',
      'Hole Ø1.50 mm is too small to print cleanly (keep holes ≥ 2 mm, drill out smaller ones)',
    ],
  ],
  [
    'molding',
    'a pocket',
    pocketed,
    [
      '8 side walls have less than 1° draft: the part will drag in the mould — add draft (Modify › Draft)',
      'Sharp inside corner: round it (≥ half the wall thickness) to stop stress and help the plastic flow',
    ],
  ],
])('%s: %s', (process, _, make, found) => expect(texts(make(), process)).toEqual(found));

const bracket = () => sheet([...plate(), flange('f', [[100, 50, 2.5]]), hole('h', [96, 50, 2.5], 2)]).body;

test('sheet: a small hole beside a bend', () => {
  const body = bracket();
  // Whatever comes after the first two issues lands in `others`, which must be empty.
  const [small, near, ...others] = checkBody(body, 'sheet');
  expect(small.text).toBe(
    "Hole Ø2.00 mm is smaller than the 2.5 mm sheet: it can't be punched (laser cut, or make it ≥ 2.5 mm)",
  );
  expect(near.text).toMatch(/^Hole Ø2.00 mm is \d.\d mm from a bend: keep at least 6.3 mm/);
  expect([near.faces.length, others]).toEqual([2, []]);
});

test('sheet: neither a hole beside another nor a rounded corner is a bend', () => {
  const holed = cut(
    block(2),
    [4, 10].map(x => cylinder(2, 9, [x, 25, -1], Z)),
  );
  // Round at one end only: its half wall is a cylinder face that belongs to no hole, and must not
  // pass for a bend.
  const slot = [boxBetween([14, 23, -1], [30, 27, 9]), cylinder(2, 9, [14, 25, -1], Z)];
  expect(texts(cut(holed, slot), 'sheet')).toEqual([expect.stringMatching(/^This body was not made/)]);
});

describe('cost', () => {
  // `body` is spread last, so one with a shape of its own replaces the block.
  const cost = (body: object, process: string, material = 'Aluminum', rates = DEFAULT_RATES) =>
    estimateCost({ shape: block(), ...body }, process, material, 2.7, rates);

  test('a milled block; a batch shares the setup', () => {
    const { each, lines } = cost({}, 'machining');
    // About 0.85 for stock, 6.07 for 4.85 minutes of milling at 75 an hour, and 40 for setup.
    expect(each).toBeCloseTo(46.92, 2);
    expect(lines.map(([label]) => label)).toEqual([
      'Stock block 104 × 54 × 14 mm (0.21 kg)',
      'Roughing 1.0 min',
      'Finishing 3.9 min',
      'Setup (1, shared by the batch)',
    ]);
    // Ten pieces share the setup, so each bears 4 instead of 40: 36 less.
    expect(cost({}, 'machining', 'Aluminum', shopRates({ qty: 10 })).each).toBeCloseTo(10.92, 2);
  });

  // Apart from the first row, the body's own kind overrides the process asked for. Amounts are
  // written as sums, one term for each line that costs something.
  test.each([
    [{}, 'printing', 'printing', 1.55 + 2 * (50 / 12 + 0.25) + 5],
    [{ fastener: true }, 'machining', 'purchased', 0.25],
    [{ weld: { length: 100, ends: ['square', 'coped'] } }, 'printing', 'weldment', 0.135 * 4 * 1.1 + 4 + 1.2],
    [{ sm: { t: 10 } }, 'printing', 'sheet', 0.135 * 4 * 1.25 + 0.32 * 1.5 + 25],
  ])('%o by %s is priced as %s', (body, process, as, each) =>
    expect(cost(body, process)).toMatchObject({ process: as, each: expect.closeTo(each, 6) }),
  );

  // The third line of a sheet estimate is the one for bends.
  test('holes are no bends', () => expect(cost(bracket(), 'sheet').lines[2]).toEqual(['1 bend', 1]));

  test('as CSV', () => {
    // The inch mark in the name shows that quotes are doubled within a field.
    const row = { ...cost({ fastener: true }, 'machining'), body: '1/4" bolt', material: 'Steel' };
    expect(costCSV([row], 2).split('\n')).toEqual([
      'Part,Material,Process,Item,Cost',
      '"1/4"" bolt","Steel","purchased","Purchased part","0.25"',
      '"1/4"" bolt","Steel","purchased","TOTAL EACH","0.25"',
      '"","","","TOTAL x2","0.50"',
    ]);
  });
});
