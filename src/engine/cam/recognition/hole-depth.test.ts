import { beforeAll, expect, test } from 'vitest';
import { holeRows } from '../../drawing/tables';
import { block, built } from '../../kernel/features/built.test-kit';
import { loadKernel } from '../../kernel/occt/node';
import { contextOf, machined } from '../parts.test-kit';

beforeAll(loadKernel);

const hole = (z: number, diameter: number, more: object) => ({
  ...{ id: `h${diameter}`, type: 'hole', points: [[15, 15, z]], n: [0, 0, 1], diameter, depth: 4 },
  ...more,
});
const wall = (thickness: number, z = 0) => block(`w${z}`, [0, 0], [30, 30], thickness, z);

const rim = { edges: [[11.6, 15, 30]] };

test.each<[string, object, object[], string[]]>([
  ['countersunk', { csink: { d: 18 } }, [], ['12']],
  ['chamfered', {}, [{ id: 'c', type: 'chamfer', distance: 1, ...rim }], ['12']],
  ['rounded', {}, [{ id: 'r', type: 'fillet', radius: 2, ...rim }], ['12']],
  ['countersunk from below', { points: [[15, 15, 0]], n: [0, 0, -1], csink: { d: 18 } }, [], ['12']],
  ['counterbored', { cbore: { d: 11, depth: 5 } }, [], ['5', '7']],
  [
    'in line with one from below',
    {},
    [{ id: 'l', type: 'hole', points: [[15, 15, 0]], n: [0, 0, -1], diameter: 6.8, depth: 9 }],
    ['12', '9'],
  ],
])('the depth of a blind hole that is %s', (_, form, after, depths) => {
  const ctx = contextOf(...built(wall(30), hole(30, 6.8, { depth: 12, ...form }), ...after).shapes);
  expect(
    holeRows(ctx.holes(), [0, 0], 'mm')
      .slice(1)
      .map(row => row[4]),
  ).toEqual(depths);
});

const sink = (d: number) => ({ csink: { d }, through: true });

test.each<[string, number, object[], string[]]>([
  ['a countersink that goes right through', 2, [hole(2, 5.5, sink(11.2))], ['Ø7.2 THRU']],
  ['one from below', 2, [hole(0, 5.5, { ...sink(11.2), n: [0, 0, -1] })], ['Ø7.2 THRU']],
  ['one that leaves hardly any wall', 2, [hole(2, 8, sink(11.9))], ['Ø8 THRU']],
  ['one in the floor of a pocket', 6, [hole(6, 20, {}), hole(2, 5.5, sink(11.2))], ['Ø20 4', 'Ø7.2 THRU']],
  [
    'one above a bore in another wall',
    2,
    [hole(2, 5.5, sink(11.2)), wall(3, -9), hole(-6, 4.2, {})],
    ['Ø7.2 2', 'Ø4.2 THRU'],
  ],
  [
    'one above a recess',
    3,
    [hole(0, 10, { n: [0, 0, -1], depth: 1.2 }), hole(3, 5.5, sink(11.2))],
    ['Ø10 1.2', 'Ø7.6 THRU'],
  ],
  ['a pointed recess', 6, [hole(6, 1, { csink: { d: 6 }, depth: 1 })], []],
  ['one that was closed from below', 2, [hole(2, 5.5, sink(11.2)), { ...wall(3, -3), op: 'join' }], []],
  ['the point of a drill that comes out', 5, [hole(5, 8, { drillpoint: 'angle' })], ['Ø8 4']],
])('what the hole table says of a sheet with %s', (_, thickness, holes, rows) => {
  const ctx = contextOf(...built(wall(thickness), ...holes).shapes);
  const found = holeRows(ctx.holes(), [0, 0], 'mm').slice(1);
  expect(found.map(([, , , size, depth]) => `${size} ${depth}`)).toEqual(rows);
});

test('a countersink that goes right through gets no thread, and no probe measures it', () => {
  const [MILL, TAP, PROBE] = [45, 56, 58];
  const sheet = (d: number) => contextOf(...built(wall(2), hole(2, 5.5, sink(d))).shapes);
  expect(machined(sheet(11.2), 'drill', TAP, { cycle: 'tap' }).error).toContain('Ø7.2 mm (conical)');
  expect(machined(sheet(11.2), 'thread', MILL, { threadDia: 8 }).error).toContain('Nothing to cut');
  expect(machined(sheet(17.5), 'probegeom', PROBE).error).toContain('No bore big enough');
});
