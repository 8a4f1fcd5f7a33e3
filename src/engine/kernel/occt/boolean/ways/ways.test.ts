import { beforeAll, expect, test } from 'vitest';
import { regenerate } from '../../..';
import '../../../features';
import type { FeatureRecord } from '../../../types';
import type { Vec2 } from '../../../../../base/vec';
import { cylinder, fuse, isValid, torus, volume } from '../..';
import { loadKernel } from '../../node';
import { withPatience } from '../../runtime/patience';
import { firstWay, tried } from './ways';

beforeAll(loadKernel);

test('a free form that is all but round is bored out along its wall without a long search', () => {
  const corners: Vec2[] = [[-18, -14], [18, -14], [18, 14], [-18, 14]]; // biome-ignore format: a list
  const sketch = (id: string, z: number, entities: object[]) => ({ id, type: 'sketch', plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] }, constraints: [], entities }); // biome-ignore format: a record
  const bottle = [
    sketch('low', 0, corners.map((a, i) => ({ id: `l${i}`, t: 'line', a, b: corners[(i + 1) % 4] }))), // biome-ignore format: one line
    sketch('high', 40, [{ id: 'c', t: 'circle', c: [0, 0], r: 9 }]),
    { id: 'body', type: 'loft', sketches: ['low', 'high'], op: 'new', ruled: true },
    { id: 'neck', type: 'cylinder', radius: 9, height: 12, at: [0, 0, 40], op: 'join' },
    { id: 'wall', type: 'shell', thickness: 1.5, faces: [[0.1, 0.2, 52]], direction: 'inside' },
  ];
  const { shape } = regenerate(bottle as unknown as FeatureRecord[]).bodies[0];
  const drill = cylinder(7.5, 6, [0, 0, 39], [0, 0, 1]);
  const way = firstWay([shape, drill]);
  const bored = withPatience(50_000, () => tried('BRepAlgoAPI_Cut', [shape], [drill], way)).result;
  expect(isValid(bored)).toBe(true);
  expect(volume(bored)).toBeCloseTo(7381.717, 1);
});

test('of several solids only those that cross badly are tried in other ways', () => {
  const rings = [0, 4, 8].map(x => torus(4, 2, [x, 0, 0], [0, 0, 1]));
  expect(volume(withPatience(250_000, () => fuse(rings)))).toBeCloseTo(689.653, 2);
});

test('a rim through the pole of a ball leaves no gaping corner', () => {
  const corners: Vec2[] = [[4, 0], [8, 4], [4, 8], [0, 4]]; // biome-ignore format: a list
  const records = [
    { id: 'ball', type: 'sphere', op: 'new', radius: 8, at: [-8, 4, 0] },
    { id: 's', type: 'sketch', plane: { o: [-8, 0, -8], x: [1, 0, 0], n: [0, -1, 0] }, constraints: [], entities: corners.map((a, i) => ({ id: `l${i}`, t: 'line', a, b: corners[(i + 1) % 4] })) }, // biome-ignore format: a record
    { id: 'ring', type: 'revolve', op: 'join', sketch: 's', axis: 'y', angle: 270 },
  ];
  const { bodies } = regenerate(records as unknown as FeatureRecord[]);
  expect(bodies.map(body => volume(body.shape))).toEqual([expect.closeTo(2321.348, 2)]);
});

test('a block with a round groove is joined with its mirror image, whose groove touches its own', () => {
  const records = [
    { id: 'block', type: 'box', w: 25, d: 15, h: 15 },
    { id: 'groove', type: 'torus', R: 10, r: 5, at: [10, 5, 5], dir: [0, 0, 1], op: 'cut' },
    { id: 'both', type: 'mirror', plane: 'YZ', join: true },
  ];
  const { bodies, errors } = regenerate(records as unknown as FeatureRecord[]);
  expect(errors).toEqual({});
  expect(bodies.map(body => volume(body.shape))).toEqual([expect.closeTo(4885.421, 2)]);
});
