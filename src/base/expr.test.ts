import { expect, test } from 'vitest';
import type { NamedValues } from './expr';
import { readLength } from './typed-number';
import { showLength } from './units';

const names: NamedValues = {
  width: { expr: '40' },
  w: { expr: '20 mm' },
  margin: { expr: '5' },
  w2in: { expr: '7' },
  inch: { expr: '1in' },
  a: { expr: 'b+1' },
  b: { expr: 'a' },
  d1: { expr: 'd1*d1*d1*d1*d1*d1*d1*d1' },
};

test.each<[string, number]>([
  ['10in', 254],
  ['1 cm', 10],
  ['12mm', 12],
  ['2"', 50.8],
  ['2+3in', 127],
  ['10mm+5mm', 15],
  ['2,5', 2.5],
  ['010', 10],
  ['.5+2.', 2.5],
  ['(1+2)*3', 9],
  ['2**3**2', 512],
  ['2**-1', 0.5],
  ['7-2-1', 4],
  ['24/4/2', 3],
  ['width/2', 20],
  ['w + 5 mm', 25],
  ['margin', 5],
  ['w2in', 7],
  ['inch*2', 50.8],
])('"%s" is %d', (text, value) => {
  expect(readLength(text, 'mm', names)).toBeCloseTo(value, 9);
});

test.each([
  '', ' ', '6//2', '90deg', '1e3', 'abc', '2 3', '1.2.3', '10MM', '(2', '2)', 'mm', '1/0', 'a', 'd1',
  'toString', '__proto__', 'alert(1)', '('.repeat(1e5),
])('"%.20s" is no number', text => {
  expect(readLength(text, 'mm', names)).toBeNaN();
}); // biome-ignore format: a list

test('parameters that build on each other many times over are worked out once each', () => {
  const chain: NamedValues = { p0: { expr: '1' } };
  for (let i = 1; i <= 60; i++) chain['p' + i] = { expr: `p${i - 1}+p${i - 1}` };
  expect(readLength('p60', 'mm', chain)).toBe(2 ** 60);
});

test('a bare length is in the active unit, one with a unit or a parameter is not', () => {
  expect(readLength('2', 'in')).toBeCloseTo(50.8);
  expect(readLength('10mm', 'in')).toBe(10);
  expect(readLength('width/2', 'in', names)).toBe(20);
  expect(readLength('2', undefined)).toBe(2);
  expect(showLength(10, 'in')).toBe('0.394');
  expect(showLength(2.5, 'mm')).toBe('2.5');
  expect(showLength(-0.001, 'mm')).toBe('0');
});
