import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../../occt/node';
import { block, built, cube } from '../../built.test-kit';
import { dome, oval, rod } from '../curved.test-kit';

beforeAll(loadKernel);

const cutOff = (id: string, [x, y]: number[]) => ({
  ...block(id, [x, y], [x + 20, y + 20], 20, -5),
  op: 'cut',
});

test.each([
  ['round corners', [cube, { id: 'f', type: 'fillet', edges: { select: 'vertical' }, radius: 2 }], 10],
  ['a hole', [cube, rod('h', 1, 20, { op: 'cut', at: [2, 2, -5] })], 7],
  ['an oval', oval, 3],
  ['a wall along a spline', dome, 6],
  ['a shaft with a corner cut out of it', [rod('s', 5, 10, { at: [5, 5, 0] }), cutOff('k', [5, 5])], 5],
])('%s: no line is left where a pushed end was', (_, part, faces) => {
  const push = (z: number, distance: number) => ({
    id: `p${z}`,
    type: 'presspull',
    face: { p: [4, 4, z] },
    distance,
  });
  const grown = built(...part, push(10, 3), push(0, 2));
  expect(grown.faces).toEqual([faces]);
  expect(grown.volumes[0]).toBeCloseTo(1.5 * built(...part).volumes[0], 2);
});
