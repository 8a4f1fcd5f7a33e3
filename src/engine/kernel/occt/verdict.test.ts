// Results that look right at a glance and are not.
import { beforeAll, expect, test } from 'vitest';
import { built } from '../features/built.test-kit';
import { closedMesh, isValid } from '.';
import { loadKernel } from './node';

beforeAll(loadKernel);

test('a bore just as wide as the cavity in a neck leaves a whole solid', () => {
  const outline = [[0, 0], [38, 0], [38, 28.5], [10, 47], [10, 65.5], [0, 65.5]]; // biome-ignore format: a list
  const { shapes } = built(
    {
      id: 's',
      type: 'sketch',
      plane: { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] },
      constraints: [],
      entities: outline.map((a, i) => ({ id: `e${i}`, t: 'line', a, b: outline[(i + 1) % outline.length] })),
    },
    { id: 'bottle', type: 'revolve', sketch: 's', axis: 'y', angle: 360 },
    { id: 'key', type: 'box', at: [64.5, 0, -5], w: 76, d: 11.4, h: 16.4, op: 'cut' },
    { id: 'wall', type: 'shell', faces: [], thickness: 0.9 },
    { id: 'collar', type: 'cylinder', at: [0, 0, 62.5], radius: 13, height: 2, op: 'join' },
    { id: 'bore', type: 'cylinder', at: [0, 0, 61.5], radius: 9.1, height: 10, op: 'cut' },
  );
  expect(shapes.map(isValid)).toEqual([true]);
  expect(closedMesh(shapes[0]).idx.length).toBeGreaterThan(0);
});
