import { expect, test } from 'vitest';
import { type Dice, dice } from '../../base/dice.test-kit';
import { evaluate } from '../../base/expr';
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

/** A text of before and what it gave: the unit at its end covered the rest, in which "mm" said nothing. */
function made(one: Dice['pick']): [text: string, value: number] {
  function part(depth: number): [string, number] {
    const kind = one(depth ? ['sum', 'product', 'value'] : ['value']);
    if (kind === 'value') {
      const [text, value] = one<[string, number]>([['w', 40], ['r', 2.5], ['3', 3], ['1,5', 1.5], ['0.25', 0.25]]); // biome-ignore format: a list
      return [text + one(['', '', ' mm']), value];
    }
    const [[a, x], [b, y]] = [part(depth - 1), part(depth - 1)];
    const sign = one(kind === 'sum' ? ['+', '-'] : ['*', '/']);
    const value = { '+': x + y, '-': x - y, '*': x * y, '/': x / y }[sign]!;
    return [`(${a}) ${sign} (${b})`.replace(/\((w|r|[\d.,]+)( mm)?\)/g, '$1$2'), value];
  }
  const [[text, value], [unit, size]] = [part(2), one<[string, number]>([['', 1], [' mm', 1], [' cm', 10], [' in', 25.4], [' "', 25.4]])]; // biome-ignore format: pairs
  return [text.replace(/ mm$/, '') + unit, value * size];
}

test('whatever an older file holds goes on giving its value', () => {
  const params = { w: { expr: '40' }, r: { expr: '2.5' } };
  const { pick } = dice(41);
  for (let n = 0; n < 4000; n++) {
    const [text, value] = made(pick);
    if (!Number.isFinite(value)) continue;
    const now = asBefore(text);
    expect([text, now, evaluate(now, params).value]).toEqual([text, now, expect.closeTo(value, 6)]);
  }
});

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
  const today = { ...design(), reading: 3 };
  readOldTexts(today);
  expect(today).toEqual({ ...design(), reading: 3 });
});

test('what a parameter took for a number goes on being that number', () => {
  const design = {
    reading: 2,
    params: { w: { expr: '3 in' }, tilt: { expr: '35 deg' }, turn: { expr: '35 deg', unit: 'deg' } },
    features: [{ type: 'plane', exprs: { offset: '2 in' } }],
    config: { rows: [{ values: { 'param:tilt': '1,5 s', 'param:turn': '20°', 'visible:b': '3 s' } }] },
  };
  const { params, config, features } = structuredClone(design);
  params.tilt.expr = '35';
  config.rows[0].values['param:tilt'] = '1500';
  readOldTexts(design);
  expect(design).toEqual({ reading: 2, params, features, config });
});
