import { BoxGeometry } from 'three';
import { expect, test } from 'vitest';
import { occlusionGrid } from './occlusion';

test('material is found inside a part, half of it at its wall, and none away from it', () => {
  const { attributes, index } = new BoxGeometry(64, 64, 32).translate(32, 32, 16);
  const block = { points: attributes.position.array, triangles: index!.array, weight: 1 };
  const { origin, cell, size, data } = occlusionGrid([block, block], [0, 0, 0], [64, 64, 32]);
  const near = (...p: number[]) => {
    const [x, y, z] = p.map((v, i) => Math.floor((v - origin[i]) / cell));
    return data[2 * (x + size[0] * (y + size[1] * z))] / 255;
  };
  expect([near(32, 32, 16), near(32, 32, 36), near(-4, 32, 16)]).toEqual([1, 0, 0]);
  expect(near(32, -0.5, 16) + near(32, 0.5, 16)).toBeCloseTo(1);
});
