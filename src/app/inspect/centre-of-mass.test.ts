import { beforeAll, expect, test } from 'vitest';
import { shapeFromTriangles } from '../../engine/kernel/occt';
import { loadKernel } from '../../engine/kernel/occt/node';
import { boxMesh } from '../../engine/meshops/samples.test-kit';
import { centreOf } from './centre-of-mass';

beforeAll(loadKernel);

test('an open mesh has no centre of mass', () => {
  const { pos, idx } = boxMesh([8, 6, 4]);
  const centre = (from: number) =>
    centreOf({ key: 'm', name: 'Mesh', shape: shapeFromTriangles(pos, idx.slice(from)), meshBody: true });
  expect(centre(0)?.map(v => Math.abs(v))).toEqual([4, 3, 2].map(v => expect.closeTo(v, 6)));
  expect(centre(3)).toBeNull();
});
