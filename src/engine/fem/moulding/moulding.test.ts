import { expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import type { TriMesh } from '../../meshops/mesh';
import { wallDistance } from '../mesh/distance';
import { march } from '../mesh/march';
import { centreOf, neighboursOf } from '../mesh/neighbours';
import { voxelize } from '../mesh/voxelize';
import { block, boxBody } from '../samples.test-kit';
import { cavityMesh, cavityOf } from './cavity';
import { type MouldingOptions, solveMolding } from './fill';
import { bestGate, elementsAt } from './gates';
import { plasticAt, plasticFor } from './plastics';
import { tryGates } from './try-gates.job';

function fill(bodies: TriMesh[], gates: Vec3[], options?: MouldingOptions) {
  const cavity = cavityOf(cavityMesh(bodies, 10_000).mesh, bodies);
  const sources = gates.flatMap(gate => elementsAt(cavity.mesh, gate));
  return solveMolding(cavity, plasticFor('ABS'), sources, options).figures;
}

test('a front spreads as a sphere, not by counting steps', () => {
  const at = (i: number, j: number, k: number) => ((k + 20) * 41 + j + 20) * 41 + i + 20;
  const { times } = march(neighboursOf(block([41, 41, 41], [41, 41, 41])), null, [at(0, 0, 0)]);
  expect(times[at(20, 0, 0)]).toBeCloseTo(20, 9);
  expect(times[at(20, 20, 20)]).toBeCloseTo(36.43, 2);
});

test('the depth is the straight distance to the nearest empty cell, also in cells of unequal sides', () => {
  const mesh = block([7, 14, 21], [7, 7, 7]);
  mesh.cell[(2 * 7 + 2) * 7 + 2] = 0;
  const depth = wallDistance(mesh);
  const at = (i: number, j: number, k: number) => depth[(k * 7 + j) * 7 + i];
  expect([at(0, 3, 3), at(3, 3, 6), at(2, 2, 2)]).toEqual([0.5, 2.5, 0]);
  expect(at(3, 3, 3)).toBeCloseTo(Math.hypot(1, 2, 3) - 0.5, 9);
});

test('a plate of ABS: its cooling, its weight, and no defect but air in the far corners', () => {
  const plate = fill([boxBody([100, 50, 2])], [[0, 25, 1]]);
  expect(plate.coolTime).toBeCloseTo(9.16, 2);
  expect(plate.shotWeight).toBeCloseTo(10.5, 6);
  expect(plate).toMatchObject({ projectedArea: 5000, sinkMax: 0, welds: 0, shortShot: 0 });
  expect(plate.traps.map(({ p }) => p[0])).toEqual([99.5, 99.5]);
});

test('a plate that slants through the cells has the wall, the cooling and the weight of one that lies flat', () => {
  const { pos, idx } = boxBody([60, 30, 2]);
  const [cos, sin] = [Math.cos(0.5), Math.sin(0.5)];
  const turned = pos.map((at, i) =>
    i % 3 === 1 ? at * cos - pos[i + 1] * sin : i % 3 === 2 ? pos[i - 1] * sin + at * cos : at,
  );
  const plate = fill([{ pos: turned, idx }], [[30, 15 * cos, 15 * sin]]);
  expect([plate.tNom, plate.coolTime, plate.shotWeight]).toEqual([2, 9.16, 3.78].map(n => expect.closeTo(n)));
});

test('pressure along a strip is that of flow in a slit, and what lies beyond the limit will not fill', () => {
  const [strip, fillTime] = [[boxBody([200, 2, 2])], 0.2];
  // By hand: 1000 mm/s in 2 mm is 3000/s, where ABS has 83 Pa·s; 12 η v L / h² = 49.8 MPa. The skin adds a sixth.
  const { pressure } = fill(strip, [[0, 1, 1]], { fillTime });
  expect(pressure / 49.8).toBeGreaterThan(1.05);
  expect(pressure / 49.8).toBeLessThan(1.3);
  expect(fill(strip, [[0, 1, 1]], { fillTime, maxPressure: pressure / 2 }).shortShot).toBeCloseTo(0.53, 1);
});

test('two fronts weld in the middle, a boss sinks, and a body apart stays empty', () => {
  const bar = boxBody([100, 10, 2]);
  const { weldPts } = fill([bar], [[0, 5, 1], [100, 5, 1]]); // biome-ignore format: two points
  expect(weldPts.length).toBeGreaterThan(10);
  expect(weldPts.every(([x]) => Math.abs(x - 50) < 1)).toBe(true);
  expect(fill([bar, boxBody([8, 8, 8], [40, 1, 0])], [[0, 5, 1]]).sinkMax).toBeCloseTo((8 - 2.5) * 0.008, 2);
  expect(fill([bar, boxBody([100, 10, 2], [0, 20, 0])], [[0, 5, 1]]).shortShot).toBeCloseTo(0.5, 2);
});

test('the thin walls of a large housing keep their thickness', () => {
  const walls = [boxBody([150, 100, 1.5]), boxBody([1.5, 100, 50]), boxBody([150, 1.5, 50], [0, 98.5, 0])];
  expect(cavityOf(cavityMesh(walls, 100_000).mesh, walls).tNom).toBeCloseTo(1.5, 1);
});

test('the search finds the middle of a plate, and a point beside the part is no gate', async () => {
  const cavity = cavityOf(voxelize([boxBody([100, 50, 2])], { size: 1 }), []);
  const [x, y] = centreOf(cavity.mesh, (await bestGate(cavity, tryGates))!);
  expect(Math.hypot(x - 50, y - 25)).toBeLessThan(4);
  expect(elementsAt(cavity.mesh, [50, 25, 20])).toEqual([]);
});

test('plastics by name, and temperatures that cannot be moulded', () => {
  expect(['pp', 'PA66', 'pa66 gf30 (glass-filled nylon)', 'oak'].map(name => plasticFor(name).melt)).toEqual([
    230, 260, 290, 240,
  ]);
  expect(() => plasticAt('ABS', 100)).toThrow('does not flow');
  expect(() => plasticAt('ABS', 0, 95)).toThrow('below 90 °C');
});
