/*
 * Checks the analyses built around the static solver, from heat, buckling and plasticity to
 * fatigue and drop, against closed formulas and known values. Most cases share one bar of 20 × 2 ×
 * 2 cells and a zero load vector, which have to stay unchanged because later tests read them
 * again. Each test sets up constraints, runs one analysis and compares a few numbers from its
 * result. The tolerances differ with how closely the mesh can follow the formula.
 */
import { expect, test } from 'vitest';
import { solveBuckling } from './buckling';
import { solveDrop } from './drop';
import { genEig } from './eigen';
import { fatigueLife } from './fatigue';
import { materialFor } from './materials';
import { sampler } from './mesh/sample';
import { solvePlastic } from './plastic';
import { block, dofsAt, endLoad, nodesAt } from './samples.test-kit';
import { startVector } from './solver/vectors';
import { solveStatic, solveThermalStress } from './static';
import { eig3, strains } from './stress';
import { solveThermal } from './thermal';

const steel = materialFor('Steel');
const bar = block([100, 10, 10], [20, 2, 2]);
const unloaded = new Float64Array(3 * bar.nnode);

test('principal values', () => {
  // The block of 2 and 1 gives 3 and 1, and 5 stands alone; eig3 lists the largest first.
  expect(eig3(2, 1, 0, 2, 0, 5).map(value => +value.toFixed(9))).toEqual([5, 3, 1]);
  // (6 - 2λ)(4 - λ) - 4 = 0 has the roots 2 and 5, and genEig lists the smallest first.
  expect(genEig([[6, -2], [-2, 4]], [[2, 0], [0, 1]]).vals.map(value => +value.toFixed(9))).toEqual([2, 5]); // biome-ignore format: matrices
});

test('a pure shear of γ has the equivalent strain γ / √3', () => {
  // Coordinates come in threes, so only x entries move, by 0.003 times the y that follows them.
  const u = bar.nodes.map((_, i) => (i % 3 ? 0 : 0.003 * bar.nodes[i + 1]));
  expect(strains(bar, steel, u).maxEq).toBeCloseTo(0.003 / Math.sqrt(3), 12);
});

test('heat crosses two materials in a row as through two resistors', () => {
  const ends = [0, 100].flatMap(x => nodesAt(bar, 0, x).map((node): [number, number] => [node, 100 - x]));
  const kscale = Array.from({ length: bar.nel }, (_, e) => (e % 20 < 10 ? 1 : 3));
  const { T, maxFlux } = solveThermal(bar, 0.05, ends, new Float64Array(bar.nnode), null, { kscale });
  // Resistances of 50 / 0.05 = 1000 and 50 / 0.15 = 333.3 pass a flux of 100 / 1333.3 = 0.075. The
  // first half drops 75 of the 100 degrees, which leaves 25 in the middle.
  expect([sampler(bar)(50, 5, 5, T), maxFlux]).toEqual([expect.closeTo(25, 5), expect.closeTo(0.075, 7)]);
});

test.each([
  ['both ends held along its length', [...dofsAt(bar, 0, 0, [0]), ...dofsAt(bar, 0, 100, [0])], [], -252],
  ['one end held', dofsAt(bar, 0, 0), [], 0],
  [
    'an end let go by half its growth',
    [...dofsAt(bar, 0, 0, [0]), ...dofsAt(bar, 0, 100, [0])],
    dofsAt(bar, 0, 100, [0]),
    -126,
  ],
])('a bar heated by 100 °C with %s', (_, fixed, moved, stress) => {
  // Free growth is 0.12 mm, since 252 MPa / 210 000 MPa over 100 mm is 0.0012 · 100. Letting go
  // 0.06 mm halves the stress to 126.
  const prescribed = moved.map((dof): [number, number] => [dof, 0.06]);
  const { sNode } = solveThermalStress(
    bar,
    steel,
    fixed,
    unloaded,
    new Float64Array(bar.nnode).fill(120),
    20,
    { prescribed },
  );
  expect(sampler(bar)(50, 5, 5, sNode, 6)[0]).toBeCloseTo(stress, 2);
});

test('tension buckles only when reversed, and a blade bent over its edge tips either way', () => {
  // The load is 1000 N, so lambda reads as kN.
  const factor = (mesh: typeof bar, axis: number) => {
    const fixed = dofsAt(mesh, 0, 0);
    return solveBuckling(
      mesh,
      steel,
      fixed,
      solveStatic(mesh, steel, fixed, endLoad(mesh, 100, axis, 1000), { tol: 1e-8 }).u,
    );
  };
  // Euler's π² E I / (4 L²) with I = 833 mm⁴ gives about 43.2 kN in compression; under tension the
  // factor is negative.
  expect(factor(bar, 0).lambda).toBeLessThan(-40);
  // Prandtl: 4.013 √(E I · G J) / L² is 1.48 kN, and a little more for a blade this short.
  const { lambda, converged } = factor(block([100, 2, 20], [150, 3, 30]), 2);
  expect([converged, lambda > 1.48, lambda < 2.1]).toEqual([true, true, true]);
});

test('the tangent is the derivative of the internal forces', () => {
  const check = startVector(unloaded.length, 3).map(value => 0.01 * value);
  const { tangentErr, yielded } = solvePlastic(bar, steel, dofsAt(bar, 0, 0), unloaded, { check });
  // Unless enough has yielded, the comparison below would test little more than the elastic
  // stiffness.
  expect(yielded).toBeGreaterThan(20);
  expect(tangentErr).toBeLessThan(1e-6);
});

test('a bar that is stretched past yield carries the hardened stress', () => {
  const pulled = dofsAt(bar, 0, 100, [0]);
  // Each of three faces is held only along its own normal, so the bar can thin freely and the
  // stress stays uniaxial.
  const fixed = [...dofsAt(bar, 0, 0, [0]), ...dofsAt(bar, 1, 0, [1]), ...dofsAt(bar, 2, 0, [2]), ...pulled];
  const solved = solvePlastic(bar, steel, fixed, unloaded, { prescribed: pulled.map(dof => [dof, 1.876]) });
  // All 20 · 2 · 2 = 80 elements yield.
  expect(solved).toMatchObject({ converged: true, yieldedElems: 80, maxVM: expect.closeTo(250, 0) });
  // Plastic strain is the total, 1.876 / 100, less the elastic part, 250 / 210 000 = 0.00119.
  expect(solved.maxPlastic).toBeCloseTo(0.01876 - 250 / 210_000, 4);
  // Hardening as steep as the steel itself strains nothing for good, but the yield stress is passed all the same.
  const options = { Et: steel.E, prescribed: pulled.map((dof): [number, number] => [dof, 1.876]) };
  const steep = solvePlastic(bar, steel, fixed, unloaded, options);
  expect(steep).toMatchObject({ yieldedElems: 80, maxPlastic: 0 });
});

test.each([
  ['Steel', 200, 'reversed', 47_537],
  ['Steel', 100, 'reversed', 1e12],
  ['Aluminum', 150, 'reversed', 1.36e6],
  // Goodman makes 200 of an amplitude and a mean of 131.03; a compressive mean costs nothing.
  ['Steel', 262.069, 'zerobased', 47_537],
  ['Steel', -250, 'zerobased', 1e12],
  ['Steel', 800, 'zerobased', 1],
])('%s at %f MPa, %s, lasts %i cycles', (name, stress, loading, cycles) => {
  // For a stress along one axis the outer principal values are that stress and 0: -250 gives p1 =
  // 0 and p3 = -250.
  const [p1, p3] = [Math.max, Math.min].map(pick => Float64Array.of(pick(0, stress)));
  const { minLife } = fatigueLife(Float64Array.of(stress, 0, 0, 0, 0, 0), p1, p3, materialFor(name), {
    loading,
  });
  // The error is relative because the expected lives run from 1 to 1e12.
  expect(Math.abs(minLife / cycles - 1)).toBeLessThan(0.003);
});

test.each([-1, 1] as const)('a bar dropped on its end towards %i meets ρ·c·v for 2 L / c', dir => {
  const mesh = block([10, 10, 100], [5, 5, 50]);
  // A layer has 5 · 5 = 25 elements, so the probe is the middle one, 12, of layer 25 of 50, about
  // halfway up the bar.
  const { peakVM, contactTime, rebound, impactSpeed, hist } = solveDrop(mesh, steel, {
    dir,
    probe: 25 * 25 + 12,
  });
  expect(impactSpeed).toBeCloseTo(4429, 0);
  // The wave formula gives 179.8 MPa; the upper bound leaves about 14 % for overshoot at the
  // front.
  expect(peakVM).toBeGreaterThan(179.8);
  expect(peakVM).toBeLessThan(205);
  expect(Math.abs(contactTime! - 38.7e-6)).toBeLessThan(1.5e-6);
  expect(rebound).toBeGreaterThan(0.9 * impactSpeed);
  // The front passes mid-length at about 9.7 µs and its reflection returns at about 29 µs. At 19
  // µs the probe therefore carries the full compression, negative for both directions.
  expect(Math.abs(hist!.find(([time]) => time > 19e-6)![1] + 179.8)).toBeLessThan(12);
});
