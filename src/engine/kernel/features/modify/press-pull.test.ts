// Volumes are worked out from the sizes.
import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../occt/node';
import { made } from '../built.test-kit';

beforeAll(loadKernel);

test.each<[string, number, number]>([
  ['out', 5, 1500],
  ['in', -4, 600],
])('press-pull %s', (_, distance, volume) => {
  expect(made('presspull', { face: { p: [5, 5, 10] }, distance })).toMatchObject({
    volumes: [volume],
    faces: [6],
  });
});

test('a wall that goes all round cannot be pushed one way', () => {
  const post = { id: 'c', type: 'cylinder', radius: 5, height: 10 };
  for (const distance of [1, -1])
    expect(() => made('presspull', { face: { p: [5, 0, 5] }, distance }, post)).toThrow(
      'bends too far round',
    );
});

test.each([
  ['Face not found', { face: { p: [99, 0, 0] }, distance: 1 }],
  ['Distance is zero', { face: { p: [5, 5, 10] }, distance: 0 }],
])('%s', (message, fields) => {
  expect(() => made('presspull', fields)).toThrow(message);
});
