import { expect, test } from 'vitest';
import { block, dofsAt, nodesAt } from './samples.test-kit';
import { type ShapeOptions, solveShapeOpt } from './shape-opt';

/** A slab held along the wall x = 0, with a load down at some height of its free end. */
function cantilever(height: number, options: ShapeOptions) {
  const mesh = block([20, 2, 40], [20, 2, 40]);
  const F = new Float64Array(3 * mesh.nnode);
  for (const node of nodesAt(mesh, 0, 20)) if (mesh.nodes[3 * node + 2] === height) F[3 * node + 2] = -1;
  const found = solveShapeOpt(mesh, { E: 210_000, nu: 0.3 }, dofsAt(mesh, 0, 0), F, options);
  return { ...found, at: (x: number, z: number) => found.density[z * 40 + x] };
}

test("a fifth of the slab becomes Michell's two bars at 45°", () => {
  const { at, history, solidCompliance, compliance, massFraction } = cantilever(20, { target: 0.2 });
  expect(history[0] / solidCompliance).toBeCloseTo(111.2, 0);
  expect(compliance / solidCompliance).toBeGreaterThan(3);
  expect(compliance / solidCompliance).toBeLessThan(3.6);
  expect(massFraction).toBeCloseTo(0.2, 3);
  for (const x of [5, 10, 15]) expect(Math.min(at(x, x + 1), at(x, 38 - x))).toBeGreaterThan(0.8);
  expect(Math.max(at(5, 20), at(18, 3), at(18, 36))).toBeLessThan(0.01);
});

test('kept elements stay, symmetry holds under a lopsided load, and a run can be stopped', () => {
  const keep = new Uint8Array(1600);
  keep[19] = 1;
  const { at, iterations, converged } = cantilever(10, {
    keep,
    symmetry: { z: true },
    progress: pass => pass === 5,
  });
  expect([at(19, 0), iterations, converged]).toEqual([1, 6, false]);
  for (const z of [3, 8, 13]) expect(at(8, z)).toBeCloseTo(at(8, 39 - z), 9);
});
