import { beforeAll, expect, test } from 'vitest';
import { m4Pt, type Vec3 } from '../../../../base/vec';
import { axisOfFace, bounds, centreOfMass, facesOf, footOnAxis, outlineCentre } from '../../occt';
import type { JointDrives } from '../../../motion/types';
import { loadKernel } from '../../occt/node';
import { KeptDesign } from '../../picks/kept-design.test-kit';
import type { FeatureRecord } from '../../types';
import '../index';
import { capture, drive } from './capture.test-kit';

beforeAll(loadKernel);

const part = (id: string, at: Vec3, [w, d, h]: Vec3): FeatureRecord[] => [
  { id, type: 'component' },
  { id: `${id}x`, type: 'box', w, d, h, at },
];
const boxes = (d: KeptDesign) =>
  Object.fromEntries(
    d.result.bodies.map(b => [b.comp, bounds(b.shape).map(p => p.map(v => Math.round(v * 1e6) / 1e6 + 0))]),
  );

test('a stack goes with its base, however it is held', () => {
  const d = new KeptDesign([
    ...part('base', [0, 0, 0], [60, 40, 15]),
    ...part('block', [100, 0, 0], [20, 20, 10]),
    ...part('top', [200, 0, 0], [10, 10, 5]),
    {
      id: 'a', type: 'constraint', kind: 'align', comp1: 'base', comp2: 'block',
      p1: [0, 0, 15], n1: [0, 0, 1], p2: [100, 0, 0], n2: [0, 0, -1],
    },
    {
      id: 'j', type: 'joint', kind: 'rigid', comp1: 'block', comp2: 'top',
      origin1: [100, 0, 25], n1: [0, 0, 1], origin2: [200, 0, 0], n2: [0, 0, -1],
    },
  ]); // biome-ignore format: records
  const levels = () => [boxes(d).block[0][2], boxes(d).top[0][2]];
  expect([d.said, levels()]).toEqual([{}, [15, 25]]);
  for (const h of [27, 9, 15]) {
    d.set('basex', { h });
    expect([d.said, levels()]).toEqual([{}, [h, h + 10]]);
  }
  d.set('blockx', { h: 4 });
  expect([d.said, levels()]).toEqual([{}, [15, 19]]);
});

test('another direction chosen at the same corner counts', () => {
  const d = new KeptDesign([
    ...part('base', [0, 0, 0], [60, 40, 15]),
    ...part('arm', [200, 0, 0], [10, 10, 5]),
    {
      id: 'j', type: 'joint', kind: 'rigid', comp1: 'base', comp2: 'arm',
      origin1: [30, 20, 15], n1: [0, 0, 1], origin2: [200, 0, 0], n2: [0, 0, -1],
    },
  ]); // biome-ignore format: records
  const top = () => boxes(d).arm[1][2];
  expect(top()).toBe(20);
  d.set('j', { n1: [1, 0, 0] });
  expect([top(), boxes(d).arm[1][0]]).toEqual([20, 35]);
  d.set('basex', { h: 25, w: 80 });
  expect([top(), boxes(d).arm[1][0]]).toEqual([30, 45]);
});

test.each([
  ['base', 'fillet', [-30, -20, 15]],
  ['base', 'chamfer', [-30, -20, 15]],
  ['block', 'fillet', [190, -8, 0]],
  ['block', 'chamfer', [190, -8, 0]],
])('corners that were joined stay so when that of the %s gets a %s', (own, type, [x, y, z]) => {
  const d = new KeptDesign([
    ...part('base', [0, 0, 0], [60, 40, 15]),
    ...part('block', [200, 0, 0], [20, 16, 10]),
    {
      id: 'j', type: 'joint', kind: 'rigid', comp1: 'base', comp2: 'block',
      origin1: [-30, -20, 15], n1: [0, 0, 1], origin2: [190, -8, 0], n2: [0, 0, -1],
    },
  ]); // biome-ignore format: records
  const bevel = { id: 'b', type, edges: [[x + 5, y, z], [x, y + 5, z]], radius: 3, distance: 3 }; // biome-ignore format: short
  d.features.splice(d.features.findIndex(({ id }) => id === `${own}x`) + 1, 0, bevel);
  const stands = () => [d.said, boxes(d).block[0]];
  d.build();
  expect(stands()).toEqual([{}, [-30, -20, 15]]);
  d.set('basex', { w: 80, h: 22 });
  expect(stands()).toEqual([{}, [-40, -20, 22]]);
  d.set('b', { suppressed: true });
  expect(stands()).toEqual([{}, [-40, -20, 22]]);
});

test('a part that is held in the middle of its round side stays held when it grows', () => {
  const d = new KeptDesign([
    ...part('base', [0, 0, 0], [60, 40, 15]),
    { id: 'pin', type: 'component' },
    { id: 'pinx', type: 'cylinder', radius: 3, height: 8, at: [100, 0, 0] },
    {
      id: 'j', type: 'joint', kind: 'revolute', comp1: 'base', comp2: 'pin',
      origin1: [0, 0, 15], n1: [0, 0, 1], origin2: [100, 0, 4], n2: [0, 0, -1],
    },
  ]); // biome-ignore format: records
  d.set('pinx', { height: 20 });
  expect([d.said, boxes(d).pin]).toEqual([{}, [[-3, -3, 5], [3, 3, 25]]]); // biome-ignore format: one box
});

test('a part goes with the cross hole of a tube, also while a line of its sketch parts the wall', () => {
  const tube = (length: number, r: number, slope?: number) => [
    { id: 'tube', type: 'component' },
    ...[{ id: 's', type: 'sketch', plane: 'YZ', entities: [12, 9].map(r => ({ id: `${r}`, t: 'circle', c: [0, 0], r })) }], // biome-ignore format: short
    { id: 't', type: 'extrude', sketch: 's', distance: length, op: 'new' },
    {
      ...{ id: 'across', type: 'sketch', plane: 'XY' },
      entities: [
        { id: 'c', t: 'circle', c: [length / 2, 0], r },
        ...(slope === undefined ? [] : [{ id: 'l', t: 'line', a: [0, (-slope * length) / 2], b: [length, (slope * length) / 2] }]), // biome-ignore format: short
      ],
    },
    { id: 'cut', type: 'extrude', sketch: 'across', distance: 40, op: 'cut' },
  ];
  const walls = facesOf(new KeptDesign(tube(90, 3, 0) as FeatureRecord[]).result.bodies[0].shape).filter(
    face => Math.abs((axisOfFace(face)?.r ?? 0) - 3) < 1e-6,
  );
  expect(walls).toHaveLength(2);
  for (const wall of walls) {
    const d = new KeptDesign([
      ...(tube(90, 3, 0) as FeatureRecord[]),
      ...part('plate', [200, 0, 0], [10, 10, 4]),
      {
        ...{ id: 'j', type: 'joint', kind: 'rigid', comp1: 'tube', comp2: 'plate' },
        ...{ origin1: footOnAxis(wall, outlineCentre(wall)), n1: [0, 0, 1], origin2: [200, 0, 0], n2: [0, 0, -1] }, // biome-ignore format: short
      },
    ]);
    for (const [length, r, slope] of [
      [131, 3, 0],
      [111, 4.5, 0.3],
      [70, 3],
      [90, 3, 0],
    ]) {
      // biome-ignore format: a table
      for (const f of tube(length, r, slope)) d.set(f.id, f);
      const [low, high] = boxes(d).plate;
      expect([d.said, (low[0] + high[0]) / 2, (low[1] + high[1]) / 2]).toEqual([{}, length / 2, 0]);
    }
  }
});

test('copies of a wheel stay at the wall as the wheel does, while the wall moves', () => {
  const d = new KeptDesign([
    ...part('car', [0, 0, 0], [80, 30, 20]),
    ...part('wheel', [100, 0, 0], [10, 10, 4]),
    {
      id: 'j', type: 'joint', kind: 'revolute', comp1: 'car', comp2: 'wheel',
      origin1: [-20, -15, 10], n1: [0, -1, 0], origin2: [100, 0, 0], n2: [0, 0, -1],
    },
    {
      id: 'd', type: 'dupjoints', comp: 'wheel',
      targets: [{ point: [20, -15, 10], normal: [0, -1, 0] }, { point: [20, 15, 10], normal: [0, 1, 0] }],
    },
  ] as FeatureRecord[]); // biome-ignore format: records
  const sides = () => [boxes(d).wheel, boxes(d)['d:0'], boxes(d)['d:1']].map(box => [box[0][1], box[1][1]]);
  for (const half of [15, 20, 9]) {
    d.set('carx', { d: 2 * half });
    expect([d.said, sides()]).toEqual([{}, [[-half - 4, -half], [-half - 4, -half], [half, half + 4]]]); // biome-ignore format: sides
  }
});

test('what was joined before comes along when its carrier is put in place', () => {
  const d = new KeptDesign([
    ...part('a', [0, 0, 0], [60, 40, 15]),
    ...part('b', [100, 0, 0], [20, 20, 10]),
    ...part('c', [200, 0, 0], [10, 10, 5]),
    ...[['b', 'c', 100, 10, 200], ['a', 'b', 0, 15, 100]].map(([comp1, comp2, x, z, x2]) => ({
      id: `${comp1}${comp2}`, type: 'joint', kind: 'rigid', comp1, comp2, carries: true,
      origin1: [x, 0, z], n1: [0, 0, 1], origin2: [x2, 0, 0], n2: [0, 0, -1],
    })),
  ] as FeatureRecord[]); // biome-ignore format: records
  const corners = () => [boxes(d).b[0], boxes(d).c[0]];
  expect(corners()).toEqual([
    [-10, -10, 15],
    [-5, -5, 25],
  ]);
  d.set('ax', { h: 30 });
  expect([d.said, corners()]).toEqual([
    {},
    [
      [-10, -10, 30],
      [-5, -5, 40],
    ],
  ]);
});

test('a post goes with the hole that it stands in', () => {
  const d = new KeptDesign([
    ...part('plate', [0, 0, 0], [80, 50, 10]),
    { id: 'h', type: 'hole', points: [[-20, 10, 10], [20, 10, 10]], diameter: 8, through: true },
    { id: 'post', type: 'component' },
    { id: 'p', type: 'cylinder', radius: 4, height: 30, at: [0, 100, 0] },
    {
      id: 'j', type: 'joint', kind: 'rigid', comp1: 'plate', comp2: 'post',
      origin1: [20, 10, 10], n1: [0, 0, 1], origin2: [0, 100, 0], n2: [0, 0, -1],
    },
  ]); // biome-ignore format: records
  expect(boxes(d).post[0]).toEqual([16, 6, 10]);
  const hole = d.features.find(f => f.id === 'h')!;
  d.set('h', { points: [hole.points[0], [5, -7, 10]] });
  expect([d.said, boxes(d).post[0]]).toEqual([{}, [1, -11, 10]]);
  d.set('platex', { h: 22 });
  expect([d.said, boxes(d).post[0]]).toEqual([{}, [1, -11, 22]]);
});

test('a joint on a joint origin beside its part goes with that', () => {
  const d = new KeptDesign([
    ...part('base', [0, 0, 0], [60, 40, 15]),
    { id: 'o', type: 'jointorigin', p: [0, 0, 15], n: [0, 0, 1], comp: 'base', body: 'basex', oz: 10 },
    ...part('lid', [100, 0, 0], [20, 20, 10]),
    {
      id: 'j', type: 'joint', kind: 'rigid', comp1: 'base', comp2: 'lid', at1: 'o', carries: true,
      origin1: [0, 0, 25], n1: [0, 0, 1], origin2: [100, 0, 0], n2: [0, 0, -1],
    },
    { id: 'm', type: 'move', body: 'basex', t: [7, 0, 3], carries: true },
  ] as FeatureRecord[]); // biome-ignore format: records
  const corner = () => [d.said, boxes(d).lid[0], d.result.points.o.p];
  expect(corner()).toEqual([{}, [-3, -10, 28], [7, 0, 28]]); // biome-ignore format: short
  d.set('basex', { h: 30 });
  expect(corner()).toEqual([{}, [-3, -10, 43], [7, 0, 43]]); // biome-ignore format: short
});

test('what was joined to a point in the open stays there when a face comes to it, and goes on', () => {
  const at = { origin1: [0, 0, 40], n1: [0, 0, 1] };
  const d = new KeptDesign([
    ...part('base', [0, 0, 0], [60, 40, 15]),
    ...part('lid', [100, 0, 0], [20, 20, 10]),
    ...part('eye', [200, 0, 0], [20, 20, 10]),
    { id: 'j', type: 'joint', kind: 'rigid', comp2: 'lid', ...at, origin2: [100, 0, 0], n2: [0, 0, -1] },
    { id: 'o', type: 'jointorigin', p: [20, 0, 40], n: [0, 0, 1] },
    { id: 'd', type: 'dupjoints', comp: 'eye', pivot: [200, 0, 0], targets: [{ point: [-20, 0, 40], normal: [0, 0, 1] }] },
  ] as FeatureRecord[]); // biome-ignore format: records
  const seen = () => [d.said, boxes(d).lid[0][2], d.result.points.o.p[2], boxes(d)['d:0'][0][2]];
  for (const h of [15, 40, 55, 15]) {
    d.set('basex', { h });
    expect([h, ...seen()]).toEqual([h, {}, 40, 40, 40]);
  }
});

const arm = [
  ...part('base', [0, 0, 0], [20, 20, 10]),
  ...part('upper', [40, 0, 10], [100, 10, 10]),
  ...part('fore', [130, 0, 20], [90, 10, 10]),
  ...part('hand', [180, 0, 20], [10, 10, 10]),
  {
    id: 'shoulder', type: 'joint', kind: 'revolute', comp1: 'base', comp2: 'upper', align: false,
    origin1: [0, 0, 10], n1: [0, 0, 1], origin2: [0, 0, 10], n2: [0, 0, 1],
  },
  {
    id: 'elbow', type: 'joint', kind: 'revolute', comp1: 'upper', comp2: 'fore', align: false,
    origin1: [90, 0, 20], n1: [0, 0, 1], origin2: [90, 0, 20], n2: [0, 0, 1],
  },
  { id: 'wrist', type: 'joint', kind: 'rigid', comp1: 'fore', comp2: 'hand', asBuilt: true, align: false,
    origin1: [0, 0, 0], origin2: [0, 0, 0] },
]; // biome-ignore format: records

test.each<JointDrives>([
  { shoulder: { angle: 30, dist: 0 } },
  { shoulder: { angle: 40, dist: 0 }, elbow: { angle: -75, dist: 0 } },
])('a captured position is the one that was shown: %j', drives => {
  const d = new KeptDesign(structuredClone(arm) as FeatureRecord[]);
  const driven = drive(d, drives);
  const tip = m4Pt(driven.places.get('hand')!, [185, 0, 25]);
  const turn = (a: number) => [Math.cos((a * Math.PI) / 180), Math.sin((a * Math.PI) / 180)];
  const [s, e] = [drives.shoulder.angle, drives.shoulder.angle + (drives.elbow?.angle ?? 0)];
  expect(tip).toEqual(
    [90 * turn(s)[0] + 95 * turn(e)[0], 90 * turn(s)[1] + 95 * turn(e)[1], 25].map(v => expect.closeTo(v, 6)),
  );
  expect([capture(d, driven), d.said]).toEqual([[], {}]);
  const now = d.result.bodies.map(b => b.moves?.reduce((p, { m }) => m4Pt(m, p), [185, 0, 25] as Vec3));
  expect(now[3]).toEqual(tip.map(v => expect.closeTo(v, 6)));
});

const [base, upper] = [arm.slice(0, 2), arm.slice(2, 4)];
const quarter = { shoulder: { angle: 90, dist: 0 } };
const rib = (plane: unknown, op: string) => [
  { id: 's', type: 'sketch', plane, constraints: [], entities: [{ id: 'r', t: 'rect', a: [60, -2], b: [75, 3] }] },
  { id: 'e', type: 'extrude', sketch: 's', regions: 'all', distance: 25, op },
]; // biome-ignore format: records

const top = { o: [0, 0, 20], x: [1, 0, 0], n: [0, 0, 1] };
const pin = { id: 'p', type: 'cylinder', radius: 2, height: 9, at: [70, 1, 20], op: 'join' };
const askew = { id: 'q', type: 'box', w: 4, d: 3, h: 9, at: [40, 1, 20], op: 'join' };

test('what can go along does, beside something that cannot', () => {
  const joint = { ...arm.find(({ id }) => id === 'shoulder')!, carries: true };
  const d = new KeptDesign(structuredClone([...base, ...upper, joint, askew, pin]) as FeatureRecord[]);
  expect([capture(d, drive(d, quarter)), d.features.at(-1)!.at]).toEqual([
    ['Body2'],
    [-1, 70, 20].map(v => expect.closeTo(v)),
  ]);
});

test.each<[string, object[], string[]]>([
  ['a rib from a plane in the open', rib({ o: [0, 0, 5], x: [1, 0, 0], n: [0, 0, 1] }, 'join'), []],
  ['a notch from the floor', rib('XY', 'cut'), []],
  ['a part beside it', rib('XY', 'new'), []],
  ['a pin', [pin], []],
  ['a knob on its face', rib({ ...top, face: { p: [60, 0, 20] } }, 'new'), []],
  ['a screw on its face', [{ id: 'v', type: 'fastener', p: [70, 2, 20], rides: true }], []],
  ['a block, which cannot lie askew', [askew], ['Body2']],
])('%s that was drawn after the joint goes with the arm, or is named', (_, drawn, lost) => {
  const joint = { ...arm.find(({ id }) => id === 'shoulder')!, carries: true };
  const d = new KeptDesign(structuredClone([...base, ...upper, joint, ...drawn]) as FeatureRecord[]);
  const centres = () => d.result.bodies.map(({ shape }) => centreOfMass(shape)!);
  const seen = centres().map(([x, y, z], i) => (i ? [-y, x, z] : [x, y, z]));
  expect(capture(d, drive(d, quarter))).toEqual(lost);
  if (!lost.length) expect(centres()).toEqual(seen.map(p => p.map(v => expect.closeTo(v, 6))));
});

test('a hole that was drilled through two parts goes with the one on which it was put, and is named', () => {
  const d = new KeptDesign([
    ...part('bed', [0, 0, 0], [200, 60, 10]),
    ...part('table', [10, 0, 10], [70, 40, 12]),
    {
      ...{ id: 'j', type: 'joint', kind: 'slider', comp1: 'bed', comp2: 'table', carries: 'loops' },
      ...{ origin1: [-25, 0, 16], origin2: [-25, 0, 16], n1: [1, 0, 0], align: false },
    },
    { id: 'h', type: 'hole', points: [[21.3, 3, 22]], diameter: 8, through: true },
  ] as FeatureRecord[]);
  expect(capture(d, drive(d, { j: { angle: 0, dist: 27 } }))).toEqual(['Body1: h']);
  expect(d.circles(4, 0)).toEqual(['48.3,3,0']);
});

test.each([
  ['comes too', 'groups', 33, {}],
  ['is named in an older design', true, 18, { ab: expect.stringContaining('is rigidly grouped') }],
])('what is rigidly grouped with a part that is brought along %s', (_, carries, level, said) => {
  const seat = (comp1: string, comp2: string, x: number, z: number, x2: number) => ({
    id: `${comp1}${comp2}`, type: 'joint', kind: 'rigid', comp1, comp2, carries,
    origin1: [x, 0, z], n1: [0, 0, 1], origin2: [x2, 0, 0], n2: [0, 0, -1],
  }); // biome-ignore format: a record
  const d = new KeptDesign([
    ...part('a', [0, 0, 0], [60, 40, 15]),
    ...part('b', [100, 0, 0], [20, 20, 10]),
    ...part('c', [200, 0, 0], [10, 10, 5]),
    ...part('shade', [200, 0, 8], [30, 30, 5]),
    { id: 'g', type: 'rigidgroup', comps: ['c', 'shade'] },
    seat('b', 'c', 100, 10, 200),
    seat('a', 'b', 0, 15, 100),
  ] as FeatureRecord[]);
  expect([d.said, boxes(d).c[0][2], boxes(d).shade[0][2]]).toEqual([said, 25, level]);
});

test('parts that are grouped stay where they are, and follow what is changed before', () => {
  const d = new KeptDesign([
    ...part('base', [0, 0, 0], [60, 60, 10]),
    ...part('post', [100, 0, 0], [20, 20, 30]),
    ...part('loose', [200, 0, 0], [10, 10, 10]),
    {
      ...{ id: 'turn', type: 'joint', kind: 'revolute', comp1: 'base', comp2: 'post', carries: 'groups' },
      ...{ origin1: [0, 0, 10], n1: [0, 0, 1], origin2: [100, 0, 0], n2: [0, 0, -1] },
    },
    { id: 'beside', type: 'move', body: 'loosex', t: [-185, 0, 10], carries: true },
  ] as FeatureRecord[]);
  const before = boxes(d);
  d.features.push({ id: 'g', type: 'rigidgroup', comps: ['loose', 'post'], asPlaced: true } as FeatureRecord);
  d.build();
  expect([d.said, boxes(d)]).toEqual([{}, before]);
  d.set('turn', { driveAngle: 90 });
  expect([d.said, boxes(d).loose[0]]).toEqual([{}, [-5, 10, 10]]);
});

test('a position is captured as it was seen, also where an arm is grouped with its own base', () => {
  const seat = (comp1: string, comp2: string, [z, x]: number[]) => ({
    ...{ id: comp2 + comp1, type: 'joint', kind: 'revolute', comp1, comp2, carries: 'groups' },
    ...{ origin1: [8, 0, z], n1: [0, 0, 1], origin2: [x, 0, 0], n2: [0, 0, -1] },
  });
  const d = new KeptDesign([
    ...part('base', [0, 0, 0], [60, 60, 10]),
    ...part('post', [100, 0, 0], [20, 20, 30]),
    ...part('arm', [200, 0, 0], [50, 10, 10]),
    seat('base', 'post', [10, 100]),
    seat('post', 'arm', [40, 200]),
    { id: 'g', type: 'rigidgroup', comps: ['base', 'arm'], asPlaced: true },
  ] as FeatureRecord[]);
  expect(capture(d, drive(d, { postbase: { angle: 50, dist: 0 } }))).toEqual([]);
});
