import { expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import { flipped, meshVolume } from '../../meshops';
import { materialFor, NAMED } from '../materials';
import { block, boxBody, pipeBody } from '../samples.test-kit';
import { isoShape } from './iso';
import { nodesNearTriangles, pointTriDist, soupOf } from './near';
import { eachSpan } from './rays';
import { subMesh, withoutCrumbs } from './pieces';
import { boundaryEdges, sampler } from './sample';
import { meshForWalls } from './sizing';
import { wallThickness } from './thickness';
import { countsOf, mass, meshOfCells, voxelize } from './voxelize';

test.each<[Vec3, number | undefined, Vec3]>([
  [[100, 50, 10], 15_000, [67, 33, 7]],
  [[100, 50, 10], undefined, [106, 53, 11]],
  [[200, 20, 2], 15_000, [120, 12, 1]],
])('a box %j at %s cells is %j, all filled', (size, maxCells, counts) => {
  const mesh = voxelize([boxBody(size)], { maxCells });
  expect([countsOf(mesh), mesh.nel]).toEqual([counts, counts[0] * counts[1] * counts[2]]);
});

test('a steel cube of 10 mm weighs 7.85 g, and a pipe keeps its bore', () => {
  expect(mass(voxelize([boxBody([10, 10, 10])]), materialFor('Steel').rho)).toBeCloseTo(0.00785, 9);
  expect(mass(voxelize([pipeBody(10, 20, 10)]), 1) / (Math.PI * 3000)).toBeCloseTo(1, 1);
});

test('a ray through a shared edge or corner crosses the skin once', () => {
  // Rays pass 0.50023 and 0.50017 of a step from the origin: here through corners, sides and diagonals.
  const cube = boxBody([4, 4, 4]);
  const lengths: number[] = [];
  eachSpan(
    cube,
    { axis: 2, origin: [-0.50023, -0.50017, 0], step: [1, 1, 1], count: [5, 5, 1] },
    (_, from, to) => lengths.push(to - from),
  );
  expect(lengths).toEqual(Array(16).fill(4));
});

test.each([
  ['overlap', [boxBody([4, 2, 4]), boxBody([4, 2, 4], [2, 0, 2])], 56],
  ['touch at a cell centre', [boxBody([2, 2, 1.5]), boxBody([2, 2, 2.5], [0, 0, 1.5])], 16],
  ['are inside out', [flipped(boxBody([2, 2, 2]))], 8],
  ['have their top the wrong way round', [flipped(boxBody([2, 2, 2]), [10, 11])], 8],
  ['are not there', [], 0],
])('bodies that %s fill what they enclose', (_, bodies, cells) => {
  expect(voxelize(bodies, { size: 1 }).nel).toBe(cells);
});

test('by body, the first owns what is shared and a foil keeps one layer', () => {
  const bodies = [boxBody([1, 1, 2]), boxBody([1, 1, 2], [0, 0, 1]), boxBody([1, 1, 0.1], [0, 0, 4.9])];
  const mesh = voxelize(bodies, { size: 1, perBody: true });
  expect([...mesh.elemBody!]).toEqual([0, 0, 1, 2]);
  expect(voxelize(bodies, { size: 1 }).nel).toBe(3);
  // The cell between the last two is empty.
  const upper = subMesh(mesh, (cell, element) => cell === 4 || element === 2);
  expect([[...upper.fromElem], [...upper.elemBody!]]).toEqual([
    [2, 3],
    [1, 2],
  ]);
});

test.each<[Vec3, number]>([
  [[1, 1, 5], 5],
  [[-3, -4, 0], 5],
  [[7, -4, 0], 5],
  [[0, 9, 0], 5],
  [[2, -3, 4], 5],
  [[-3, 2, 4], 5],
  [[4, 4, 0], Math.sqrt(8)],
])('%j lies %f from a triangle', (point, distance) => {
  expect(pointTriDist(...point, [0, 0, 0, 4, 0, 0, 0, 4, 0])).toBeCloseTo(distance, 12);
});

test('faces capture one layer of nodes, and fields are read beside the mesh too', () => {
  const mesh = block([4, 2, 2], [4, 2, 2]);
  const soup = soupOf(boxBody([4, 2, 2]));
  const end = [18, 27].map(at => [...soup.subarray(at, at + 9)]);
  expect(nodesNearTriangles(mesh, end).map(n => mesh.nodes[3 * n])).toEqual(Array(9).fill(4));
  const stub = meshOfCells({ ...mesh, nx: 8, ny: 1, nz: 1 }, Uint8Array.of(1, 1, 0, 0, 0, 0, 0, 0));
  const read = (x: number) => sampler(stub)(x, 0.3, 1.2, stub.nodes, 3)[0];
  expect([0.25, 1.5, 3.5, 7].map(x => +read(x).toFixed(9))).toEqual([0.25, 1.5, 2, 0]);
  const outline = boundaryEdges(stub, stub.nodes, 0.5);
  expect([outline.length, Math.max(...outline)]).toEqual([10 * 24, 3]);
});

test('a point in an inner corner reads the cell that is nearest, on whichever side it lies', () => {
  const cross = Uint8Array.of(0, 1, 0, 1, 1, 1, 0, 1, 0);
  const mesh = meshOfCells({ nx: 3, ny: 3, nz: 1, hx: 1, hy: 1, hz: 1, x0: -1.5, y0: -1.5, z0: 0 }, cross);
  for (const [x, y, wanted] of [[-0.6, -1.2, -0.5], [-1.2, -0.6, -1.2], [0.6, 1.2, 0.5], [1.2, 0.6, 1.2]]) // biome-ignore format: points
    expect(sampler(mesh)(x, y, 0.5, mesh.nodes, 3)[0]).toBeCloseTo(wanted, 9);
});

test('the surface of a level encloses what lies above it, with caps where it meets the skin', () => {
  const mesh = block([6, 6, 6], [5, 4, 3]);
  const slope = Array.from(
    { length: mesh.nnode },
    (_, n) => 5 - mesh.nodes[3 * n] - mesh.nodes[3 * n + 1] - mesh.nodes[3 * n + 2],
  );
  const { pos, idx, val } = isoShape(mesh, slope, 0.15);
  val.forEach((value, v) => {
    expect(5 - pos[3 * v] - pos[3 * v + 1] - pos[3 * v + 2]).toBeCloseTo(value, 5);
  });
  // Away from the origin, a missing or turned triangle shows in the volume.
  expect(meshVolume({ pos: pos.map(at => at + 7), idx })).toBeCloseTo(4.85 ** 3 / 6, 6);
});

test('a rib is as thick as it is, and the block beside it keeps its thickness up to its skin', () => {
  const mesh = voxelize([boxBody([12, 30, 12]), boxBody([10, 30, 2], [12, 0, 0])], { size: 1 });
  const at = (i: number, k: number) => wallThickness(mesh)[(k * 30 + 15) * 22 + i];
  expect([at(19, 0), at(6, 11), at(19, 8)]).toEqual([2, 12, 0]);
});

test('the thinnest wall gets four cells, even one that the usual mesh would lose', () => {
  const housing = [boxBody([150, 100, 10]), boxBody([2.5, 100, 40], [70, 0, 10])];
  expect(meshForWalls(housing, 15_000, 1e6)).toMatchObject({ wall: expect.closeTo(2.5, 6), across: 4 });
  expect(meshForWalls(housing, 15_000, 50_000).across).toBe(1);
  expect(meshForWalls([boxBody([100, 50, 25])], 15_000, 1e6).mesh.nel).toBeLessThan(16_000);
});

test.each([
  ['PETG Plastic', 'PETG'],
  ['aluminum 6061', 'Aluminum 6061'],
  ['Aluminum 7075', 'Aluminum'],
  ['Stainless Steel 316', 'Steel'],
  ['PLA Plastic', 'PLA'],
  ['Nylon 6/6', 'Nylon'],
  ['Ceramic tile', 'Ceramic (alumina)'],
  ['Our PLA', 'Our PLA'],
  ['our pla', 'PLA'],
  ['constructor', 'Steel'],
  ['', 'Steel'],
])('the material "%s" is %s', (asked, found) => {
  NAMED.set('Our PLA', materialFor('PLA'));
  expect(materialFor(asked).name).toBe(found);
});

test('a cell that hangs on an edge is left out, and a small body of its own is not', () => {
  const bodies = [boxBody([20, 10, 10]), boxBody([1, 1, 1], [20, 10, 0]), boxBody([3, 3, 3], [30, 0, 0])];
  expect(withoutCrumbs(voxelize(bodies, { size: 1 }), 0.002).nel).toBe(2000 + 27);
});
