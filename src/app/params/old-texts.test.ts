import { expect, test } from 'vitest';
import { asBefore, readOldTexts } from './old-texts';

test.each([
  ['w + 3 in', '(w + 3) in'],
  ['8mm + 2 in', '(8 + 2) in'],
  ['2-1/4"', '(2-1/4)"'],
  ['w/2 in', '(w/2) in'],
  ['5mm*3mm', '5*3'],
  ['3cm + 2mm', '? 3cm + 2mm'],
  ['2 1/4', '? 2 1/4'],
])('"%s" of an older file is "%s"', (text, now) => {
  expect(asBefore(text)).toBe(now);
  expect(asBefore(now)).toBe(now);
});

test.each([
  '40', 'w + 3', '2+3in', '(w + 3) in', 'w in', 'width/2 mm', '10mm + 5', '2,5', '5,000', 'w/20mm + 1', 'nonsense+', '', '90 degrees',
])('"%s" stays as it is', text => expect(asBefore(text)).toBe(text)); // biome-ignore format: a list

test('every text of a design is kept, once', () => {
  const text = 'w + 3 in';
  const design = () => ({
    params: { a: { expr: text }, n: { expr: 4 } },
    features: [
      { type: 'plane', exprs: { offset: text } },
      { type: 'sketch', constraints: [{ expr: text }, {}] },
    ],
    config: {
      rows: [{ values: { 'param:a': text, 'visible:b': text } }],
      rules: [{ ifKey: 'param:a', val: text, thenKey: 'appearance:b', thenVal: text }],
    },
  });
  const old = design();
  readOldTexts(old);
  expect(JSON.stringify(old).split('"(w + 3) in"')).toHaveLength(6);
  const today = { ...design(), reading: 2 };
  readOldTexts(today);
  expect(today).toEqual({ ...design(), reading: 2 });
});
