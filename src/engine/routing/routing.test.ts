/*
 * Checks the routes both as built bodies and as table lookups. The first tests build a route
 * through the kernel and compare its length, volume and smallest bend with values worked out by
 * hand. The later ones call the fill, size, colour and length functions directly and need no
 * geometry.
 */
import { beforeAll, expect, test } from 'vitest';
import { built } from '../kernel/features/built.test-kit';
import { loadKernel } from '../kernel/occt/node';
import { conduitFill, ftIn, routeSpec, wireColor } from '.';

beforeAll(loadKernel);

/**
 * Features in `before` are built ahead of the route, which can then name them by id, as `path:
 * 's'` does. The route is expected to be the first body.
 */
const route = (fields: object, ...before: object[]) => {
  const { bodies, volumes, warning } = built(...before, { id: 'r', type: 'route', ...fields });
  return { ...bodies[0].route!, name: bodies[0].name, volume: volumes[0], warning };
};
const near = (value: number, digits = 2) => expect.closeTo(value, digits);
const sketch = (entity: object) => ({
  id: 's',
  type: 'sketch',
  plane: 'XZ',
  entities: [{ id: 'e', ...entity }],
  constraints: [],
});

test('a wire is as long as its rounded way', () => {
  // The repeated point is dropped and the one at 50 makes no corner. One right angle of radius 20
  // remains: 200 - 2 * 20 + 20 * π / 2 = 191.416.
  const pts = [[0, 0, 0], [50, 0, 0], [100, 0, 0], [100, 0, 0], [100, 100, 0]]; // biome-ignore format: points
  expect(route({ pts, bend: 20, wireNo: 'L1' })).toMatchObject({
    name: '14 AWG THHN L1',
    length: near(191.416, 3),
    minBend: 20,
    volume: near((191.416 * Math.PI * 2.8194 ** 2) / 4, 1),
    wires: [{ wire: 'L1' }],
  });
});

test('bends shrink to fit a short leg, as far as the section allows', () => {
  // The middle leg of 20 is shared by two corners, so the first gets 10 of it, and 0.999 * 10
  // gives 9.99.
  const pts = [[0, 0, 0], [100, 0, 0], [100, 20, 0], [100, 20, 100]]; // biome-ignore format: points
  expect(route({ pts, bend: 50 })).toMatchObject({ bend: 50, minBend: near(9.99) });
  expect(() => route({ pts, kind: 'cable', od: 30 })).toThrow('too tight for Cable Ø30 mm');
});

test('a conduit is a tube along lines and along an arc', () => {
  const conduit = { kind: 'conduit', size: '3/4"', path: 's' };
  // The area of the tube's wall: the outer circle of 0.922 in less the bore of 0.533 square
  // inches.
  const wall = (Math.PI * 23.4188 ** 2) / 4 - 343.87;
  const arc = route(conduit, sketch({ t: 'arc', c: [0, 0], r: 200, a0: 0, a1: Math.PI / 2 }));
  expect([arc.length, arc.minBend, arc.volume / arc.length]).toEqual([
    near(100 * Math.PI),
    null,
    near(wall, 1),
  ]);
  // Three corners are rounded at 114.3 mm, each saving r * (2 - π / 2); the fourth is where the
  // way starts and ends.
  const ring = route(conduit, sketch({ t: 'rect', a: [0, 0], b: [600, 400] }));
  expect(ring).toMatchObject({ length: near(2000 - 3 * 114.3 * (2 - Math.PI / 2)), warning: '' });
  expect(ring.volume / ring.length / wall).toBeCloseTo(1, 1);
});

// Gauge 99 is not in the table, so that row counts one wire and gets the limit of 53.
test.each([
  ['3/4"', ['14', '99'], 1.8, 53, true],
  ['3/4"', ['14', '14', '14'], 5.5, 40, true],
  ['1-1/2"', ['4/0', '4/0'], 31.8, 31, false],
  ['1-1/2"', ['4/0', '4/0', '4/0'], 47.7, 40, false],
])('EMT %s with %j is %d per cent full', (size, gauges, pct, limitPct, ok) => {
  const wires = gauges.map(awg => ({ wire: '1', awg }));
  expect(conduitFill({ kind: 'conduit', size, wires })).toMatchObject({ pct: near(pct, 1), limitPct, ok });
});

test('sizes, colours and lengths read as the trade has them', () => {
  expect(routeSpec({ kind: 'conduit', size: '3/4"' })).toMatchObject({
    id: near(20.9244, 4),
    bend: near(114.3),
  });
  expect(routeSpec({ size: '18' }).label).toBe('18 AWG TFFN');
  // `T3` stays black despite its gauge of 14, and `1/0` is no number, so it fails the comparison
  // with 16.
  const colours = [
    ['14', 'pe'],
    ['14', 'T3'],
    ['16', '101'],
    ['18', ''],
    ['1/0', ''],
  ].map(([size, no]) => wireColor(size, no));
  expect(colours).toEqual([0x2e9e44, 0x1d1d1d, 0xd02828, 0x1d1d1d, 0x1d1d1d]);
  expect([1000, 304.7, 0].map(ftIn)).toEqual([`3' 3.4"`, `1' 0.0"`, `0' 0.0"`]);
});
