import { beforeEach, expect, test } from 'vitest';
import { A } from '../state';
import { healPicks } from './heal';
import { noResult } from './state';

const refs = { edge: {} } as any;
const moved = (id: string) =>
  ({
    ...noResult(),
    refs: { [id]: refs },
    remaps: {
      [id]: [
        [
          [1, 2, 3],
          [7, 8, 9],
        ],
      ],
    },
  }) as any;

beforeEach(() => {
  A.cmd = null;
  A.dirty = false;
});

test('a stored pick follows its point; what belongs to a sketch or its plane stays', () => {
  const p = [1, 2, 3];
  A.features = [
    {
      id: 'f',
      type: 'fillet',
      near: [1.0004, 2.0004, 2.9996],
      off: [1, 2, 3.0005],
      edges: [{ mid: [...p] }],
      plane: { o: [...p], x: [...p], n: [...p], from: [...p] },
      entities: [{ a: [...p] }],
      profilePts: [[...p]],
    },
  ];
  healPicks(moved('f'));
  const there = [7, 8, 9];
  expect(A.features[0]).toEqual({
    id: 'f',
    type: 'fillet',
    near: there,
    off: [1, 2, 3.0005],
    edges: [{ mid: there }],
    plane: { o: p, x: p, n: p, from: there },
    entities: [{ a: p }],
    profilePts: [p],
    refs,
  });
  expect(A.dirty).toBe(true);
});

test('a dialog that is only open changes no record; after it, the records follow', () => {
  A.features = [{ id: 'f', type: 'fillet', p: [1, 2, 3] }];
  A.cmd = { preview: { id: 'new' } } as any;
  healPicks(moved('f'));
  expect([A.features, A.dirty]).toEqual([[{ id: 'f', type: 'fillet', p: [1, 2, 3] }], false]);
  A.cmd = null;
  healPicks(noResult());
  expect(A.features[0].p).toEqual([7, 8, 9]);
});
