// What a change splits stays picked in all its pieces, and is one again when they come together.
import { beforeAll, describe, expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import { area, volume } from '../occt';
import { loadKernel } from '../occt/node';
import type { FeatureRecord } from '../types';
import { KeptDesign } from './kept-design.test-kit';

beforeAll(loadKernel);

const BLOCK = { id: 'b', type: 'box', w: 60, d: 40, h: 20, at: [0, 0, 0] };
/** Across the whole block, 6 wide and 5 deep. */
const GROOVE = { id: 'x', type: 'box', w: 6, d: 80, h: 20, at: [5, 0, 15], op: 'cut' };
const HALVED = { id: 'x', type: 'splitbody', body: 'b', plane: 'YZ' };
const SEAM = { id: 'x', type: 'splitface', body: 'b', plane: 'YZ' };
const HIGH = { id: 'pl', type: 'plane', kind: 'offset', base: 'XY', offset: 25 };
const BORE = { id: 'o', type: 'hole', points: [[30, 0, 17]], n: [1, 0, 0], diameter: 3, through: true };
const TOP = [-10, 3, 20];
const tan = Math.tan(Math.PI / 36);

const solids = (d: KeptDesign) => d.result.bodies.reduce((sum, { shape }) => sum + volume(shape), 0);
const sheet = (d: KeptDesign) => area(d.result.bodies.at(-1)!.shape);
const bent = (d: KeptDesign) => d.result.bends.reduce((sum, { a, b }) => sum + b - a, 0);

test.each<[string, object[], number, number, ((d: KeptDesign) => number)?]>([
  [
    'Shell, a groove',
    [BLOCK, GROOVE, { type: 'shell', faces: [TOP], thickness: 2 }],
    48_000 - 56 * 36 * 18,
    // A wall of 2 stays beside the groove and under it, round at its corners.
    46_800 - (56 * 18 - 10 * 7 + (4 - Math.PI) * 2) * 36,
  ],
  [
    'Shell, two bodies',
    [BLOCK, HALVED, { type: 'shell', faces: [TOP], thickness: 2 }],
    48_000 - 56 * 36 * 18,
    48_000 - 52 * 36 * 18,
  ],
  ['Draft', [BLOCK, GROOVE, { type: 'draft', faces: [TOP], plane: 'YZ', angle: 5 }], 48_000, 46_800 + 1200 * tan],
  ['Press Pull', [BLOCK, GROOVE, { type: 'presspull', face: { p: TOP }, distance: 3 }], 55_200, 53_280],
  ['Press Pull, two bodies', [BLOCK, HALVED, { type: 'presspull', face: { p: TOP }, distance: 3 }], 55_200, 55_200],
  ['Offset Face', [BLOCK, GROOVE, { type: 'offsetface', faces: [TOP], distance: 3 }], 55_200, 53_280],
  ['Replace Face', [BLOCK, HIGH, GROOVE, { type: 'replaceface', faces: [TOP], target: { plane: 'pl' } }], 60_000, 57_600],
  ['Chamfer', [BLOCK, GROOVE, { type: 'chamfer', edges: [[0, 20, 20]], distance: 2 }], 47_880, 46_692],
  ['Chamfer, two bodies', [BLOCK, HALVED, { type: 'chamfer', edges: [[0, 20, 20]], distance: 2 }], 47_880, 47_880],
  [
    'Remove Faces',
    [BLOCK, { id: 'c', type: 'chamfer', edges: [[0, 20, 20]], distance: 2 }, GROOVE, { type: 'removefaces', faces: [{ p: [-9, 19, 19] }] }],
    48_000,
    46_800,
  ],
  ['Fill Hole', [BLOCK, BORE, GROOVE, { type: 'fillhole', faces: [{ o: [-9, 0, 18.5] }] }], 48_000, 46_800],
  [
    'Full Round Fillet',
    [{ ...BLOCK, d: 4 }, GROOVE, { type: 'fullround', face: { o: [-9, 1, 20] } }],
    4800 - 60 * (8 - 2 * Math.PI),
    4680 - 54 * (8 - 2 * Math.PI),
  ],
  ['Offset Surface', [BLOCK, GROOVE, { type: 'offsetsurf', faces: [TOP], distance: 3 }], 2400, 2160, sheet],
  [
    'Patch',
    [BLOCK, SEAM, { type: 'patch', edges: [[0, 20, 20], [30, 0, 20], [0, -20, 20], [-30, 0, 20]] }],
    2400,
    2400,
    sheet,
  ],
  ['Flange', [{ ...BLOCK, h: 2 }, { ...GROOVE, at: [5, 20, 0], d: 8 }, { type: 'flange', edges: [{ mid: [0, 20, 2] }], height: 12 }], 60, 54, bent],
])('%s', (_, records, whole, changed, measure = solids) => {
  const features = records.map(f => ({ id: 'u', ...f, suppressed: (f as { id?: string }).id === 'x' }));
  const d = new KeptDesign(features as unknown as FeatureRecord[]);
  const before = measure(d);
  expect([d.said, before]).toEqual([{}, expect.closeTo(whole, 3)]);
  d.set('x', { suppressed: false });
  expect([d.said, measure(d)]).toEqual([{}, expect.closeTo(changed, 3)]);
  d.set('x', { suppressed: true });
  expect([d.said, measure(d)]).toEqual([{}, before]);
}); // biome-ignore format: a table

/** Two more grooves, 2 wide and 5 deep, which leave 18, 8 and 10 of what lies left of the first one. */
const slots = [-12, -2].map((at, i) => ({ id: `r${i}`, t: 'rect', a: [at, -40], b: [at + 2, 40] }));
const MORE = [
  { id: 's', type: 'sketch', plane: 'XY', entities: slots, constraints: [] },
  { id: 'x', type: 'extrude', sketch: 's', startOffset: 15, distance: 9, op: 'cut' },
];
const FIRST = { ...GROOVE, id: 'g', at: [11, 0, 15] };

test.each<[string, object, number]>([
  ['Press Pull', { type: 'presspull', face: { p: [-20, 3, 20] }, distance: 3 }, 40 * 3],
  ['Chamfer', { type: 'chamfer', edges: [[-11, 20, 20]], distance: 2 }, -2],
])(
  '%s on one of two pieces takes all that later grooves make of it, and nothing of the other',
  (_, user, each) => {
    const d = new KeptDesign(
      [BLOCK, FIRST, ...MORE, { id: 'u', ...user }].map(f => ({
        ...f,
        suppressed: f.id === 'x',
      })) as unknown as FeatureRecord[],
    );
    const gain = () => {
      const changed = solids(d);
      const plain = solids(d.set('u', { suppressed: true }));
      d.set('u', { suppressed: false });
      return (changed - plain) / each;
    };
    expect([d.said, gain()]).toEqual([{}, expect.closeTo(38, 3)]);
    d.set('x', { suppressed: false });
    expect([d.said, gain()]).toEqual([{}, expect.closeTo(34, 3)]);
    d.set('x', { suppressed: true });
    expect([d.said, gain()]).toEqual([{}, expect.closeTo(38, 3)]);
    // Without its own piece it does not go over to the other one.
    d.set('g', { at: [-11, 0, 15], w: 50 });
    expect(d.said.u).toMatch(/not found|no longer there/);
    d.set('g', { at: [11, 0, 15], w: 6 });
    expect([d.said, gain()]).toEqual([{}, expect.closeTo(38, 3)]);
  },
);

test.each<[string, object, object, number[], number]>([
  ['step', { w: 20, d: 40, at: [20, 0, 20] }, { d: 30 }, [-10, 20, 20], 60],
  ['block in a corner', { w: 20, d: 10, at: [20, 15, 20] }, { at: [10, 5, 20] }, [30, -5, 20], 40],
  ['boss underneath', { w: 20, d: 40, at: [20, 0, -20] }, { d: 30 }, [-10, 20, 0], 60],
])('the foot of a %s that stood flush with a chamfered edge has no chamfer when it moves away', (_, size, change, edge, length) => {
  const block = { id: 'x', type: 'box', op: 'join', h: 20, ...size };
  const d = new KeptDesign([BLOCK, block, { id: 'u', type: 'chamfer', edges: [edge], distance: 2 }] as FeatureRecord[]);
  const chamfered = solids(d.set('x', change));
  expect([d.said, solids(d.set('u', { suppressed: true })) - chamfered]).toEqual([{}, expect.closeTo(2 * length, 3)]);
}); // biome-ignore format: a table

describe('what is on a wall that is flush with its plate stays in its place on the wall', () => {
  const box = (id: string, size: Vec3, at: Vec3) => ({ id, type: 'box', op: 'join', size, at });
  const area = (id: string, z: number, a: number[], b: number[]) => ({
    id,
    type: 'sketch',
    plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] },
    entities: [{ id: 'r', t: 'rect', a, b }],
    constraints: [],
  });
  const boxes = (end: number, [x, y]: number[]) => [
    box('p', [end + 50, 60, 10], [end / 2 - 25, 0, 0]),
    box('w', [8, 42, 40], [x - 4, y, 10]),
  ];
  const extrudes = (end: number, [x, y]: number[]) => [
    area('s', 0, [-50, -30], [end, 30]),
    { id: 'p', type: 'extrude', sketch: 's', distance: 10 },
    area('t', 10, [x - 8, y - 21], [x, y + 21]),
    { id: 'w', type: 'extrude', sketch: 't', distance: 40, op: 'join' },
  ];

  test.each([
    ['boxes', boxes],
    ['extrudes', extrudes],
  ])('%s', (_, made) => {
    const bore = { id: 'h', type: 'hole', points: [[50, 11, 38]], n: [1, 0, 0], diameter: 4, depth: 8, through: false };
    const d = new KeptDesign([...made(50, [50, 3]), bore] as FeatureRecord[]);
    // A shorter and a longer plate; a wall that goes outwards, inwards and aside.
    for (const [end, x, y] of [[45, 50, 3], [60, 50, 3], [50, 55, 3], [50, 45, 7], [50, 50, 7], [50, 50, 3]]) {
      for (const now of made(end, [x, y])) Object.assign(d.features.find(({ id }) => id === now.id)!, now);
      expect([d.build().said, d.features.at(-1)!.points]).toEqual([{}, [[x, y + 8, 38]]]);
    }
  }); // biome-ignore format: a table

  test('also where it stands in a corner of the plate, and the plate is moved', () => {
    const post = box('w', [20, 25, 24], [-40, -17.5, 10]);
    const bore = { id: 'h', type: 'hole', points: [[-50, -14, 28]], n: [-1, 0, 0], diameter: 4, depth: 8 };
    const d = new KeptDesign([box('p', [100, 60, 10], [0, 0, 0]), post, bore] as FeatureRecord[]);
    d.set('p', { at: [0, 2, 0] });
    expect([d.said, d.features.at(-1)!.points]).toEqual([{}, [[-50, -14, 28]]]);
  });

  test('also on the plate, where both stand on the floor and the end of the plate is cut off', () => {
    const bore = { id: 'h', type: 'hole', points: [[10, -30, 5]], n: [0, -1, 0], diameter: 4, depth: 8 };
    const trim = { ...box('t', [20, 80, 80], [57, 0, -5]), op: 'cut', suppressed: true };
    const parts = [box('p', [100, 60, 10], [0, 0, 0]), box('w', [8, 60, 40], [-46, 0, 0])];
    const d = new KeptDesign([...parts, trim, bore] as FeatureRecord[]);
    d.set('t', { suppressed: false });
    expect([d.said, d.features.at(-1)!.points]).toEqual([{}, [[10, -30, 5]]]);
  });
});

test('halves that are split again are still pieces of the body that was picked on', () => {
  const split = (id: string, body: string, x: number) => ({
    id,
    type: 'splitbody',
    body,
    plane: { o: [x, 0, 0], n: [1, 0, 0] },
  });
  const top = { type: 'presspull', face: { p: TOP }, distance: 3 };
  const d = new KeptDesign([BLOCK, { ...top, id: 'f' }] as FeatureRecord[]);
  const cuts = [split('x', 'b', 0), split('y', 'x:1', -15), split('z', 'b', 15)] as FeatureRecord[];
  cuts.forEach((cut, i) => {
    d.features.splice(1 + i, 0, cut);
    d.build();
    expect([d.said, d.result.bodies.length, solids(d)]).toEqual([{}, i + 2, expect.closeTo(55_200, 3)]);
  });
});

test('a side that only shares a name with the picked one is no piece of it', () => {
  const d = new KeptDesign([
    { id: 'b', type: 'box', w: 50, d: 50, h: 20, at: [0, 0, 0] },
    { id: 'g', type: 'box', w: 10, d: 50, h: 5, at: [0, 0, 15], op: 'cut' },
    { id: 'p', type: 'presspull', distance: 4, face: { p: [-15, 0, 20] } },
    { id: 'o', type: 'offsetface', distance: 2, faces: [{ p: [-25, 0, 10] }] },
  ]);
  // The groove is a tunnel now, and the whole top is pushed.
  d.set('b', { h: 24 });
  expect([d.said, volume(d.result.bodies[0].shape)]).toEqual([{}, expect.closeTo(52 * 50 * 28 - 2500, 3)]);
});

test('a cut that is kept to one body takes all pieces that a split makes of it, but none that was left out', () => {
  const d = new KeptDesign([
    { ...BLOCK, at: [0, 0, 0] },
    { ...BLOCK, id: 'other', at: [0, 0, 20] },
    { ...HALVED, suppressed: true },
    { id: 'c', type: 'box', w: 100, d: 10, h: 40, op: 'cut', targets: ['b'] },
  ]);
  const sizes = (now = d) => now.result.bodies.map(({ shape }) => Math.round(volume(shape)));
  expect(sizes()).toEqual([36_000, 48_000]);
  expect(sizes(d.set('x', { suppressed: false }))).toEqual([18_000, 18_000, 48_000]);
  expect(sizes(d.set('c', { targets: ['b'] }))).toEqual([18_000, 24_000, 48_000]);
  expect(sizes(d.set('x', { suppressed: true }))).toEqual([36_000, 48_000]);
  expect(sizes(d.set('x', { suppressed: false }))).toEqual([18_000, 24_000, 48_000]);
});

const slab = (id: string, body: string, z: number) => ({
  id,
  type: 'splitbody',
  body,
  plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] },
});

test.each<[string, object, number]>([
  ['Chamfer', { type: 'chamfer', edges: [[30, 20, 10]], distance: 2 }, -2],
  ['Press Pull', { type: 'presspull', face: { p: [30, 3, 10] }, distance: 2 }, 2 * 40],
])('%s on a piece leaves alone those that had come apart from it before', (_, user, each) => {
  const d = new KeptDesign([
    BLOCK,
    slab('x', 'b', 7),
    slab('y', 'b', 13),
    { ...user, id: 'u' },
  ] as FeatureRecord[]);
  /** How high the changed side is. */
  const height = (h: number) => (solids(d.set('b', { h })) - 60 * 40 * h) / each;
  expect([height(20), height(24), d.said]).toEqual([expect.closeTo(6, 3), expect.closeTo(6, 3), {}]);
  d.set('y', { suppressed: true });
  expect([height(20), d.said]).toEqual([expect.closeTo(13, 3), {}]);
  d.set('y', { suppressed: false });
  expect([height(20), d.said]).toEqual([expect.closeTo(6, 3), {}]);
});

test('a push on the foot of a post is none on the feet of others that are split off with it later', () => {
  const post = { type: 'box', op: 'join', w: 4, d: 4, h: 30 };
  const posts = [-20, 0, 20].map((x, i) => ({ ...post, id: `p${i}`, at: [x, 0, 0], suppressed: i === 2 }));
  const foot = { id: 'u', type: 'offsetface', faces: [[0, 0, 25]], distance: 2 };
  const d = new KeptDesign([BLOCK, ...posts, slab('x', 'b', 25), foot] as FeatureRecord[]);
  const gain = (there: number) => solids(d) - 48_000 - there * 160;
  expect(gain(2)).toBeCloseTo(32, 3);
  d.set('p2', { suppressed: false });
  d.set('p0', { suppressed: true });
  expect([gain(2), d.said]).toEqual([expect.closeTo(32, 3), {}]);
  d.set('p1', { suppressed: true });
  expect([gain(1), d.said.u]).toEqual([expect.closeTo(0, 3), expect.stringContaining('not found')]);
});

test('a pick on a piece of a piece is on the whole while that is not parted', () => {
  const chamfer = { id: 'c', type: 'chamfer', edges: [[30, 20, 2.5]], distance: 2 };
  const d = new KeptDesign([BLOCK, slab('x', 'b', 10), slab('y', 'x:1', 5), chamfer] as FeatureRecord[]);
  const whole = solids(d);
  expect([solids(d.set('x', { suppressed: true })), Object.keys(d.said)]).toEqual([whole - 2 * 15, ['y']]);
  expect([solids(d.set('x', { suppressed: false })), d.said]).toEqual([whole, {}]);
});
