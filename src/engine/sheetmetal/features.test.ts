import { beforeAll, describe, expect, test } from 'vitest';
import { roundTo, toRadians } from '../../base/numbers';
import type { Vec2, Vec3 } from '../../base/vec';
import { block } from '../kernel/features/built.test-kit';
import { circleOf, edgesOf, pointsOnEdge, volume } from '../kernel/occt';
import { loadKernel } from '../kernel/occt/node';
import { KeptDesign } from '../kernel/picks/kept-design.test-kit';
import { planeFromNormal, toWorld } from '../kernel/planes';
import type { FeatureRecord } from '../kernel/types';
import { contourLayout } from './contour-flange';
import { unfoldPoint } from './fold-maps';
import { SM_RULES } from './rules';
import { isStillFolded } from './still-folded';
import { flange, flat, hole, lines, plate, sheet, sketch } from './sheets.test-kit';

beforeAll(loadKernel);

const EDGE: Vec3 = [100, 50, 2.5];
const withFlange = (fields: object = {}) => [...plate(), flange('f', [EDGE], fields)];
const PLATE = 25_000;

test('a point of a folded sheet is found on the developed one', () => {
  const records = [...withFlange(), flange('g', [[105, 50, 10]])];
  const { size, bends } = flat(records);
  const tip = unfoldPoint(sheet(records).box[1] as Vec3, bends);
  expect(tip.map(v => roundTo(v, 3))).toEqual(size);
  expect(unfoldPoint([90, 20, 0], bends)).toEqual([90, 20, 0]);
});

test.each([
  ['tall', 30, {}],
  ['leaning back', 90, { angle: 135 }],
])('of two %s flanges that face each other, each is developed to its own side', (_, width, more) => {
  const sides = [width, 0].map(x => flange(`f${x}`, [[x, 50, 2.5]], { height: 60, ...more }));
  const { box, bends } = flat([...plate(width), ...sides]);
  const corners = edgesOf(sheet([...plate(width), ...sides]).body.shape).map(
    edge => pointsOnEdge(edge, [0])[0],
  );
  const xs = corners.map(p => roundTo(unfoldPoint(p, bends)[0], 3));
  expect([Math.min(...xs), Math.max(...xs)]).toEqual(box.map(([x]) => x));
});

describe('edge flange', () => {
  test('adds its bend zone and leg, and in the flat the bend allowance', () => {
    expect(sheet(withFlange()).volume - PLATE).toBeCloseTo(2722.62, 2);
    expect(flat(withFlange()).volume - PLATE).toBeCloseTo(2663.72, 2);
  });

  test.each([
    [{}, [105, 10], 110.655],
    [{ datum: 'inner' }, [105, 12.5], 113.155],
    [{ position: 'inside' }, [100, 10], 105.655],
    [{ position: 'adjacent' }, [102.5, 10], 108.155],
    [{ position: 'tangent', angle: -120, height: 12 }, [100, 10.392], 105.88],
    [{ k: 0.5, radius: 1 }, [103.5, 10], 110.034],
    [{ flip: true }, [105, 2.5], 110.655],
  ])('%o reaches to x, z = %o, and flat to %d', (fields, [x, z], length) => {
    expect(sheet(withFlange(fields)).box[1]).toEqual([x, 100, z]);
    expect(flat(withFlange(fields)).size).toEqual([length, 100, 2.5]);
  });

  test.each([
    [{}, EDGE, 14, 14],
    [{ datum: 'inner' }, EDGE, 14, 15.5],
    [{ flip: true }, EDGE, -14, -12.5],
    [{}, [100, 50, 0] as Vec3, -14, -12.5],
  ])('%o on the edge at %o: a hole at height %d is at %d in thicker sheet', (fields, edge, z, now) => {
    const drilled = { id: 'h', type: 'hole', points: [[105, 50, z]], n: [1, 0, 0], diameter: 6, depth: 3 };
    const design = new KeptDesign([...plate(), flange('f', [edge], { height: 30, ...fields }), drilled]);
    design.set('base', { thickness: 4 });
    expect([design.features.at(-1)!.points, design.said]).toEqual([[[106.5, 50, now]], {}]);
    design.set('base', { thickness: 2.5 });
    expect(design.features.at(-1)!.points).toEqual([[105, 50, z]]);
  });

  test('is the same on every edge of a sheet in a slanting plane', () => {
    const plane = planeFromNormal([3, 4, 5], [1, 0, -1]);
    const [outline, base] = plate();
    const mids: Vec3[] = [
      [100, 50, 2.5],
      [0, 50, 0],
      [50, 0, 2.5],
      [50, 100, 0],
    ];
    for (const mid of mids) {
      const records = [{ ...outline, plane }, base, flange('f', [toWorld(plane, mid)])];
      expect(sheet(records).volume - PLATE).toBeCloseTo(2722.62, 2);
    }
  });

  test('a narrow one is centred between two reliefs', () => {
    const made = sheet(withFlange({ width: 'width', w1: 20 }));
    expect(made.bends).toMatchObject([{ a: 40, b: 60 }]);
    expect(made.volume - PLATE).toBeCloseTo(2722.62 / 5 - 2 * 2.5 ** 3, 2);
  });

  test('a relief that cannot be cut is a warning', () => {
    const made = sheet(withFlange({ width: 'offset', w1: 20, ruleOverride: { reliefWidth: -1 } }));
    expect(made.warnings.f).toMatch(/relief could not be cut/);
  });

  test.each(['inside', 'outside'])(
    'made narrower it leaves the walls beside it as they are: %s',
    position => {
      const narrow = { width: 'offset', w1: 4, w2: 3 };
      const tray = (fields: object) => [
        ...plate(),
        flange('f', [[50, 0, 2.5]], { position, ...fields }),
        flange('g', [EDGE], { position }),
        flange('h', [[0, 50, 2.5]], { position }),
      ];
      const design = new KeptDesign(tray({}) as FeatureRecord[]).set('f', narrow);
      expect([design.said, volume(design.result.bodies[0].shape)]).toEqual([
        {},
        expect.closeTo(sheet(tray(narrow)).volume, 3),
      ]);
    },
  );

  test('follows its edge when the sheet grows', () => {
    const { refs } = sheet(withFlange(), { noCache: true });
    const wider = [...plate(120), flange('f', [EDGE], { refs: refs.f })];
    expect(flat(wider).size[0]).toBe(130.655);
  });

  test.each<[string, Vec2[]]>([
    ['across', [[-20, 30], [140, 30]]],
    ['slanting across', [[-20, 10], [140, 90]]],
    ['into a corner', [[0, 0], [100, 40]]],
  ])('stays one wall when a line is drawn %s its sheet', (_, line) => {
    const [outline, base] = plate();
    const walls = flange('f', [EDGE, [0, 50, 0]], { height: 15 });
    const before = sheet([outline, base, walls], { noCache: true });
    const cut = { ...outline, entities: [...(outline as any).entities, { id: 'new', ...lines(...line)[0] }] };
    const records = [cut, base, walls].map(one => ({ ...one, refs: before.refs[(one as any).id] }));
    const after = sheet(records, { noCache: true });
    expect(after.bends.map(({ a, b }) => [a, b])).toEqual([
      [0, expect.closeTo(100, 6)],
      [0, expect.closeTo(100, 6)],
    ]);
    expect(after.volume).toBeCloseTo(before.volume, 3);
  }); // biome-ignore format: a table

  test.each([
    [{ height: 4 }, 'Height is smaller than the bend'],
    [{ width: 'offset', w1: 60, w2: 40 }, 'The offsets leave no room for the flange'],
    [{ edges: [] }, 'Pick an edge of a sheet metal body'],
    [{ edges: [{ mid: [7, 7, 7] }] }, 'Edge not found (the model changed?)'],
  ])('%o is refused', (fields, text) => expect(() => sheet(withFlange(fields))).toThrow(text));

  test('is refused on a block by its own reason', () =>
    expect(() => sheet([block('b', [0, 0], [40, 40], 30), flange('f', [[40, 20, 30]])])).toThrow(
      'Pick an edge of a sheet',
    ));
});

test.each([
  ['just reaches into', 22.5002, ['hem']],
  ['just reaches', 22.5, []],
])('a hem that %s the wall across the sheet says so', (_, length, told) => {
  const hem = flange('hem', [[100, 20, 2.5]], { type: 'hem', htype: 'open', gap: 6, length });
  const made = sheet([...plate(200, 20), flange('f', [[100, 0, 2.5]], { height: 25 }), hem]);
  expect(Object.keys(made.warnings)).toEqual(told);
});

const [LOWER, RIGHT, UPPER, LEFT]: Vec3[] = [[50, 0, 2.5], [100, 50, 2.5], [50, 100, 2.5], [0, 50, 2.5]]; // biome-ignore format: edges
test.each<[string, Vec3[]]>([
  ['goes', [RIGHT, UPPER, LEFT]],
  ['goes, and the others are picked in another order', [LEFT, RIGHT, UPPER]],
  ['comes back as the last', [RIGHT, UPPER, LEFT, LOWER]],
])('a hole stays in its wall when another one of the same flange %s', (_, edges) => {
  const walls = flange('f', [LOWER, RIGHT, UPPER, LEFT], { height: 30, position: 'inside' });
  for (const p of [
    [97.5, 45, 18],
    [45, 97.5, 18],
    [2.5, 45, 18],
  ] as Vec3[]) {
    const d = new KeptDesign([...plate(), walls, { ...hole('h', p, 6), through: false, depth: 3 }].map(f => structuredClone(f)) as FeatureRecord[]); // biome-ignore format: a design
    const centres = () => {
      const rims = d.result.bodies.flatMap(({ shape }) => edgesOf(shape)).map(circleOf);
      return rims.flatMap(rim => (rim && Math.abs(rim.r - 3) < 1e-6 ? [rim.o.map(v => roundTo(v, 3)).join()] : [])).sort(); // biome-ignore format: a filter
    };
    const before = centres();
    expect(before).toHaveLength(2);
    d.set('f', { edges: edges.map(mid => ({ mid })) });
    expect([d.said, centres()]).toEqual([{}, before]);
  }
});

test('a rule is found by name, else the active one; the design may redefine it', () => {
  const thick = (rule: string | undefined, options: object) =>
    sheet([plate()[0], { ...plate()[1], rule }], options).size[2];
  expect(thick('Steel (mm)', { smActive: 'Steel (in)' })).toBe(3);
  expect(thick('constructor', { smActive: 'Steel (in)' })).toBe(3.175);
  const smRules = { 'Aluminum (mm)': { ...SM_RULES['Aluminum (mm)'], thickness: 1 } };
  expect(thick(undefined, { smRules })).toBe(1);
  expect(sheet([{ id: 'r', type: 'smrules', active: 'Steel (mm)' }, ...plate()]).size[2]).toBe(3);
});

test.each([
  [{ gap: 3 }, 5.05, 108.534],
  [{ htype: 'open' }, 5.25, 108.848],
  [{ htype: 'open', gap: 2, length: 8 }, 7, 114.597],
])('a hem %o is %d high and %d long in the flat', (fields, height, length) => {
  const records = withFlange({ type: 'hem', ...fields });
  expect(sheet(records).size[2]).toBe(height);
  expect(flat(records).size[0]).toBe(length);
});

test('a solid takes the thickness that it has, however it lies; a block keeps that of the rule', () => {
  const converted = (records: object[], p: Vec3) =>
    sheet([...records, { id: 'c', type: 'converttosm', face: { p } }]).body.sm?.t;
  expect(converted([block('b', [0, 0], [80, 80], 60)], [9, 9, 60])).toBe(2.5);
  const plane = planeFromNormal([0, 0, 0], [1, 0, -1]);
  const slanting = [
    { ...plate()[0], plane },
    { id: 'x', type: 'extrude', sketch: 's', distance: 3 },
  ];
  expect(converted(slanting, toWorld(plane, [9, 9, 3]))).toBe(3);
  expect(sheet([...slanting, flange('f', [toWorld(plane, [100, 50, 3])])]).body.sm?.t).toBeCloseTo(3, 6);
});

describe('a converted solid', () => {
  const bracket = (r: number) => [
    block('p', [0, 0], [45, 40], 2),
    { ...block('q', [0, 0], [2, 40], 35), op: 'join' },
    { id: 'f1', type: 'fillet', radius: r, edges: [[2, 20, 2]] },
    { id: 'f2', type: 'fillet', radius: r + 2, edges: [[0, 20, 0]] },
  ];
  const convert = { id: 'c', type: 'converttosm', face: { p: [30, 20, 0] } };
  const flatPlate = block('p', [0, 0], [60, 40], 2);
  const slot = { ...block('s', [20, 10], [30, 30], 2), op: 'cut' };
  const boss = { id: 'b', type: 'cylinder', radius: 4, height: 9, at: [10, 10, 0], op: 'join' };
  const stub = { ...block('w', [20, 38], [50, 40], 12), op: 'join' };

  test.each<[string, object[], boolean]>([
    ['an angle bent by 3', bracket(3), true],
    ['an angle bent by 5', bracket(5), true],
    ['a plate with a slot and a boss', [flatPlate, slot, boss], false],
    ['a plate with a wall', [flatPlate, stub], true],
    ['a tube', [{ id: 't', type: 'cylinder', radius: 20, height: 70 }, { id: 'u', type: 'cylinder', radius: 18, height: 70, op: 'cut' }], true],
  ])('%s: still folded or flat', (_, records, folded) => {
    expect(isStillFolded(flat([...records, convert]).body)).toBe(folded);
  }); // biome-ignore format: a table

  test('is as thick as its wall, not as its legs are high', () => {
    expect(sheet([...bracket(3), convert]).body.sm?.t).toBe(2);
  });
});

describe('bend along a line', () => {
  const top = { o: [0, 0, 2.5], x: [1, 0, 0], n: [0, 0, 1] };
  const bent = (fields: object, from: Vec2 = [60, 0], to: Vec2 = [60, 100]) => [
    ...plate(),
    sketch('l', top, ...lines(from, to)),
    { id: 'b', type: 'bend', curve: { sketch: 'l' }, stationary: { p: [10, 10, 2.5] }, ...fields },
  ];

  test.each([
    [{}, [0, 0, 0], [65, 100, 39.345]],
    [{ position: 'inside' }, [0, 0, 0], [59.345, 100, 45]],
    [{ position: 'center', flip: true }, [0, 0, -39.673], [62.173, 100, 2.5]],
    [{ flipSide: true }, [55, 0, 0], [100, 100, 59.345]],
  ])('%o keeps the developed length', (fields, min, max) => {
    expect(sheet(bent(fields)).box).toEqual([min, max]);
    expect(flat(bent(fields))).toMatchObject({ size: [100, 100, 2.5], bendLines: [] });
  });

  test('across a corner it is only as wide as the sheet', () => {
    const { box } = sheet(bent({}, [70, 0], [100, 30]));
    expect(box[0][1]).toBeGreaterThan(-4.1);
    expect(box[1][0]).toBeLessThan(104.1);
  });

  // The bend is 5.6549 long on the blank, and 5.8905 halfway through the sheet.
  test.each([
    ['a hole', [{ t: 'circle', c: [63, 50], r: 1.5 }], Math.PI * 1.5 ** 2],
    ['a notch', [{ t: 'rect', a: [55, -1], b: [62, 20] }], 2 * 20],
    ['a slanting edge', lines([50, 0], [80, 0], [80, 30], [50, 0]), 5.6549 * (10 + 5.6549 / 2)],
    ['a hole under the middle of its line', [{ t: 'rect', a: [55, 30], b: [62, 70] }], 2 * 40],
  ])('%s in it goes round with the sheet', (_, shape, inBend) => {
    const cut = { id: 'c', type: 'extrude', sketch: 'k', op: 'cut', distance: 20, symmetric: true };
    const [base, flange, ...rest] = bent({});
    const records = [base, flange, sketch('k', 'XY', ...shape), cut, ...rest];
    const longer = (5.8905 / 5.6549 - 1) * 2.5 * (565.49 - inBend);
    expect(sheet(records).volume - flat(records).volume).toBeCloseTo(longer, 1);
  });

  test('the relief of a flange that ends beside it is the same on the blank', () => {
    const wall = flange('f', [[30, 0, 2.5]], { width: 'offset', w1: 1, w2: 1 });
    const [folded, blank] = [sheet, flat].map(made => made([...bent({}), wall]).volume);
    expect(folded - blank).toBeCloseTo((5.8905 / 5.6549 - 1) * 2.5 * 5.6549 * (100 + 58), 1);
  });

  test('a flange on the bent part is in the flat pattern', () => {
    const records = [...bent({}), flange('f', [[62.5, 50, 39.34513]])];
    expect(flat(records).size).toEqual([110.655, 100, 2.5]);
  });

  test('may begin and end far outside the sheet', () =>
    expect(sheet(bent({}, [60, -400], [60, 700])).size).toEqual([65, 100, 39.345]));

  test('may lead over a hole, and be asked for first where it comes to the rim of the sheet', () => {
    const [first, base, ...bend] = bent({}, [60, -150], [60, 250]);
    const records = [first, base, hole('h', [60, 50, 2.5], 12), ...bend];
    expect(sheet(records).size).toEqual([65, 100, 39.345]);
  });

  test('turns up a part whose walls lean back over its line', () => {
    const walls = [
      flange('f', [[100, 50, 2.5]], { height: 25 }),
      flange('lip', [[102.5, 50, 25]], { height: 40 }),
      flange('end', [[65, 50, 27.5]], { height: 10 }),
    ];
    const [base, sheetOf, line, bend] = bent({ angle: 30 }, [80, 0], [80, 100]);
    const plain = [base, sheetOf, ...walls];
    const [before, after] = [[], [line, bend]].map(more => sheet([...plain, ...more]));
    expect(flat([...plain, line, bend]).size).toEqual(flat(plain).size);
    expect(after.volume - before.volume).toBeCloseTo(toRadians(30) * 0.06 * 2.5 * 250, 1);
  });

  test('has to cross the sheet', () =>
    expect(() => sheet(bent({}, [98, 0], [98, 100]))).toThrow('The bend line has to cross the whole sheet'));
});

describe('contour flange', () => {
  const L: Vec2[] = [
    [0, 0],
    [50, 0],
    [50, 50],
  ];
  const contour = (fields: object, entities: object[] = lines(...L)) => [
    sketch('s', 'XY', ...entities),
    { id: 'c', type: 'contourflange', sketch: 's', distance: 30, thickness: 2, radius: 2, ...fields },
  ];

  test.each([
    [false, [50, 50, 30], 96.524, 46],
    [true, [52, 52, 30], 100.524, 48],
  ])('flip %s', (flip, size, length, xc) => {
    expect(sheet(contour({ flip })).size).toEqual(size);
    const developed = flat(contour({ flip, direction: 'sym' }));
    expect(developed.size).toEqual([length, 2, 30]);
    expect(developed.bends).toMatchObject([{ xc: expect.closeTo(xc, 9), a: -15, b: 15 }]);
  });

  test.each<[Vec2[], string]>([
    [[...L, [45, 50]].with(2, [50, 5]).with(3, [0, 5]) as Vec2[], 'Line 2 of the profile is too short'],
    [L.with(2, [0, 0.1]), 'A line doubles straight back'],
    [L.with(1, [0, 0]), 'The profile has a zero-length line'],
  ])('%j is refused', (P, text) => expect(() => contourLayout(P, 2, 2, 0.44, 1)).toThrow(text));

  test('that would run through itself is refused', () => {
    const hook = [...L, [25, 50], [25, -20]] as Vec2[];
    expect(() => sheet(contour({}, lines(...hook)))).toThrow('run through itself');
    expect(sheet(contour({}, lines(...hook.with(4, [25, 3])))).size).toEqual([50, 50, 30]);
  });

  test('takes open runs of lines only', () => {
    const arc = { t: 'arc', c: [0, 0], r: 9, a0: 0, a1: 1 };
    expect(() => sheet(contour({}, [arc]))).toThrow('straight lines only');
    expect(() => sheet(contour({}, [{ t: 'circle', c: [0, 0], r: 9 }]))).toThrow(
      'Draw an open profile first',
    );
  });
});

describe('lofted flange', () => {
  const above = { o: [0, 0, 50], x: [1, 0, 0], n: [0, 0, 1] };
  const half = (r: number) => ({ t: 'arc', c: [0, 0], r, a0: 0, a1: Math.PI });
  const lofted = (first: object[], second: object[]) => [
    sketch('a', 'XY', ...first),
    sketch('b', above, ...second),
    { id: 'l', type: 'loftedflange', sketch: 'a', sketch2: 'b', thickness: 1 },
  ];

  test('half circles develop to a strip as long as they are', () => {
    const records = lofted([half(10)], [half(10)]);
    expect(flat(records).volume / 50).toBeCloseTo(31.4, 1);
    expect(sheet(records).volume / 50).toBeCloseTo(Math.PI * 10.5, 0);
  });

  test.each([
    ['a bend tighter than the sheet is thick', [half(3)], { thickness: 4, flip: true }],
    ['a profile that crosses itself', lines([0, 0], [40, 0], [40, 20], [20, 20], [20, -20]), {}],
  ])('%s is refused', (_, profile, fields) => {
    const [a, b, record] = lofted(profile, profile);
    expect(() => sheet([a, b, { ...record, ...fields }])).toThrow('run through itself');
  });

  test('unlike profiles, drawn in opposite senses, keep their area in the flat', () => {
    const records = lofted([half(30)], lines([-40, 0], [-40, 40], [40, 40], [40, 0]));
    const [folded, developed] = [sheet(records), flat(records)];
    expect(folded.box[1][2]).toBe(50);
    expect(developed.size[2]).toBe(1);
    expect(developed.volume / folded.volume).toBeCloseTo(1, 1);
  });
});
