// Random trays, boxes, channels and other shapes: each blank folds to its model, or the flange says why not.
import { beforeAll, describe, expect, test } from 'vitest';
import type { Vec2, Vec3 } from '../../../base/vec';
import { distanceTo } from '../../kernel/occt';
import { loadKernel } from '../../kernel/occt/node';
import { KeptDesign } from '../../kernel/picks/kept-design.test-kit';
import { regenerate } from '../../kernel/regenerate';
import type { FeatureRecord } from '../../kernel/types';
import { randomLaid } from './random-laid.test-kit';
import { onEachOther, randomSheet, type WallOn } from './random-sheets.test-kit';
import { blankFault } from './refold.test-kit';
import { flange, lines, plate, sheet, sketch } from '../sheets.test-kit';

/** `SHEETS=200 npm test -- random-sheets` for a longer run. */
const SHEETS = Number(process.env.SHEETS) || 6;
/**
 * A failure begins with its seed, so FIRST set to that seed with SHEETS=1 repeats it alone. A
 * value of 0 counts as not given and becomes 1.
 */
const FIRST = Number(process.env.FIRST) || 1;

// Shapes can be built only once the kernel is loaded, so this comes before all tests.
beforeAll(loadKernel);

/**
 * Builds the same records twice, as the model and as the blank made from it, then folds the blank
 * back by its lines. Callers weigh the fault that this finds against what the features said
 * themselves.
 */
function madeAndFolded(records: object[]) {
  const features = records as FeatureRecord[];
  const folded = regenerate(features);
  const flat = regenerate(features, features.length, { flat: 'all', folded });
  // Warnings and errors are merged by feature, so where one has both, only its error is kept.
  const said = [folded, flat].flatMap(({ warnings, errors }) => Object.values({ ...warnings, ...errors }));
  const told = said.filter(text => /Lies in|hangs? together|could not be built/.test(text));
  // What lies in something else by a hair may be told.
  return { folded, flat, said, told, fault: blankFault(folded, flat, told.length ? 0.001 : 0.02) };
}

test('a blank folds to its model by its bend lines alone, or the flange says why it cannot', () => {
  const wrong: string[] = [];
  for (let seed = FIRST; seed < FIRST + SHEETS; seed++) {
    const { fault, told } = madeAndFolded(randomSheet(seed));
    // Wrong is a fault that nobody told of, and equally a warning without a fault. Both present or
    // both absent is right.
    if (!!fault !== told.length > 0) wrong.push(`${seed}: ${fault ?? told}`);
  }
  // The seeds are gathered and compared at the end, so one run shows every seed that fails and not
  // just the first.
  expect(wrong).toEqual([]);
}, 1e9);

test('what is cut while a sheet is folded, partly unfolded or flat is there however it lies', () => {
  const wrong: string[] = [];
  for (let seed = FIRST; seed < FIRST + SHEETS; seed++) {
    const { records, spots, isFlat } = randomLaid(seed);
    const { folded, flat, said } = madeAndFolded(records);
    // A sheet with any warning or error is passed over, because the spots are reckoned for walls
    // and cuts that were all built as asked.
    if (said.length) continue;
    // No wall lies flat in the model and every wall does in the blank, so the same spots are
    // looked up at two places.
    for (const [{ bodies }, lay] of [
      [folded, new Set<string>()],
      [flat, isFlat],
    ] as const) {
      // A spot is off when there is metal where a cut was made, or none where there was no cut.
      // Spots within a hair of a cut's wall are not counted, as rounding could settle them either
      // way.
      const off = spots.filter(({ where, isCut, isNear }) => {
        const isSheet = distanceTo(bodies[0].shape, where(lay)) < 1e-6;
        return !isNear && isSheet === isCut;
      });
      if (off.length) wrong.push(`${seed}: ${off.length} points, as at ${off[0].where(lay)}`);
    }
  }
  expect(wrong).toEqual([]);
}, 1e9);

test.each([
  ['just reaches', 3.8, ['more']],
  ['ends before', 3.3, []],
])('a hem that %s the strip beside it on the blank says so', (_, length, told) => {
  const corners: Vec2[] = [[0, 0], [54.6, 0], [74.6, 57.55], [54.6, 115.1], [0, 115.1], [-20, 57.55], [0, 0]]; // biome-ignore format: outline
  const sized = { radius: 3, ruleOverride: { reliefWidth: 1.5 } };
  // The hem stands halfway up the side of 'back'. That leg is 37.8 - 4.5 * tan 60° = 30.006 mm
  // long, starts at y 112.502 and z 6, and leans back over the sheet, so 15.003 mm along it lies y
  // 105.0005, z 18.993. A change to that wall's height, angle or radius moves this point.
  const records = [
    sketch('s', 'XY', ...lines(...corners)),
    { id: 'base', type: 'flange', sketch: 's', thickness: 1.5 },
    flange('right', [[64.6, 86.325, 1.5]], { ...sized, angle: 60, height: 38.4, position: 'inside' }),
    flange('back', [[27.3, 115.1, 1.5]], { ...sized, angle: 120, height: 37.8, position: 'adjacent' }),
    flange('more', [[54.6, 105.00048, 18.99288]], { type: 'hem', htype: 'open', gap: 1, length }),
  ];
  const { folded, flat } = madeAndFolded(records);
  // The model is free of warnings in both cases; only the blank tells of the hem, as the two
  // strips meet nowhere but there.
  expect([folded.errors, folded.warnings, flat.errors, Object.keys(flat.warnings)]).toEqual([
    {},
    {},
    {},
    told,
  ]);
});

test.each([
  [
    'begins where its sheet has ended',
    { w1: 1 },
    /^The sheet ends before the bend, which begins 6 mm inside/,
  ],
  [
    'has reliefs through all of its sheet',
    { w1: 20, radius: 0.5, reliefDepth: 5 },
    /in 3 pieces that do not hang together/,
  ],
])('a flange that %s says so', (_, fields, said) => {
  // The strip is only 5 mm deep. With radius 3.5 the bend begins 3.5 + 2.5 = 6 mm inside the edge,
  // which is past the other side. With radius 0.5 that is 3 mm, so the bend fits, but reliefs 5 mm
  // deep part the sheet on both sides of the flange.
  const strip = [
    ...plate(60, 5),
    flange('f', [[30, 5, 2.5]], { radius: 3.5, height: 20, position: 'inside', width: 'width', ...fields }),
  ];
  expect(madeAndFolded(strip).folded.warnings.f).toMatch(said);
});

test('a wall whose strip ends before the old edge lies in nothing on the blank', () => {
  // At 150° the bend begins (3 + 2.5) * tan 75°, about 20.5 mm, inside the old edge. That is
  // longer than the unrolled wall, so its strip ends within the outline that the plate had.
  const wall = { angle: 150, radius: 3, height: 16, datum: 'inner', position: 'inside', width: 'width' };
  const { said, fault } = madeAndFolded([...plate(), flange('f', [[50, 0, 2.5]], { ...wall, w1: 11 })]);
  expect([said, fault]).toEqual([[], undefined]);
});

test.each<[string, ...WallOn[]]>([
  ['into a bend', ['a', { width: 'width', w1: 18 }]],
  [
    'past the bend of a wall on a wall',
    ['a', { angle: 60, w1: 15, width: 'width' }],
    ['b', { width: 'offset', w1: 0.5, w2: 0.5, reliefWidth: 6 }],
  ],
  [
    'out to the sheet that its wall leans over',
    ['b', { angle: 120, height: 15 }],
    ['end', { angle: 60, height: 12, width: 'width', w1: 16 }],
  ],
])('a relief that reaches %s is the same on the blank', (_, ...walls) => {
  const raised = { radius: 1, height: 22, position: 'inside' };
  // The fields of a row go over the shared ones, so a row names just what differs. The walls stand
  // on each other in the order of the row, the first of them on 'wall'.
  const records = onEachOther(
    plate(80, 60),
    flange('wall', [[40, 0, 2.5]], raised),
    ...walls.map(([edge, fields]): WallOn => [edge, { ...raised, ...fields }]),
  );
  const { folded, flat, said } = madeAndFolded(records);
  expect([said, blankFault(folded, flat, 0.02)]).toEqual([[], undefined]);
});

test('a tip of the sheet that a relief cuts off does not stay on the wall beside it', () => {
  // The left edge slants from (20, 80) to (0, 0). The side wall leaves 4.3 and 5 mm of it free, so
  // a relief near the corner can part a small tip from the sheet.
  const outline = lines([0, 0], [100, 0], [80, 80], [20, 80], [0, 0]);
  const sized = { radius: 0.5, angle: 45, height: 25 };
  const { said, fault } = madeAndFolded([
    sketch('s', 'XY', ...outline),
    { id: 'base', type: 'flange', sketch: 's', thickness: 1.5 },
    flange('top', [[50, 80, 1.5]], { ...sized, position: 'tangent' }),
    flange('side', [[10, 40, 1.5]], { ...sized, position: 'inside', width: 'offset', w1: 4.3, w2: 5 }),
  ]);
  expect([said, fault]).toEqual([[], undefined]);
});

test.each<[string, object, object]>([
  ['outside', { position: 'inside' }, { position: 'outside' }],
  ['inside', { position: 'outside' }, { position: 'inside' }],
  ['as wide as its edge', { width: 'offset', w1: 10, w2: 10 }, { width: 'edge' }],
])('a lip stays on its wall when that is set %s', (_, before, after) => {
  const walls = flange('f', [[50, 0, 2.5], [100, 50, 2.5]], { height: 25, ...before }); // biome-ignore format: edges
  const [, high] = sheet([...plate(), walls]).box;
  // The lip is placed by the box of the sheet as it was before the change: greatest x and z, at
  // the middle of the wall at x 100. Setting the position moves that wall away from the point. The
  // lip's bend is the third, after the two of 'f'; if it were lost, the comparison below would get
  // NaN and fail.
  const lip = flange('lip', [[high[0], 50, high[2]]], { height: 8, width: 'offset', w1: 15, w2: 15 });
  const design = new KeptDesign([...plate(), walls, lip] as FeatureRecord[]).set('f', after);
  // The other wall runs along x.
  expect([design.said, Math.abs(design.result.bends[2]?.u[1])]).toEqual([{}, expect.closeTo(1)]);
});

describe('the corners of a tray', () => {
  const [w, d] = [137.4, 83.2];
  // The order is front, right, back, left, and the spans expected below depend on it. The size is
  // passed in because the last test needs the same edges on a larger plate.
  const edges = (w: number, d: number): Vec3[] => [[w / 2, 0, 2.5], [w, d / 2, 2.5], [w / 2, d, 2.5], [0, d / 2, 2.5]]; // biome-ignore format: edges
  const mids = edges(w, d);
  const inside = { height: 25, position: 'inside' };

  test.each([
    ['in one go', [flange('f', mids, inside)]],
    ['one by one', mids.map((mid, i) => flange(`f${i}`, [mid], inside))],
  ])('walls made %s are free of each other, as wide as before', (_, walls) => {
    const { folded, flat, said, fault } = madeAndFolded([...plate(w, d), ...walls]);
    expect([fault, said]).toEqual([undefined, []]);
    expect(flat.bodies).toHaveLength(1);
    // A bend without a notch counts as 0 at both ends, so the rows can be compared number by
    // number.
    const spans = folded.bends.map(({ a, b, notch }) => [b - a, notch?.a ?? 0, notch?.b ?? 0]);
    const near = (values: number[]) => values.map(v => expect.closeTo(v, 6));
    // Each wall gives way by 5 mm, with a notch of 2.5 mm, at an end where another stands already.
    // The front keeps 137.4, the right has 83.2 - 5 = 78.2, the back 132.4, and the left, between
    // two, 73.2.
    expect(spans).toEqual([[w, 0, 0], [d - 5, 2.5, 0], [w - 5, 2.5, 0], [d - 10, 2.5, 2.5]].map(near)); // biome-ignore format: spans
  });

  test('a lip finds its edge by the names that the wall had before it was notched, at other sizes too', () => {
    // As it was stored then.
    const ref = { k: 'e', n: [0.981804949, 0.530048077, 1], d: [0, -1, 0], t: 'LINE', w: ['f.3#8.3', 'f.3#8.2'], o: [0.981804949, 0.530048077, 1], id: 'base' }; // biome-ignore format: one record
    const lip = flange('lip', [[134.9, 41.6, 25]], { height: 14, width: 'offset', w1: 6, w2: 6 });
    // The key is still the point picked on the plate of 137.4 by 83.2, which is nowhere near the
    // edge on this larger one, so the stored names have to find it.
    const records = [...plate(181.3, 102.9), flange('f', edges(181.3, 102.9), { ...inside, refs: {} }), { ...lip, refs: { '134.9,41.6,25': ref } }]; // biome-ignore format: one list
    const { folded, fault } = madeAndFolded(records);
    // The edge keeps its distance of 2.5 mm from the side of the plate: 137.4 - 2.5 = 134.9 when
    // it was picked, and 181.3 - 2.5 = 178.8 now.
    expect([folded.errors, folded.bends.at(-1)!.origin[0], fault]).toEqual([
      {},
      expect.closeTo(178.8),
      undefined,
    ]);
  });
});
