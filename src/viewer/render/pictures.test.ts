// Painted by rule, so that a stored scene looks the same on every computer.
import { expect, test } from 'vitest';
import { paintEnvironment } from './environments';
import { paint, randoms } from './textures';

test('surroundings: the lamp overhead lights the first row, the ground the last', () => {
  const room = paintEnvironment('Grey Room');
  expect(room[0]).toBeCloseTo(4.512, 3);
  expect([...room.slice(-4)].map(x => +x.toFixed(2))).toEqual([0.25, 0.25, 0.26, 1]);
  expect(paintEnvironment('constructor')).toEqual(paintEnvironment('Photobooth'));
});

test('textures repeat without a seam', () => {
  expect(randoms(7)()).toBeCloseTo(0.238781, 6);
  const wood = paint('wood');
  const meanStep = (one: (i: number) => number, other: (i: number) => number) =>
    Array.from({ length: 1024 }, (_, i) => Math.abs(wood[one(i)] - wood[other(i)])).reduce((a, b) => a + b) /
    1024;
  const [column, row] = [
    (x: number) => (y: number) => 1024 * y + x,
    (y: number) => (x: number) => 1024 * y + x,
  ];
  expect(meanStep(column(0), column(1023))).toBeLessThan(0.01);
  expect(meanStep(row(0), row(1023))).toBeLessThan(2 * meanStep(row(0), row(1)) + 0.02);
});
