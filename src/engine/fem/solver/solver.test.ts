/*
 * Runs the static solve from end to end on small block meshes and compares what comes out with
 * hand formulas, reference deflections and iteration limits. The cases go through solveStatic,
 * which builds the constrained system, turns prescribed displacements into a load and hands the
 * rest to the multigrid solver. Later cases cover how the solve reports and stops, and meshes
 * whose constraints do not hold them. Only the material is shared, so the tests can run in any
 * order.
 */
import { expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import { materialFor } from '../materials';
import { voxelize } from '../mesh/voxelize';
import { block, boxBody, dofsAt, endLoad, nodesAt } from '../samples.test-kit';
import { solveStatic } from '../static';
import { reactions } from '../stress';
import { system } from './system';

const steel = materialFor('Steel');

function cantilever(size: Vec3, cells: Vec3, force: number) {
  const mesh = block(size, cells);
  const solved = solveStatic(mesh, steel, dofsAt(mesh, 0, 0), endLoad(mesh, size[0], 2, -force));
  return { ...solved, sinks: nodesAt(mesh, 0, size[0]).map(node => solved.u[3 * node + 2]) };
}

test('a cube stretched by a thousandth answers with E · A · ε, from reactions alone', () => {
  const [mesh, mat] = [block([10, 10, 10], [3, 4, 5]), { E: 210_000, nu: 0 }];
  const pulled = dofsAt(mesh, 0, 10, [0]);
  const F = new Float64Array(3 * mesh.nnode);
  // The last entry is the y DOF beside the first pulled one. It is not fixed, so prescribedVector
  // drops it, and with nu = 0 it must stay at 0.
  const prescribed = [...pulled, pulled[0] + 1].map((dof): [number, number] => [dof, 0.01]);
  const { u } = solveStatic(mesh, mat, [...dofsAt(mesh, 0, 0), ...pulled], F, { prescribed, tol: 1e-10 });
  // A strain of 0.01 / 10 = 0.001 on 100 mm² gives 210 000 · 100 · 0.001 = 21 000 N.
  expect(reactions(mesh, mat, u, F).sumAt(nodesAt(mesh, 0, 10))[0]).toBeCloseTo(21_000, 3);
  expect([u[pulled[0]], u[pulled[0] + 1]]).toEqual([0.01, expect.closeTo(0, 9)]);
});

// The deflections are those of CalculiX with C3D8I elements.
test('a beam bends as an independent program says', () => {
  const { sinks } = cantilever([100, 10, 10], [20, 2, 2], 100);
  expect(sinks.reduce((sum, sink) => sum + sink) / 9).toBeCloseTo(-0.1894, 6);
  expect(cantilever([100, 50, 25], [72, 36, 18], 1000).sinks[0]).toBeCloseTo(-0.0248, 4);
});

test.each<[Vec3, Vec3, number]>([
  [[100, 50, 25], [40, 20, 10], 22],
  [[100, 50, 25], [120, 60, 30], 22],
  [[100, 50, 25], [53, 27, 13], 22],
  [[200, 20, 2], [400, 40, 4], 40],
])('%j in %j cells takes at most %i iterations', (size, cells, most) => {
  // cantilever leaves the tolerance at solveStatic's 1e-6, so a residual below that proves that
  // the solve converged and did not merely stop early.
  const { iterations, residual } = cantilever(size, cells, 100);
  expect(iterations).toBeLessThanOrEqual(most);
  expect(residual).toBeLessThan(1e-6);
});

test('a solve reports each iteration, or as seldom as it is asked to, until it is stopped', () => {
  const mesh = block([100, 10, 10], [40, 4, 4]);
  const reports = (every?: number) => {
    const told: number[] = [];
    // push answers the new length, so the third report returns true and stops the solve. The break
    // comes before the count goes up, hence the last reported number appears twice.
    const progress = (iteration: number) => told.push(iteration) === 3;
    const F = endLoad(mesh, 100, 2, 1);
    const { iterations } = solveStatic(mesh, steel, dofsAt(mesh, 0, 0), F, { tol: 1e-12, every, progress });
    return [...told, iterations];
  };
  expect([reports(), reports(4)]).toEqual([
    [0, 1, 2, 2],
    [0, 4, 8, 8],
  ]);
});

test('element factors act like springs in a row', () => {
  const mesh = block([100, 10, 10], [40, 4, 4]);
  // Relies on elements being numbered along x first: 40 in a row, the first 20 stiff.
  const scale = Array.from({ length: mesh.nel }, (_, e) => (e % 40 < 20 ? 1 : 0.01));
  const pulled = dofsAt(mesh, 0, 100, [0]);
  const prescribed = pulled.map((dof): [number, number] => [dof, 1]);
  const F = new Float64Array(3 * mesh.nnode);
  const { u } = solveStatic(mesh, { E: 1000, nu: 0 }, [...dofsAt(mesh, 0, 0), ...pulled], F, {
    scale,
    prescribed,
    tol: 1e-9,
  });
  // Equal force in both halves makes the soft one stretch 100 times as much, so the stiff one
  // takes 1 of 101 parts.
  expect(u[dofsAt(mesh, 0, 50)[0]]).toBeCloseTo(1 / 101, 6);
});

test('a piece without a constraint is held and counted', () => {
  const mesh = voxelize([boxBody([4, 2, 2]), boxBody([2, 2, 2], [6, 0, 0])], { size: 1 });
  // The loose piece has 2 cells along each edge, so 3 · 3 · 3 = 27 nodes.
  expect(system(mesh, steel, dofsAt(mesh, 0, 0)).floating).toBe(27);
  // Without constraints every node is held, the masked load is 0, and the loop is never entered.
  const { u, floating, iterations } = solveStatic(mesh, steel, [], endLoad(mesh, 8, 2, 1));
  expect([floating, iterations, u.some(Boolean)]).toEqual([mesh.nnode, 0, false]);
});

test('a load that nothing resists leaves a residual', () => {
  const mesh = block([100, 10, 10], [30, 3, 3]);
  const { residual } = solveStatic(mesh, steel, dofsAt(mesh, 0, 0, [0]), endLoad(mesh, 100, 1, 100));
  // The negated form also accepts NaN, which a plain lower bound would refuse.
  expect(residual).not.toBeLessThan(1e-3);
});
