import { beforeAll, expect, test } from 'vitest';
import { holeRows } from '../../drawing/tables';
import { block, built } from '../../kernel/features/built.test-kit';
import { loadKernel } from '../../kernel/occt/node';
import { contextOf } from '../parts.test-kit';

beforeAll(loadKernel);

const rim = { edges: [[11.6, 15, 30]] };

test.each<[string, object, object[], string[]]>([
  ['countersunk', { csink: { d: 18 } }, [], ['12']],
  ['chamfered', {}, [{ id: 'c', type: 'chamfer', distance: 1, ...rim }], ['12']],
  ['rounded', {}, [{ id: 'r', type: 'fillet', radius: 2, ...rim }], ['12']],
  ['countersunk from below', { points: [[15, 15, 0]], n: [0, 0, -1], csink: { d: 18 } }, [], ['12']],
  ['counterbored', { cbore: { d: 11, depth: 5 } }, [], ['5', '7']],
  [
    'in line with one from below',
    {},
    [{ id: 'l', type: 'hole', points: [[15, 15, 0]], n: [0, 0, -1], diameter: 6.8, depth: 9 }],
    ['12', '9'],
  ],
])('the depth of a blind hole that is %s', (_, form, after, depths) => {
  const hole = {
    id: 'h',
    type: 'hole',
    points: [[15, 15, 30]],
    n: [0, 0, 1],
    diameter: 6.8,
    depth: 12,
    ...form,
  };
  const ctx = contextOf(...built(block('b', [0, 0], [30, 30], 30), hole, ...after).shapes);
  expect(
    holeRows(ctx.holes(), [0, 0], 'mm')
      .slice(1)
      .map(row => row[4]),
  ).toEqual(depths);
});
