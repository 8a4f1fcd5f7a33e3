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
  const step = (a: number, b: number) => Math.abs(wood[a] - wood[b]);
  for (let i = 0; i < 512; i += 37) {
    expect(step(512 * i, 512 * i + 511)).toBeLessThan(0.12); // left and right
    expect(step(i, 511 * 512 + i)).toBeLessThan(0.12); // top and bottom
  }
});
