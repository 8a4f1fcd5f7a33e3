import { expect, test } from 'vitest';
import type { NamedValues } from './expr';
import { ANGLE, keptText, LENGTH, type NumberKind, readNumber, shownText } from './typed-number';

const params: NamedValues = {
  w: { expr: '40' },
  rod: { expr: '1in' },
  loop: { expr: 'loop' },
  R8: { expr: '9' },
};
const ACROSS: NumberKind = { ...LENGTH, round: 'diameter' };
const AROUND: NumberKind = { ...LENGTH, round: 'radius' };
const COUNT: NumberKind = { whole: true, least: 1, most: 500_000 };
const DELAY: NumberKind = { unit: 'ms', whole: true, least: 0 };
const RUN: NumberKind = { unit: 'ft', commas: 'thousands' };
const LOAD: NumberKind = { unit: 'VA', commas: 'thousands' };

/** A number where the text is taken, else what has to be said about it. */
type Case = [kind: NumberKind, text: string, result: number | string, unit?: string];

// biome-ignore format: a table
const CASES: Case[] = [
  [LENGTH, '25,5', 25.5], [LENGTH, '0,125', 0.125], [LENGTH, '5,000', 5], [LENGTH, '1,250.5', 1250.5],
  [LENGTH, '1.250,5', 1250.5], [LENGTH, '1,25,5', '"1,25,5" is no number'], [LENGTH, ' −4 ', -4],
  [LENGTH, '7mm+3cm', 37], [LENGTH, '200 mm - 3 in', 123.8], [LENGTH, '2+3in', 127], [LENGTH, '3 in+2', 127, 'in'], [LENGTH, '3 in+2', '2 needs a unit of its own here'], [LENGTH, '3 mm+2', 5],
  [LENGTH, '(2+3)in', 127], [LENGTH, '1/2 in', 12.7], [LENGTH, '3in/4*2', 38.1], [LENGTH, '12 1/2', 12.5],
  [LENGTH, '2 3/4"', 69.85], [LENGTH, '2 inch', 50.8], [LENGTH, '1 ft - 2 in', 254],
  [LENGTH, '2 cm + 1 in + 3', '3 needs a unit of its own here'],
  [LENGTH, '2-1/4"', '2-1/4" can mean two things: write 2 1/4 in or 2 - 1/4 in'], [LENGTH, '2 - 1/4"', 44.45],
  [LENGTH, '2-1/4', 1.75], [LENGTH, '2-1/4', '2-1/4 in can mean two things: write 2 1/4 in or 2 - 1/4 in', 'in'], [LENGTH, '3', 76.2, 'in'], [LENGTH, '3 mm', 3, 'in'],
  [LENGTH, 'w + 2 in', 90.8], [LENGTH, '(w + 2) in', 1066.8], [LENGTH, 'w/2', 20, 'in'], [LENGTH, 'w/2 mm', 20],
  [LENGTH, 'rod*2', 50.8], [LENGTH, 'w - 1', 14.6, 'in'], [LENGTH, 'w/2 in', 'This gives a plain number, not a length'],
  [LENGTH, '90 deg', 'This needs a length'], [LENGTH, 'wide', 'There is no parameter "wide"'],
  [LENGTH, 'loop', 'The parameter "loop" has no value'], [LENGTH, '9O', '"O" is no unit'],
  [LENGTH, '30MM', 'The unit "MM" is written "mm"'], [LENGTH, 'ø8', '"ø" does not belong in a number'],
  [LENGTH, '5/0', 'This divides by zero'], [LENGTH, '', 'Type a number'], [LENGTH, '3+', 'A value is missing at the end'],
  [LENGTH, '5mm*2cm', 'Two values with units are multiplied'], [LENGTH, '(3', 'A bracket is open'],
  [ACROSS, 'ø7,4', 7.4], [ACROSS, 'Ø 1/2 in', 12.7], [ACROSS, 'R6', 12], [ACROSS, 'r 1 1/2 in', 76.2], [ACROSS, 'R3+1', 8],
  [ACROSS, 'øw', 40], [ACROSS, 'R8', 9], [ACROSS, 'rod', 25.4], [ACROSS, 'ø', '"ø" does not belong in a number'],
  [AROUND, 'R6', 6], [AROUND, 'ø7', 3.5], [AROUND, '⌀3', 38.1, 'in'], [AROUND, 'R2-1/4', '2-1/4 in can mean two things: write 2 1/4 in or 2 - 1/4 in', 'in'],
  [{ ...LENGTH, above: 0 }, '0', 'This has to be more than 0 in', 'in'],
  [{ ...LENGTH, least: 25.4 }, '0,5', 'This has to be at least 1 in', 'in'],
  [{ ...LENGTH, fixed: true }, '3', 3, 'in'], [{ unit: 'in' }, '3'  , 3], [{ unit: 'in' }, '60 cm - 1 in', 22.6220472441],
  [{ unit: 'in' }, 'rod', 1], [{ unit: 'in' }, 'w + 10.8', 2],
  [ANGLE, '45 deg', 45], [ANGLE, '12,500°', 12.5], [ANGLE, '45 mm', 'This needs an angle'],
  [COUNT, '10,000', 10_000], [COUNT, '12,5', 'This has to be a whole number'], [COUNT, '100mm/20mm + 1', 6],
  [COUNT, 'w/20mm + 1', 3], [COUNT, 'w/1in*0 + 4', 4], [COUNT, '6 mm', 'This is a number without a unit'],
  [COUNT, '0', 'This has to be at least 1'], [COUNT, '1e6', '"e6" is no unit'],
  [DELAY, '7,000', 7000], [DELAY, '3 s', 3000], [DELAY, '2,5 s', 2500], [DELAY, 'T#3s', 3000], [DELAY, 'T#1m30s', 90_000],
  [DELAY, '1 s + 250', '250 needs a unit of its own here'], [DELAY, '1 s + 250 ms', 1250], [DELAY, '-3', 'This has to be at least 0 ms'],
  [RUN, '420 ft', 420], [RUN, '1,300', 1300], [RUN, '350 FT', 350], [RUN, '100 m', 328.083989501],
  [LOAD, '1.8 kVA', 1800], [LOAD, '1,5', 1.5], [LOAD, '2,400 VA', 2400], [LOAD, '3 kW', 'This is a value in VA'],
  [{ unit: 'A' }, '25 A', 25], [{ unit: 'A' }, '1,500', '1,500 can mean two things: write 1.5 or 1500'],
  [{ unit: '%' }, '50 %', 50], [{ unit: '°F' }, '35 °C', 95], [{ unit: '°F' }, '97,5', 97.5],
  [{ unit: 'ft', empty: 0, above: 0 }, ' ', 0], [{ unit: '×', lengths: true }, '1 in', 25.4], [{ unit: '×', lengths: true }, '2 ×', 2],
  [{ above: 0, zero: 5 }, '0', 5], [{ above: 0, zero: 5 }, '', 5], [{ zero: 5 }, '0.5', 0.5],
];

test.each(CASES)('%j: "%s" is %s', (kind, text, result, unit = 'mm') => {
  const { value, problem } = readNumber(text, kind, { unit, params });
  expect(problem ?? Number(value.toPrecision(12))).toEqual(result);
});

test.each([
  [ACROSS, 'R 3 + w', '(3 + w) * 2'],
  [AROUND, 'øw/4', '(w/4) * 0.5'],
  [ACROSS, 'ø w+1,5', 'w+1.5'],
  [ACROSS, 'R8', 'R8'],
])('%j: "%s" is kept as "%s", which gives the same', (kind, text, kept) => {
  expect(keptText(text, kind, { params })).toBe(kept);
  expect(readNumber(kept, LENGTH, { params }).value).toBe(readNumber(text, kind, { params }).value);
});

test.each([
  ['w + 1', 'w + 1 in'],
  ['2,5-w/2', '2.5 in-w/2'],
  ['(w + 1/2)/2 + 3*(1 + 1)', '(w + 1/2 in)/2 + 3*(1 + 1) in'],
  ['-(n*2 - 1 1/4)', '-(n*2 - 1 1/4 in)'],
  ['w*(n + 1)', 'w*(n + 1)'], // a count, as far as anybody can tell
  ['(w - 1/2)/(n + 1)', '(w - 1/2 in)/(n + 1)'],
  ['w/2', 'w/2'],
  ['w + 1 mm', 'w + 1 mm'],
])('in a design in inches "%s" is kept as "%s", and read there as it is anywhere', (text, kept) => {
  const names = { w: { expr: '2' }, n: { expr: '3' } };
  const inches = { unit: 'in', params: names };
  expect(keptText(text, LENGTH, inches)).toBe(kept);
  const { value } = readNumber(kept, LENGTH, { params: names });
  expect([text, kept].map(one => readNumber(one, LENGTH, inches).value)).toEqual([value, value]);
  // An older text without units is in millimetres, and goes on meaning that when it is edited.
  const old = readNumber(text, LENGTH, { params: names }).value;
  expect(readNumber(shownText(text, LENGTH, inches), LENGTH, inches).value).toBe(old);
});

test('a number that was kept in millimetres says so in a design in inches', () => {
  expect(['30', '2 in'].map(kept => shownText(kept, LENGTH, { unit: 'in' }))).toEqual(['30 mm', '2 in']);
});
