import { beforeAll, expect, test } from 'vitest';
import { cross, dot, len, sub, type Vec3 } from '../../../../base/vec';
import { regenerate } from '../..';
import type { FeatureRecord } from '../../types';
import { cut } from '../boolean/booleans';
import { polygonFace } from '../build/curves';
import { boxBetween, cylinder, sphere, torus } from '../build/solids';
import { revolve } from '../build/sweeps';
import { closedMesh } from './closed-mesh';
import { volOf } from '../measure/sizes';
import { Skin as Membership } from './membership';
import { mendSkin, type Skin } from './mend';
import { meshShape } from './display-mesh';
import { loadKernel } from '../node';

beforeAll(loadKernel);

function inspect({ pos, idx }: { pos: ArrayLike<number>; idx: ArrayLike<number> }) {
  const sides = new Set<string>();
  let [volume, flat] = [0, 0];
  for (let t = 0; t < idx.length; t += 3) {
    const v = [idx[t], idx[t + 1], idx[t + 2]];
    const [a, b, c] = v.map((i): Vec3 => [pos[3 * i], pos[3 * i + 1], pos[3 * i + 2]]);
    for (const k of [0, 1, 2]) sides.add(`${v[k]} ${v[(k + 1) % 3]}`);
    volume += dot(a, cross(b, c)) / 6;
    if (len(cross(sub(b, a), sub(c, a))) < 1e-9) flat++;
  }
  const open = [...sides].filter(side => !sides.has(side.split(' ').reverse().join(' '))).length;
  return { volume, faults: { open, flat, twice: idx.length - sides.size } };
}
const SOUND = { open: 0, flat: 0, twice: 0 };
const fillet = (radius: number, select: string) => ({ type: 'fillet', radius, edges: { select } });

test.each<[string, object[]]>([
  ['a mirrored disc', [{ type: 'cylinder', radius: 44, height: 12 }, fillet(2, 'circular'), { type: 'mirror', plane: 'XY', join: true }]],
  ['a pin on a rounded block', [{ type: 'box', size: [62, 42, 34] }, fillet(1, 'top'), { type: 'cylinder', radius: 8, height: 42, at: [15, -14, 0], op: 'join' }]],
  ['a ring that touches one of two blocks', [{ type: 'box', size: [8, 8, 8], at: [-4, -4, -8] }, { type: 'box', size: [8, 8, 8], at: [-8, 0, 0], op: 'join' }, { type: 'torus', R: 8, r: 4, at: [0, 0, -4], op: 'join' }]],
  ['a case whose rim is all fillet, with its walls parted', [{ type: 'box', size: [38, 42, 26] }, fillet(1, 'vertical'), { type: 'shell', thickness: 1, faces: { select: 'top' } }, { type: 'fillet', radius: 1, edges: [[0, -21, 26]] }, { type: 'splitface', plane: { o: [1, 3, 15], x: [1, -0.5, 0], n: [1, 2, 0.5] } }]],
  ['a block with round corners', [{ type: 'box', size: [30, 20, 10] }, fillet(3, 'all')]],
])('%s is closed after each step was shown', (_, steps) => {
  const features = steps.map((step, i) => ({ id: `f${i}`, ...step }) as FeatureRecord);
  for (let n = 1; n <= features.length; n++) {
    const { bodies, errors } = regenerate(features, n);
    const [{ shape }] = bodies;
    meshShape(shape, 0.02 * n, 0.15);
    const { volume, faults } = inspect(closedMesh(shape));
    expect([errors, faults]).toEqual([{}, SOUND]);
    expect(volume / volOf(shape)).toBeCloseTo(1, 2);
  }
}); // biome-ignore format: a table

test('a hole that begins and ends in the tip of a cone stays open, also after the next cut', () => {
  const outline: Vec3[] = [[4, 0, -4], [8, 0, 0], [4, 0, 4], [0, 0, 0]]; // biome-ignore format: points
  let shape = revolve(polygonFace(outline), [0, 0, 0], [0, 0, 1]);
  for (const tool of [sphere(12, [-4, 8, 8]), torus(4, 2, [0, -8, -8], [1, 0, 0])]) {
    shape = cut(shape, [tool]);
    const { volume, faults } = inspect(closedMesh(shape));
    expect(faults).toEqual(SOUND);
    expect(volume / volOf(shape)).toBeCloseTo(1, 2);
  }
});

test('a flat face that is touched along a line up to its rim is there', () => {
  const bar = boxBetween([-4, -4, -8], [4, 4, 8]);
  const shape = cut(sphere(8, [4, 0, 0]), [bar, cylinder(8, 8, [0, -4, 4], [-1, 0, 0])]);
  const { volume, faults } = inspect(closedMesh(shape));
  expect(faults).toEqual(SOUND);
  expect(volume / volOf(shape)).toBeCloseTo(1, 2);
  const { vertices, triangles } = meshShape(shape, 0.02, 0.15).meshData;
  expect(inspect({ pos: vertices, idx: triangles }).volume / volOf(shape)).toBeCloseTo(1, 2);
});

test('triangles follow the inner wall of a vase beside a spout', () => {
  const rings = [20, 24, 27, 29].map((r, i) => {
    const plane = { o: [0, 0, 22 * i], x: [1, 0, 0], n: [0, 0, 1] };
    return { id: `k${i}`, type: 'sketch', plane, entities: [{ t: 'circle', c: [0, 0], r }] };
  });
  const spout = { type: 'cylinder', height: 60, at: [0, 0, 29], dir: [1, 0, 0] };
  const steps = [
    ...rings,
    { id: 'l', type: 'loft', sketches: rings.map(({ id }) => id), seamless: true },
    { id: 's', type: 'shell', thickness: 2.8, faces: { select: 'top' } },
    { id: 'j', ...spout, radius: 5, op: 'join' },
    { id: 'c', ...spout, radius: 4, op: 'cut' },
  ];
  const [{ shape }] = regenerate(steps as object[] as FeatureRecord[]).bodies;
  const skin = new Membership(closedMesh(shape));
  // Across from the spout that wall begins 21.96 from the axis.
  const before = Array.from({ length: 80 }, (_, i): Vec3 => {
    const a = Math.PI / 2 + (Math.PI * i) / 80;
    return [21.8 * Math.cos(a), 21.8 * Math.sin(a), 27.15];
  });
  expect(before.filter(p => skin.has(p))).toEqual([]);
});

/** A tetrahedron with a fifth corner in the middle of the side from corner 0 to corner 1. */
const tetrahedron = (...idx: number[]): Skin => ({
  pos: [0, 0, 0, 6, 0, 0, 0, 6, 0, 0, 0, 6, 3, 0, 0],
  idx: [0, 3, 2, 1, 2, 3, ...idx],
  face: new Array(2 + idx.length / 3).fill(0),
});

test('a T-junction is mended, a missing face is not made up', () => {
  const cracked = tetrahedron(0, 2, 1, 0, 4, 3, 4, 1, 3);
  expect([mendSkin(cracked, 0.01), inspect(cracked)]).toEqual([true, { volume: 36, faults: SOUND }]);
  expect(mendSkin(tetrahedron(0, 2, 1), 0.01)).toBe(false);
});

test.each<[string, object, object]>([
  ['shorter', { at: [-0.68, -4.91, -1.64], radius: 11.18, pitch: 5, height: 11.44, section: 1.17 },
    { type: 'offsetface', faces: [[10.5, -4.91, -1.64]], distance: -1.34 }],
  ['cut', { at: [-4.43, 0.27, 3.78], radius: 12.92, pitch: 2.9, height: 3, section: 1.48 },
    { type: 'box', op: 'cut', w: 9.27, d: 18.92, h: 16.32, at: [-14.49, 4.4, -7.4] }],
])('no part of a coil is left out once it is %s', (_, coil, change) => {
  const records = [{ id: 'a', type: 'coil', ...coil }, { id: 'b', ...change }] as unknown as FeatureRecord[];
  const { bodies, errors } = regenerate(records);
  expect(errors).toEqual({});
  const [{ shape }] = bodies;
  const { volume, faults } = inspect(closedMesh(shape));
  expect(faults).toEqual(SOUND);
  expect(volume / volOf(shape)).toBeGreaterThan(0.98);
  const { vertices, triangles } = meshShape(shape, 0.02, 0.15).meshData;
  expect(inspect({ pos: vertices, idx: triangles }).volume / volOf(shape)).toBeGreaterThan(0.98);
}); // biome-ignore format: a table
