import { beforeAll, describe, expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import type { KernelShape } from '../types';
import * as K from '.';
import { loadKernel } from './node';

beforeAll(loadKernel);

const UP: Vec3 = [0, 0, 1];
const cube = (size: number, at: Vec3 = [0, 0, 0]) => K.boxBetween(at, at.map(v => v + size) as Vec3);
const faceAt = (shape: ReturnType<typeof cube>, p: Vec3) =>
  K.facesOf(shape).find(f => K.distanceTo(f, p) < 1e-6)!;
const edgeAt = (shape: ReturnType<typeof cube>, p: Vec3) =>
  K.edgesOf(shape).find(e => K.distanceTo(e, p) < 1e-6)!;

test('solids made from numbers', () => {
  const volumes = {
    cylinder: K.volume(K.cylinder(3, 10, [5, 0, 0], [1, 0, 0])),
    sphere: K.volume(K.sphere(2, [1, 2, 3])),
    torus: K.volume(K.torus(10, 2, [0, 0, 0], UP)),
    cone: K.volume(K.cone([0, 0, 0], [0, 1, 1], 3, 7)),
  };
  expect(volumes.cylinder).toBeCloseTo(90 * Math.PI, 6);
  expect(volumes.sphere).toBeCloseTo((32 / 3) * Math.PI, 6);
  expect(volumes.torus).toBeCloseTo(80 * Math.PI ** 2, 6);
  expect(volumes.cone).toBeCloseTo(21 * Math.PI, 6);
});

test.each<[string, () => [KernelShape, KernelShape]]>([
  ['a ball and a ring', () => [K.sphere(5, [8, 7, 6]), K.torus(4, 2, [4, 4, 7], [0, 1, 0])]],
  ['a block and a ring', () => [cube(9), K.torus(4, 2, [3, 4, 7], [1, 2, 3])]],
  ['two bars', () => [K.cylinder(4, 20, [0, 0, 0], UP), K.cylinder(3.9, 20, [-9, 1, 8], [2, 0, 1])]],
])('%s are together as large as their union and what they share', (_, solids) => {
  const [a, b] = solids();
  const pairs = [[a, b], [K.fuse([a, b]), K.common(a, [b])]]; // biome-ignore format: one line
  for (const size of [K.volume, K.area]) {
    const [apart, crossing] = pairs.map(([one, other]) => size(one) + size(other));
    expect(crossing / apart).toBeCloseTo(1, 5);
  }
});

describe('booleans', () => {
  test('leave their inputs whole', () => {
    const a = cube(10);
    const b = cube(10, [5, 5, 5]);
    expect([K.fuse([a, b]), K.cut(a, [b]), K.common(a, [b]), a, b].map(s => K.volume(s))).toEqual(
      [1875, 875, 125, 1000, 1000].map(v => expect.closeTo(v, 6)),
    );
  });

  test('merge faces that come to lie side by side, but not those split before', () => {
    const row = K.fuse([cube(10), cube(10, [10, 0, 0])]);
    expect([K.facesOf(row).length, K.edgesOf(row).length]).toEqual([6, 12]);
    const split = K.splitBy(cube(10), [K.planeFace({ o: [0, 0, 5], x: [1, 0, 0], n: UP }, [0, 0], [10, 10])]);
    const imprinted = K.mergeFaces(split, K.edgesOf(split));
    expect(K.facesOf(K.cut(imprinted, [K.cylinder(1, 9, [5, 5, 8], UP)])).length).toBe(
      K.facesOf(imprinted).length + 2,
    );
  });

  test('join rings that meet, whatever lies apart inside them', () => {
    const ring = K.torus(10, 2, [0, 0, 0], [0, 0, 1]);
    const both = K.compound([ring, K.sphere(3, [0, 0, 0])]);
    const row = (shape: KernelShape) => K.fuse([0, 21, 42].map(x => K.translated(shape, [x, 0, 0])));
    expect(K.solidsOf(row(both))).toHaveLength(4);
    expect(K.volume(row(both)) - K.volume(row(ring))).toBeCloseTo(108 * Math.PI, 4);
  });

  test('keep the faces they do not touch as the same objects', () => {
    const box = cube(10);
    const drilled = K.cut(box, [K.cylinder(1, 20, [5, 5, -5], UP)]);
    expect(K.facesOf(drilled).filter(f => K.facesOf(box).includes(f)).length).toBe(4);
  });
});

test('moved copies keep the order of their faces and tell where they came from', () => {
  const box = K.cut(cube(10), [K.cylinder(1, 20, [3, 3, -5], UP)]);
  const copy = K.rotated(box, 90, [0, 0, 0], UP);
  expect(K.bounds(copy).flat()).toEqual([-10, 0, 0, 0, 10, 10].map(v => expect.closeTo(v, 9)));
  expect(copy.__knXf!.src).toBe(box);
  expect(K.facesOf(copy).map(K.surfaceType)).toEqual(K.facesOf(box).map(K.surfaceType));
  expect(K.volume(K.mirrored(box, [0, 0, 0], [1, 0, 0]))).toBeCloseTo(K.volume(box), 6);
  expect(K.volume(K.scaled(box, 2, [1, 1, 1]))).toBeCloseTo(8 * K.volume(box), 6);
});

test('faces and edges answer for themselves', () => {
  const tube = K.cut(K.cylinder(5, 20, [1, 2, 0], UP), [K.cylinder(3, 30, [1, 2, -5], UP)]);
  const inner = faceAt(tube, [4, 2, 10]);
  expect(K.surfaceType(inner)).toBe('CYLINDRE');
  expect(K.normalAt(inner, [4, 2, 10])).toEqual([-1, 0, 0].map(v => expect.closeTo(v, 9)));
  const axis = K.axisOfFace(inner)!;
  expect([axis.o[0], axis.o[1], Math.abs(axis.d[2]), axis.r]).toEqual(
    [1, 2, 1, 3].map(v => expect.closeTo(v, 9)),
  );
  const rim = edgeAt(tube, [6, 2, 20]);
  expect(K.circleOf(rim)).toMatchObject({ r: expect.closeTo(5, 9) });
  expect(K.lengthOf(rim)).toBeCloseTo(10 * Math.PI, 6);
  expect(K.normalAt(faceAt(tube, [5, 2, 0]))).toEqual([0, 0, -1].map(v => expect.closeTo(v, 9)));
  expect(K.wiresOfFace(faceAt(tube, [5, 2, 0])).holes.length).toBe(1);
  expect(K.surfacePoint(inner, [9, 2, 7])).toEqual([4, 2, 7].map(v => expect.closeTo(v, 6)));
});

test('axes of cones, spheres and tori are those of their surfaces', () => {
  const [x, y, z]: Vec3 = [7, -2, 3];
  const solids = [
    K.cone([x, y, z], [0, 1, 0], 4, 9),
    K.sphere(4, [x, y, z]),
    K.torus(9, 2, [x, y, z], [0, 1, 0]),
  ];
  for (const solid of solids) {
    const round = K.facesOf(solid).find(f => !K.isFlatFace(f))!;
    const { o, d } = K.axisOfFace(round)!;
    expect([o[0], o[2]]).toEqual([x, z].map(v => expect.closeTo(v, 6)));
    if (K.surfaceType(round) !== 'SPHERE') expect(Math.abs(d[1])).toBeCloseTo(1, 9);
  }
});

describe('details', () => {
  test('round, bevel, hollow out and taper a cube', () => {
    const box = cube(10);
    const upright = edgeAt(box, [0, 0, 5]);
    const top = faceAt(box, [5, 5, 10]);
    const side = faceAt(box, [0, 5, 5]);
    expect(K.volume(K.fillet(box, [upright], 2))).toBeCloseTo(1000 - (4 - Math.PI) * 10, 5);
    expect(K.volume(K.chamfer(box, [{ edge: upright, distance: 2 }]))).toBeCloseTo(980, 6);
    expect(K.volume(K.chamfer(box, [{ edge: upright, distance: 1, other: 4, face: side }]))).toBeCloseTo(
      980,
      6,
    );
    expect(K.volume(K.shell(box, [top], 1))).toBeCloseTo(1000 - 8 * 8 * 9, 6);
    const tapered = K.draft(box, [side], 5, { o: [0, 0, 0], n: UP });
    expect(K.volume(tapered)).toBeCloseTo(1000 - 500 * Math.tan(Math.PI / 36), 4);
  });

  test.each<[string, () => unknown]>([
    ['a wall thicker than the solid', () => K.shell(cube(10), [faceAt(cube(10), [5, 5, 10])], 100)],
    ['a rounding larger than the solid', () => K.fillet(cube(10), K.edgesOf(cube(10)), 30)],
  ])('fail for %s', (_, run) => {
    let failure: unknown;
    try {
      run();
    } catch (error) {
      failure = error;
    }
    expect(K.kernelFailure(failure)).toBeTruthy();
  });

  test('a thickened sheet is a solid the right way round', () => {
    const sheet = K.extrude(K.line([0, 0, 0], [10, 0, 0]), [0, 10, 0]);
    for (const wall of [2, -2]) expect(K.volume(K.thickenShell(sheet, wall))).toBeCloseTo(200, 6);
  });
});

test('sweeps, lofts and turned faces', () => {
  const square = K.polylineWire([[-1, -1, 0], [1, -1, 0], [1, 1, 0], [-1, 1, 0], [-1, -1, 0]]); // biome-ignore format: one square
  const post = K.sweep(square, K.wireOf([K.line([0, 0, 0], [0, 0, 10])]));
  expect(K.volume(post)).toBeCloseTo(40, 6);
  const large = K.polylineWire([[-2, -2, 6], [2, -2, 6], [2, 2, 6], [-2, 2, 6], [-2, -2, 6]]); // biome-ignore format: one square
  expect(K.volume(K.loft([square, large], { ruled: true }))).toBeCloseTo((6 / 3) * (4 + 16 + 8), 6);
  const profile = K.polygonFace([[2, 0, 0], [3, 0, 0], [3, 0, 1], [2, 0, 1]]); // biome-ignore format: one square
  expect(Math.abs(K.volume(K.revolve(profile, [0, 0, 0], UP, 180)))).toBeCloseTo((5 * Math.PI) / 2, 6);
  const washer = K.faceIn(K.wireOf([K.circle([0, 0, 0], UP, 5)]), [K.wireOf([K.circle([0, 0, 0], UP, 3)])]);
  expect(K.volume(K.extrude(washer, [0, 0, 1]))).toBeCloseTo(16 * Math.PI, 6);
});

test('a box is exact also where only a round face reaches out', () => {
  const d: Vec3 = [1 / 3, 2 / 3, 2 / 3];
  const ring = K.torus(10, 2, [0, 0, 0], d);
  const reach = d.map(v => 10 * Math.sqrt(1 - v * v) + 2);
  const [min, max] = K.bounds(K.compound([K.boxBetween([-1, -1, -1], [1, 1, 1]), ring]));
  expect(max).toEqual(reach.map(v => expect.closeTo(v, 5)));
  expect(min).toEqual(reach.map(v => expect.closeTo(-v, 5)));
});

test('the half of a round body begins at the cut, wherever its skin closes', () => {
  const rings = [[0, 8], [10, 12], [25, 6]].map(([z, r]) => K.wireOf([K.circle([0, 0, z], UP, r)])); // biome-ignore format: heights and radii
  const begins = [K.loft(rings), K.sphere(9, [0, 0, 0])].flatMap(body =>
    [0, 3, -0.7].map(at => {
      const half = K.cut(body, [K.boxBetween([-20, -20, -20], [20, at, 40])]);
      return K.bounds(half)[0][1] - at;
    }),
  );
  expect(begins).toEqual(begins.map(() => expect.closeTo(0, 5)));
});

test('solids come apart at a plane, and six sewn squares hold one', () => {
  const box = cube(10);
  const halves = K.splitSolids(box, K.planeFace({ o: [0, 0, 4], x: [1, 0, 0], n: UP }, [-20, -20], [20, 20]));
  expect(halves.map(h => K.volume(h)).sort()).toEqual([400, 600].map(v => expect.closeTo(v, 6)));
  const sewn = K.sew(K.facesOf(box));
  expect(K.volume(K.solidInside(sewn))).toBeCloseTo(1000, 6);
  expect(() => K.solidInside(K.sew(K.facesOf(box).slice(1)))).toThrow('not closed');
});
