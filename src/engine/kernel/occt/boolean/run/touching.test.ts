import { beforeAll, expect, test } from 'vitest';
import { regenerate } from '../../..';
import { dice } from '../../../../../base/dice.test-kit';
import { m4Rot, type Vec3 } from '../../../../../base/vec';
import { meshVolume } from '../../../../meshops';
import { frameMatrix, planeFromNormal } from '../../../planes';
import '../../../features';
import type { FeatureRecord, KernelShape } from '../../../types';
import * as K from '../..';
import { loadKernel } from '../../node';

beforeAll(loadKernel);

const [X, Y, Z]: Vec3[] = [[1, 0, 0], [0, 1, 0], [0, 0, 1]]; // biome-ignore format: a small table
const plate = () => K.boxBetween([-42, -26, 0], [42, 26, 9]);
const tube = () => K.cut(K.cylinder(10, 30, [0, 0, 0], Z), [K.cylinder(8, 40, [0, 0, -5], Z)]);

test.each<[string, () => KernelShape[], number]>([
  ['a bar on a plate', () => [plate(), K.cylinder(7, 60, [0, 12, 16], X)], 2],
  ['a bar that lies across the edge', () => [plate(), K.cylinder(7, 60, [30, 12, 16], X)], 2],
  ['a peg against a post', () => [K.cylinder(7, 60, [0, 0, 0], Z), K.cylinder(5, 60, [12, 0, 10], Y)], 2],
  ['the end of a peg against a post', () => [K.cylinder(5, 10, [20, 0, 10], Z), K.cylinder(5, 10, [5, 0, 10], X)], 2],
  ['a post against a post', () => [K.cylinder(7, 30, [0, 0, 0], Z), K.cylinder(7, 30, [-14, 0, 0], Z)], 2],
  ['a pin in a tube', () => [tube(), K.cylinder(2, 30, [6, 0, 0], Z)], 2],
  ['two bars on a plate', () => [plate(), K.cylinder(7, 60, [0, 12, 16], X), K.cylinder(3, 60, [0, -12, 12], X)], 3],
])('%s: each solid has its own volume and keeps its faces', (_, make, count) => {
  const parts = make();
  const sum = parts.reduce((total, part) => total + K.volume(part), 0);
  for (const order of [parts, parts.toReversed()]) {
    const joined = K.fuse(order);
    expect(K.volume(joined)).toBeCloseTo(sum, 6);
    expect(K.solidsOf(joined)).toHaveLength(count);
    expect(K.isValid(joined)).toBe(true);
    expect(new Set(K.facesOf(joined))).toEqual(new Set(parts.flatMap(K.facesOf)));
  }
}); // biome-ignore format: a table

test('a mould is parted through both hollows that a cup and a post leave which touch along a seam', () => {
  const blank = K.cylinder(20, 18, [0, 0, 0], Z);
  const foot = K.edgesOf(blank).filter(edge => K.pointOnEdge(edge, 0.3)[2] < 1e-6);
  const cup = K.cut(K.fillet(blank, foot, 2), [K.cylinder(18, 18, [0, 0, 2], Z)]);
  const block = K.boxBetween([-50, -50, -20], [50, 50, 38]);
  const mould = K.cut(block, [K.fuse([cup, K.cylinder(2, 8, [22, 0, 0.5], Z)])]);
  const corners: Vec3[] = [[0, -60, -60], [0, 60, -60], [0, 60, 60], [0, -60, 60]]; // biome-ignore format: points
  const halves = K.splitSolids(mould, K.polygonFace(corners)).map(K.volume);
  expect(Math.max(...halves)).toBeCloseTo((K.volume(block) - K.volume(cup)) / 2, 3);
});

test('what a block has in common with solids that lie in each other is one solid, without walls inside', () => {
  const [ball, rod] = [K.sphere(5, [0, 0, 4]), K.cylinder(2, 30, [0, 0, -5], Z)];
  const wanted = K.common(plate(), [K.fuse([ball, rod])]);
  for (const tools of [[ball, rod], [K.compound([ball, rod])]]) {
    const shared = K.common(plate(), tools);
    expect(K.solidsOf(shared)).toHaveLength(1);
    expect(K.facesOf(shared)).toHaveLength(K.facesOf(wanted).length);
    expect(K.volume(shared)).toBeCloseTo(K.volume(wanted), 4);
  }
});

test('walls of posts that touch stay whole all around when they grow by their mirror image', () => {
  const [one, other] = [0, 14].map(x => K.cylinder(7, 10, [x, 0, 0], Z));
  const notched = K.cut(other, [K.boxBetween([18, -9, 4], [30, 9, 6])]);
  const posts = K.fuse([one, notched]);
  const joined = K.fuse([posts, K.mirrored(posts, [0, 0, 0], Z)]);
  const walls = K.facesOf(joined).filter(face => K.surfaceType(face) === 'CYLINDRE');
  for (const { u } of walls.map(K.parameterRange)) expect(u[1] - u[0]).toBeCloseTo(2 * Math.PI, 6);
});

test.each([45, 133, 200.3])('a narrow slot at %d° leaves the wall of a rod in one piece', angle => {
  const slot = K.moved(K.boxBetween([8, -0.3, -1], [12, 0.3, 30]), m4Rot(angle, [0, 0, 0], Z));
  const slotted = K.cut(K.cylinder(10, 20, [0, 0, 0], Z), [slot]);
  expect(K.facesOf(slotted).filter(face => K.surfaceType(face) === 'CYLINDRE')).toHaveLength(1);
});

test('a ball on a slope touches it in one point, and no face without a size is left there', () => {
  const slope = frameMatrix(planeFromNormal([6, 0, 8], [0.6, 0, 0.8]));
  const [wall, ball] = [K.moved(K.boxBetween([-15, -15, 0], [15, 15, 10]), slope), K.sphere(10, [0, 0, 0])];
  for (const joined of [K.fuse([wall, ball]), K.fuse([ball, wall])]) {
    expect(K.facesOf(joined)).toHaveLength(7);
    expect(meshVolume(K.closedMesh(joined)) / K.volume(joined)).toBeCloseTo(1, 2);
  }
});

test.each([1e-7, 1e-6, 1e-4])('a ball is halved by a wall that passes its middle at %s mm', gap => {
  const [ball, half] = [K.sphere(10, [0, 0, 0]), (2 / 3) * Math.PI * 1000];
  for (const min of [[gap, -20, -20], [-20, gap, -20], [-20, -20, gap]] as Vec3[]) {
    const block = K.boxBetween(min, [20, 20, 20]);
    expect(K.volume(K.cut(ball, [block]))).toBeCloseTo(half, 0);
    expect(K.volume(K.common(ball, [block]))).toBeCloseTo(half, 0);
    expect(K.volume(K.fuse([ball, block]))).toBeCloseTo(half + K.volume(block), 0);
  }
}); // biome-ignore format: a short list

test('a bar whose ridge runs through the pole of a ball is cut, joined and shared rightly', () => {
  const corners: Vec3[] = [[-4, 0, 8], [-4, 4, 4], [-4, 0, 0], [-4, -4, 4]]; // biome-ignore format: points
  const [ball, bar] = [K.sphere(8, [0, 0, 0]), K.extrude(K.polygonFace(corners), [12, 0, 0])];
  const shared = K.volume(K.common(ball, [bar]));
  expect(shared).toBeCloseTo(332.91, 1);
  expect(K.volume(K.cut(bar, [ball]))).toBeCloseTo(K.volume(bar) - shared, 3);
  expect(K.volume(K.fuse([ball, bar]))).toBeCloseTo(K.volume(ball) + K.volume(bar) - shared, 3);
});

test('a ring as high as a box, whose edges touch it, is cut out of it', () => {
  const [ring, box] = [K.torus(2, 1, [0, 0, 0], Z), K.boxBetween([0, -3, -1], [2, 3, 1])];
  const shared = K.volume(K.common(ring, [box]));
  expect(shared).toBeCloseTo(15.363, 2);
  expect(K.volume(K.cut(box, [ring]))).toBeCloseTo(24 - shared, 3);
});

test.each([1e-6, 3e-5])(
  'a cone is halved within moments by a wall that passes its tip at %s mm',
  gap => {
    const [cone, block] = [K.cone([0, 0, 0], Z, 12, 20), K.boxBetween([gap, -20, -20], [20, 20, 30])];
    const half = K.volume(cone) / 2;
    const halves = [K.cut(cone, [block]), K.common(cone, [block])].map(K.volume);
    expect(halves).toEqual([expect.closeTo(half, 0), expect.closeTo(half, 0)]);
    expect(K.volume(K.fuse([cone, block]))).toBeCloseTo(half + K.volume(block), 0);
  },
  20_000,
);

test('a merger of faces that fails leaves the seams', () => {
  const [a, b] = [K.cylinder(3, 3, [2, 6, 8], X), K.cylinder(4, 6, [4, 1, 7], Y)];
  expect(K.volume(K.fuse([a, b]))).toBeCloseTo(K.volume(a) + K.volume(b) - K.volume(K.common(a, [b])), 2);
});

test('a floor is not made one with a far part of itself around a piece that was parted on purpose', () => {
  const [block, piece] = [K.boxBetween([0, 0, 0], [50, 50, 30]), K.boxBetween([0, 10, 0], [10, 30, 5])];
  const parted = K.fuseKeepingSeams([K.cut(block, [piece]), piece]);
  const union = K.fuse([parted, K.translated(parted, [20, 0, 0])]);
  expect(K.isValid(union)).toBe(true);
  expect(K.volume(union)).toBeCloseTo(70 * 50 * 30, 3);
});

test.each<{ at: Vec3; along: Vec3 }>([
  { at: [1, 2, 5], along: X },
  { at: [4, 2, 2], along: Z },
])('a ball is crossed by a bar that grazes the plane of its middle: %o', ({ at, along }) => {
  const [ball, bar] = [K.sphere(3, [7, 5, 8]), K.cylinder(3, 12, at, along)];
  const shared = K.volume(ball) - K.volume(K.cut(ball, [bar]));
  expect(shared).toBeGreaterThan(1);
  expect(K.volume(K.common(bar, [ball]))).toBeCloseTo(shared, 1);
  expect(K.volume(K.fuse([ball, bar]))).toBeCloseTo(K.volume(ball) + K.volume(bar) - shared, 1);
});

test('solids on a grid, which often touch, join and cut to the volume of what they share', () => {
  const { whole } = dice(43);
  const point = (): Vec3 => [whole(0, 8), whole(0, 8), whole(0, 8)];
  const solid = () => {
    const at = point();
    if (whole(0, 2)) return K.cylinder(whole(1, 4), whole(1, 9), at, [X, Y, Z][whole(0, 2)]);
    return K.boxBetween(at, [at[0] + whole(1, 6), at[1] + whole(1, 6), at[2] + whole(1, 6)]);
  };
  for (let i = 0; i < 150; i++) {
    const [a, b] = [solid(), solid()];
    const shared = K.volume(K.common(a, [b]));
    const [joined, rest] = [K.fuse([a, b]), K.cut(a, [b])];
    const wanted = [K.volume(a) + K.volume(b) - shared, K.volume(a) - shared];
    const found = [joined, rest].map(K.volume);
    found.forEach((v, k) => {
      expect(Math.abs(v - wanted[k]), `pair ${i}: ${found}, not ${wanted}`).toBeLessThan(0.01 + 1e-3 * v);
    });
    expect(K.solidsOf(joined).every(s => K.volume(s) > 0)).toBe(true);
  }
});

test('a post that a ring grazes from within is cut alike at a tiny size', () => {
  const restOf = (size: number) => {
    const post = K.cylinder(4 * size, 8 * size, [0, 0, -4 * size], Z);
    return K.cut(post, [K.torus(8 * size, 4 * size, [0, 4 * size, 0], Z)]);
  };
  const [usual, tiny] = [1, 0.01].map(restOf);
  expect(K.volume(tiny) * 1e6).toBeCloseTo(K.volume(usual), 3);
  expect(K.facesOf(tiny)).toHaveLength(K.facesOf(usual).length);
});

test('a block whose corner touches the rim of a turned part leaves it whole', () => {
  const drawn = (id: string, plane: object, points: number[][]) => ({
    id,
    type: 'sketch',
    plane,
    constraints: [],
    entities: points.map((a, i) => ({ id: `${id}${i}`, t: 'line', a, b: points[(i + 1) % points.length] })),
  });
  const records = [
    drawn('s', { o: [-4, 0, -4], x: X, n: [0, -1, 0] }, [[4, 0], [8, 4], [4, 8], [0, 4]]),
    { id: 'ring', type: 'revolve', op: 'new', sketch: 's', axis: 'y', angle: 360 },
    { id: 'both', type: 'mirror', plane: 'XY', join: true },
    { id: 'four', type: 'cpattern', n: 2, axis: 'z' },
    { id: 'block', type: 'box', op: 'join', w: 8, d: 8, h: 8, at: [-12, -4, 4] },
  ]; // biome-ignore format: a table
  const { bodies } = regenerate(records as unknown as FeatureRecord[]);
  const whole = K.compound(bodies.map(body => body.shape));
  expect(K.isValid(whole)).toBe(true);
  expect(meshVolume(K.closedMesh(whole))).toBeGreaterThan(1880);
});

test('a plate with a pit as deep as it is thick is parted right through the point where they touch', () => {
  const block = K.boxBetween([-15, -15, 0], [15, 15, 6]);
  const pitted = [K.sphere(6, [0, 0, 6]), K.cone([0, 0, 6], [0, 0, -1], 6, 6)].map(pit =>
    K.cut(block, [pit]),
  );
  const parts: [Vec3, number][] = [[[-20, 0, -2], 1 / 2], [[0, 0, -2], 1 / 4]]; // biome-ignore format: a small table
  for (const plate of pitted)
    for (const [low, share] of parts) {
      const tool = K.boxBetween(low, [20, 20, 9]);
      const whole = K.volume(plate);
      // Walls may end up half a micrometre aside.
      expect((whole - K.volume(K.cut(plate, [tool]))) / whole).toBeCloseTo(share, 3);
      expect(K.volume(K.common(plate, [tool])) / whole).toBeCloseTo(share, 3);
      expect((K.volume(tool) - K.volume(K.cut(tool, [plate]))) / whole).toBeCloseTo(share, 3);
    }
});

test('a cone is cut out with its tip where a round hollow touches the side', () => {
  const side = K.boxBetween([-4, -12, -12], [4, 20, 20]);
  const block = K.cut(side, [K.sphere(4, [0, 0, 4])]);
  const notched = K.cut(block, [K.cone([-4, -12, 4], [0, 1, 0], 3, 12)]);
  expect(K.isValid(notched)).toBe(true);
  // Triangles on the ball fill a little of it.
  expect(meshVolume(K.closedMesh(notched))).toBeCloseTo(7868, -1);
});

test('a block shares what it should with a plate in which a standing ring comes to the far side', () => {
  const side = K.boxBetween([-12, -8, -20], [20, 0, 12]);
  const plate = K.cut(side, [K.torus(8, 2, [8, 2, -8], [0, 0, 1])]);
  // Its edge runs through the point where they touch.
  const block = K.boxBetween([8, -9, -28], [28, 22, -8]);
  const left = K.volume(K.cut(plate, [block]));
  expect(left).toBeCloseTo(6841.27, 1);
  expect(K.volume(K.common(plate, [block]))).toBeCloseTo(K.volume(plate) - left, 1);
});
