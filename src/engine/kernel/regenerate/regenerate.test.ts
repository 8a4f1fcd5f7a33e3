import { beforeAll, expect, test } from 'vitest';
import { bodyInfo, meshShape, regenerate } from '..';
import { loadKernel } from '../occt/node';

beforeAll(loadKernel);

test('a box stands on its point', () => {
  const { bodies, errors } = regenerate([
    { id: 'bx1', type: 'box', at: [0, 0, 5], w: 10, size: [99, 20, 30] },
  ]);
  expect(errors).toEqual({});
  expect(bodyInfo(bodies[0])).toMatchObject({
    ...{ key: 'bx1', name: 'Body1', min: [-5, -10, 5], max: [5, 10, 35], volume_mm3: 6000 },
    ...{ faces: 6, edges: 12 },
  });
  const mesh = meshShape(bodies[0].shape, 0.1, 0.3);
  expect(mesh.meshData.triangles.length).toBe(36);
  expect(mesh.edgeMids.size).toBe(12);
});
