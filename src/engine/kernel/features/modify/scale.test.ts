import { beforeAll, expect, test } from 'vitest';
import { volume } from '../../occt';
import { loadKernel } from '../../occt/node';
import { runFeature } from '../../regenerate';
import type { FeatureRecord } from '../../types';
import { built, cube, made } from '../built.test-kit';

beforeAll(loadKernel);

test.each<[string, object, number[][]]>([
  ['about the middle', {}, [[-5, -5, -5], [15, 15, 15]]],
  ['about the origin', { center: 'origin' }, [[0, 0, 0], [20, 20, 20]]],
  ['about a point', { center: [10, 0, 0] }, [[-10, 0, 0], [10, 20, 20]]],
])('%s', (_, fields, box) => {
  expect(made('scale', { factor: 2, ...fields }).boxes).toEqual([box]);
}); // biome-ignore format: a table

test('only bodies of triangles stretch', () => {
  const stretch = { id: 's', type: 'scale', center: 'origin', kxyz: [2, 1, 0] } as FeatureRecord;
  expect(() => built(cube, stretch)).toThrow('Non-uniform scale works on mesh bodies');
  const { bodies } = built(cube);
  bodies[0].meshBody = true;
  runFeature(stretch, bodies, {});
  expect([volume(bodies[0].shape), bodies[0].mesh]).toEqual([expect.closeTo(2000, 6), true]);
});
