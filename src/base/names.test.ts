import { expect, test } from 'vitest';
import { freeName, nameOrNext } from './names';

const named = (...names: string[]) => names.map(name => ({ name }));

test.each([
  [named(), 'Sketch1'],
  [named('Sketch1', 'Sketch3'), 'Sketch4'],
  [named('Base', 'sketch3 '), 'Sketch4'],
  [named('Base'), 'Sketch2'],
])('after %j comes %s', (others, name) => {
  expect(freeName('Sketch', others)).toBe(name);
});

test('the second copy gets a number', () => {
  expect([nameOrNext('A copy', named('A')), nameOrNext('A copy', named('A', 'A copy'))]).toEqual([
    'A copy',
    'A copy 2',
  ]);
});
