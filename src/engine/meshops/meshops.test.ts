import { describe, expect, test } from 'vitest';
import { dist, norm, type Vec3 } from '../../base/vec';
import * as M from '.';
import { boxMesh, faultyEdges, gridMesh, meshFrom, ringMesh, together } from './samples.test-kit';

const cube = boxMesh([10, 10, 10]);
const sheet = (n: number) => gridMesh(n, n, (u, v) => [70 * u, 30 * v, 0]);
const vertices = ({ pos }: M.TriMesh) => Array.from({ length: pos.length / 3 }, (_, v) => M.vertexAt(pos, v));
const without = ({ pos, idx }: M.TriMesh, ...gone: number[]) =>
  M.eraseAndFill(pos, idx, new Set(gone), false);

test('welding goes by cells, and drops triangles that lose a corner', () => {
  const { pos, idx } = M.weld([0, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0.45e-5, 0, 0, 0.55e-5, 0], [0, 1, 2, 3, 2, 4]);
  expect([pos.length / 3, ...idx]).toEqual([3, 0, 1, 2]);
});

describe('decimate', () => {
  test.each([2000, 200, 40, 0])('keeps a ring closed and of one piece on the way to %i', target => {
    const ring = ringMesh(80, 40, 1);
    const fewer = M.decimate(ring.pos, ring.idx, target);
    expect(faultyEdges(fewer)).toBe(0);
    expect(fewer.pos.length / 3).toBe(M.triangleCount(fewer) / 2); // Euler, for one handle
    if (target >= 200) expect(M.triangleCount(fewer)).toBe(target);
    if (target === 2000) expect(M.meshVolume(fewer) / M.meshVolume(ring)).toBeGreaterThan(0.98);
  });

  test('keeps the corners of a flat grid exactly, and folds nothing', () => {
    const { pos, idx } = sheet(30);
    const fewer = M.decimate(pos, idx, 1);
    expect(M.triangleCount(fewer)).toBeLessThanOrEqual(4);
    for (const corner of [[0, 0, 0], [70, 0, 0], [0, 30, 0], [70, 30, 0]]) expect(vertices(fewer)).toContainEqual(corner);
    expect(M.meshArea(fewer)).toBeCloseTo(2100, 6);
  }); // biome-ignore format: a short list

  test('finds the twelve triangles of a finely divided box', () => {
    const sides = [0, 1, 2].flatMap(k =>
      [0, 1].map(far =>
        gridMesh(6, 6, (u, v) => {
          const p = far ? [1, u, v] : [0, v, u];
          return [0, 1, 2].map(i => 10 * p[(i + 3 - k) % 3]) as Vec3;
        }),
      ),
    );
    const { pos, idx } = sides.reduce(together);
    const fewer = M.decimate(pos, idx, 12);
    expect([M.triangleCount(fewer), M.meshVolume(fewer)]).toEqual([12, expect.closeTo(1000, 9)]);
  });
});

test('smoothing takes out noise, and leaves the border unless it is told otherwise', () => {
  const rough = gridMesh(10, 10, (u, v) => [
    10 * u,
    10 * v,
    u * v * (1 - u) * (1 - v) * Math.cos(10 * Math.PI * u),
  ]);
  const [kept, free] = [true, false].map(keep => M.smooth(rough.pos, rough.idx, 3, 0.5, keep));
  expect(M.meshBounds(kept)[1][2]).toBeLessThan(0.3 * M.meshBounds(rough)[1][2]);
  expect(vertices(kept)[0]).toEqual([0, 0, 0]);
  expect(dist(vertices(free)[0], [0, 0, 0])).toBeGreaterThan(0.1);
});

test.each([
  [10, 2],
  [19, 1],
  [24, 3],
])('remeshing a box to %i mm leaves no crack', (length, passes) => {
  const { pos, idx } = boxMesh([40, 30, 20]);
  const finer = M.remesh(pos, idx, length, passes);
  expect([faultyEdges(finer), M.triangleCount(finer) > 24]).toEqual([0, true]);
});

describe('repair', () => {
  test('closes a missing triangle with a fan of three', () => {
    const closed = M.repairTriangles(without(cube, 3));
    expect([closed.pos.length / 3, M.triangleCount(closed), faultyEdges(closed)]).toEqual([9, 14, 0]);
    expect(M.meshVolume(closed)).toBeCloseTo(1000, 9);
  });

  test('closes holes that touch at a corner', () => {
    const { pos, idx } = ringMesh(12, 8);
    const closed = M.eraseAndFill(pos, idx, new Set([0, 2, 4]));
    expect([closed.holes, faultyEdges(closed)]).toEqual([3, 0]);
  });

  test.each([
    ['with a corner that looks inward', [[[0, 0], [9, 0], [9, 1], [1, 1], [1, 9], [0, 9]]], 17],
    ['around another hole', [[[0, 0], [9, 0], [9, 9], [0, 9]], [[2, 2], [2, 4], [4, 4], [4, 2]]], 77],
  ])('a hole %s is closed by triangles that lie in it', (_, rings, area) => {
    // The walls of a well, from which its lid is missing.
    const pos = rings.flat().flatMap(([x, y]) => [x, y, 0, x, y, -5]);
    let first = 0;
    const idx = rings.flatMap(ring => {
      const from = 2 * first;
      first += ring.length;
      return ring.flatMap((_, i) => {
        const [a, b] = [from + 2 * i, from + 2 * ((i + 1) % ring.length)];
        return [a, a + 1, b, b, a + 1, b + 1];
      });
    });
    const mesh = meshFrom(pos, idx);
    const closed = M.eraseAndFill(mesh.pos, mesh.idx, new Set());
    expect([faultyEdges(closed), M.meshArea(closed) - M.meshArea(mesh)]).toEqual([0, expect.closeTo(2 * area, 9)]);
  }); // biome-ignore format: short lists

  test('rebuilds a mesh with doubled, turned and missing triangles and a speck', () => {
    const spoilt = M.flipped(without(cube, 11), [2, 5, 6]);
    const doubled = meshFrom([...spoilt.pos], [...spoilt.idx, 1, 0, 2]);
    const mesh = together(doubled, meshFrom([20, 0, 0, 21, 0, 0, 20, 1, 0], [0, 1, 2]));
    expect(M.triangleCount(M.repairTriangles(mesh, 'stitch'))).toBe(11);
    const rebuilt = M.repairTriangles(mesh, 'rebuild');
    expect([faultyEdges(rebuilt), M.meshVolume(rebuilt)]).toEqual([0, expect.closeTo(1000, 9)]);
  });
});

test.each([
  ['wall on wall', [10, 0, 0], 20 * 100],
  ['along an edge', [10, 10, 0], 2000],
  ['twice in the same place', [0, 0, 0], 1000],
])('two cubes %s are whole when they are rebuilt', (_, at, volume) => {
  const rebuilt = M.repairTriangles(together(cube, boxMesh([10, 10, 10], at as Vec3)), 'rebuild');
  expect(M.meshVolume(rebuilt)).toBeCloseTo(volume, 6);
});

test('repairing keeps a plate of few triangles beside a fine part', () => {
  const mesh = together(ringMesh(60, 60), boxMesh([100, 100, 2]));
  expect(M.triangleCount(M.repairTriangles(mesh, 'rebuild'))).toBe(M.triangleCount(mesh));
});

test('face groups follow smooth surfaces, and small ones join a neighbour', () => {
  const count = ({ pos, idx }: M.TriMesh, minTris = 1) => M.segmentMesh(pos, idx, 20, minTris).count;
  const bent = gridMesh(5, 1, (u, v) => [Math.min(u, 0.8), v, u > 0.9 ? 1 : 0]);
  expect([count(cube), count(ringMesh(40, 40)), count(bent)]).toEqual([6, 1, 2]);
  expect(M.segmentMesh(bent.pos, bent.idx, 20, 4).gid.filter(Boolean).length).toBeLessThan(2);
});

test('a point belongs to the triangle that it lies on, whichever centroid is nearer', () => {
  const plate = boxMesh([100, 100, 2]);
  expect(M.nearestTriangle(plate.pos, plate.idx, [33, 1, 2])).toBe(2);
  expect([2, 3].map(z => M.triangleAt(plate, [33, 1, z], 0.1))).toEqual([10, -1]);
});

test('a piece that is inside out is turned, unless it is a hollow', () => {
  const insideOut = (at: Vec3) => M.flipped(boxMesh([2, 2, 2], at));
  const { mesh, lumps } = M.sortLumps([cube, insideOut([1, 1, 1]), insideOut([20, 0, 0])].reduce(together));
  expect([lumps.map(lump => lump.shells.length), M.meshVolume(mesh)]).toEqual([
    [2, 1],
    expect.closeTo(1000, 9),
  ]);
});

describe('a plane', () => {
  const hollow = together(cube, M.flipped(boxMesh([4, 4, 4], [3, 3, 3])));
  const ring = ringMesh(48, 24);
  test.each<[string, M.TriMesh, Vec3, Vec3, number]>([
    ['a cube', cube, [0, 0, 4], [0, 0, 1], 600],
    ['a cube through its edges', cube, [0, 0, 0], [1, -1, 0], 500],
    ['a hollow cube', hollow, [0, 0, 5], [0, 0, -1], 468],
    ['a hollow cube along the floor of the hollow', hollow, [0, 0, 3], [0, 0, 1], 636],
    ['a hollow cube along its roof', hollow, [0, 0, 7], [0, 0, 1], 300],
    ['a ring through its vertices', ring, [0, 0, 0], [0, 0, 1], M.meshVolume(ring) / 2],
    ['a ring aslant', ring, [0, 0, 0], [1, 2, 9], M.meshVolume(ring) / 2],
  ])('cuts %s and closes it', (_, mesh, o, n, volume) => {
    const part = M.cutMesh(mesh, { o, n: norm(n) });
    expect([faultyEdges(part), M.meshVolume(part)]).toEqual([0, expect.closeTo(volume, 1)]);
  });

  test.each([
    [4, 40],
    [10, 40],
    [11, 0],
  ])('at height %i meets a cube along %i mm', (z, length) => {
    const lines = M.meshSection(cube, { o: [0, 0, z], n: [0, 0, 1] });
    expect(lines.reduce((sum, [a, b]) => sum + dist(a, b), 0)).toBeCloseTo(length, 9);
  });
});
