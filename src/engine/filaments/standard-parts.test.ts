/*
 * Solves the standard parts and holds the results against figures worked out by hand, each to
 * within a share of its value. What partTest gives per newton is either checked directly or turned
 * into loads by partLoads, with the strength and modulus of a made-up filament. The tests of the
 * Poisson ratio and of the sentence about a filament's figures need no solve.
 */
import { expect, test } from 'vitest';
import type { FilamentEntry } from './catalogue';
import { partTest } from './part-test.job';
import { nuFor, worthOf } from './material';
import { partLoads } from './standard-parts';

const within = (value: number, wanted: number, share: number) =>
  expect(Math.abs(value / wanted - 1)).toBeLessThan(share);

// The section is 10 × 4 = 40 mm², so 40 MPa carries 1600 N; across the layers 20 MPa carries 800
// N, which is 81.58 kg.
test('the pull bar carries strength times area, less across the layers', () => {
  const result = partTest({ part: 'pull', nu: 0.36 });
  const loads = partLoads({ E: 2400, strength: 40, strengthZ: 20 } as FilamentEntry, result);
  within(loads.maxLoadN, 1600, 0.005);
  within(loads.maxLoadAcrossKg!, 81.58, 0.005);
  within(loads.moveMmPerKg, (9.80665 * 60) / (40 * 2400), 0.02);
});

// The beam's gauge starts 8 mm from the held end, where the moment per newton is 72 N·mm; over a
// section modulus of 10 · 5² / 6 that gives 1.728. Bending alone makes C 1638.4, and shear adds
// about 5.
test('beam and hook agree with beam theory', () => {
  const beam = partTest({ part: 'beam', nu: 0.36 });
  within(beam.K, 1.728, 0.02);
  within(beam.C, 1644, 0.02);
  // 27 mm off the leg's middle: bending 27 / 60 and tension 1 / 60, raised by the inner round.
  const { K } = partTest({ part: 'hook', nu: 0.36 });
  expect(K / (28 / 60)).toBeGreaterThan(1);
  expect(K / (28 / 60)).toBeLessThan(1.6);
});

test('the Poisson ratio goes by the longest name that the type begins with', () => {
  // "pps" begins with both PP and PPS, and the longer one must win: 0.36, not 0.42. PEEK matches
  // no name and gets the general 0.38.
  expect(['PETG carbon fibre', 'PC-ABS', 'Nylon 12', 'pps', 'PEEK'].map(nuFor)).toEqual([
    0.4, 0.37, 0.41, 0.36, 0.38,
  ]);
});

test.each<[Partial<FilamentEntry>, string]>([
  [{ type: 'PLA', Ekind: 'bending', src: 'data sheet' }, 'bars: the stiffness was measured in bending'],
  [
    { type: 'PA carbon fibre', src: 'data sheet; bars dried and annealed', strength: 90, strengthZ: 30 },
    'bars: bars dried and annealed; nylon that has drawn moisture is softer and weaker; across its layers it holds 30 MPa, not 90',
  ],
])('a study on %j says what its figures are worth', (entry, words) => {
  expect(worthOf({ full: 'Maker X', ...entry } as FilamentEntry)).toBe(
    `The figures of Maker X are its maker's, for printed test ${words}`,
  );
});
