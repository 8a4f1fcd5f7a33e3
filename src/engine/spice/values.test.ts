import { expect, test } from 'vitest';
import { supplyVolts } from './circuit';
import { ledModel, regulatorModel } from './models';
import { nextCorner, parseSource, sourceAt } from './sources';
import { fmtEng, megaFor, parseValue } from './values';

// biome-ignore format: a table
test.each([
  ['4k7', 4700], ['2meg2', 2.2e6], ['4R7', 4.7], ['4k7Ω', 4700], ['1M', 0.001], ['1 k', 1000], ['100nF', 1e-7],
  ['82,5k', 82_500], ['5k6 2%', 5600], ['3k9 1/4W', 3900], ['1k8 0603', 1800], ['47n X7R', 4.7e-8], ['330 (metal film)', 330],
  ['0,1u', 1e-7], ['10 uF 25V', 1e-5], ['10u16V', 1e-5], ['10kB', 1e4], ['4k7J', 4700], ['4 k7', 4700], ['9 VDC', 9], ['4,7 Ω', 4.7],
  ['4,700', NaN], ['9O', NaN], ['1/4W', NaN], ['5%', NaN], ['2x10k', NaN], ['3*15', NaN], ['10k + 5k', NaN], ['4k7 * 2', NaN], ['10u +80-20%', 1e-5], ['1,234,567', 1_234_567],
  ['4 700', 4700], ['1 000 000 Ω', 1e6], ['4 700 p 1%', 4.7e-9], ['1 500 V', 1500], ['100 250mW', 100], ['330 0805', 330], ['10 100 ppm', 10],
  ['3V3', 3.3], ['-5V1 2%', -5.1], ['12V5A', 12], ['10µ 16V', 1e-5], ['1F', 1e-15], ['.5', 0.5], ['1e3k', 1e6], ['-5', -5], ['', NaN], ['abc', NaN],
])('%s reads as %d', (text, value) => expect(parseValue(text)).toBe(value));

test.each([
  ['1M', 1e6],
  ['2M2 5%', 2.2e6],
  ['1 MΩ', 1e6],
  ['10Meg', 1e7],
  ['5m', 0.005],
])('a resistor of %s has %d ohms', (text, ohms) => expect(parseValue(megaFor(text))).toBe(ohms));

// biome-ignore format: a table
test.each([
  [4700, 3, '4.7 k'], [999.7, 3, '1 k'], [0, 3, '0 '], [-0.0015, 3, '-1.5 m'], [1.234567, 4, '1.235 '],
  [100, 3, '100 '], [2e12, 3, '2.00e+3 G'], [1.23e-16, 3, '1.23e-16 '],
])('%d to %d digits is "%s"', (x, digits, text) => expect(fmtEng(x, digits)).toBe(text));

test.each([
  ['DC 5 AC 1', { type: 'dc', dc: 5, ac: 1 }],
  ['AC 1', { dc: 0, ac: 1 }],
  ['AC 2 DC 1 000', { dc: 1000, ac: 2 }],
  ['sin(0, 2, 1k)', { type: 'sin', amp: 2, freq: 1000, ac: 2 }],
  ['SIN(2.5 1 1k) AC 0.5', { dc: 2.5, ac: 0.5 }],
  ['SIN(0 volts)', { amp: 1 }],
  ['SQUARE(0 5 1k)', { type: 'pulse', per: 1e-3, pw: 5e-4, tr: 1e-6 }],
  ['PULSE(0 5)', { td: 0, tr: 1e-9, pw: 1e-3, per: 0 }],
])('the source %s', (text, spec) => expect(parseSource(text)).toMatchObject(spec));

test('a pulse repeats with its corners; a single one ends', () => {
  const [train, single] = ['PULSE(1 3 10 2 4 5 20)', 'PULSE(1 3 10 2 4 5)'].map(parseSource);
  expect([0, 11, 15, 18, 25, 31].map(t => sourceAt(train, t))).toEqual([1, 2, 3, 2.5, 1, 2]);
  expect([0, 10, 12, 17, 21, 30].map(t => nextCorner(train, t))).toEqual([10, 12, 17, 21, 30, 32]);
  expect([sourceAt(single, 31), nextCorner(single, 21)]).toEqual([1, Infinity]);
});

test('names and part numbers stand for voltages', () => {
  const names = ['+3V3', '3.3V', '-12V', '−12V', 'vdd', 'AGND', 'VIN'];
  expect(names.map(name => supplyVolts(name, { vcc: 9 }))).toEqual([3.3, 3.3, -12, -12, 9, 0, undefined]);
  const regulators = ['78L12', 'AMS1117-3.3', '1117-18', 'MCP1700-2.5', 'LM317', '9 V', 'LDO'];
  expect(regulators.map(value => regulatorModel(value).v)).toEqual([12, 3.3, 1.8, 2.5, 1.25, 9, 5]);
  expect(ledModel('Warm White').n).toBe(3.1);
});
