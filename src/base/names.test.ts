import { expect, test } from 'vitest';
import { freeName, holdsText, nameOrNext } from './names';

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

test.each([
  ['Pin Header 1×2', '1x2', true],
  ['Pin Header 2×5', 'header 2X5', true],
  ['Größe Ölwanne', 'e olwanne ', true],
  ['Pin Header 1×2', '1x3', false],
  ['Pin Header 1×2', 'header pin', false],
  ['Anything', ' ', true],
])('%s is found by "%s": %s', (text, typed, found) => {
  expect(holdsText(text, typed)).toBe(found);
});
