import { beforeAll, beforeEach, expect, test } from 'vitest';
import { volume } from '../../../engine/kernel/occt';
import { loadKernel } from '../../../engine/kernel/occt/node';
import { A } from '../../state';
import { healPicks } from './heal';
import { rebuild } from '../rebuild';
import { noResult } from '../state';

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

test('what a feature without picks has to remember is kept, too', () => {
  A.features = [{ id: 's', type: 'splitbody' }];
  healPicks({ ...noResult(), moved: { s: { pieceNames: [['a']] } } } as any);
  expect(A.features[0]).toEqual({ id: 's', type: 'splitbody', pieceNames: [['a']] });
  expect(A.dirty).toBe(false);
});

beforeAll(loadKernel);

test('a draft from the top face keeps the top as it is, however often the height changes', () => {
  const sides = [[5, 0, 4], [-5, 0, 4], [0, 5, 4], [0, -5, 4]]; // biome-ignore format: points
  const plane = { o: [1, 1, 10], x: [1, 0, 0], n: [0, 0, 1] };
  const box = { id: 'b', type: 'box', w: 10, d: 10, h: 10, op: 'new' };
  A.features = [box, { id: 'd', type: 'draft', faces: sides, angle: 5, plane, onFaces: true }] as any;
  const narrow = (h: number) => 10 - 2 * h * Math.tan((5 * Math.PI) / 180);
  for (const h of [10, 14, 8, 12]) {
    A.features[0].h = h;
    rebuild();
    const { bodies, warnings } = A.result;
    const [foot, top] = [Math.min, Math.max].map(pick => pick(10, narrow(-h)));
    const prism = (h / 3) * (foot ** 2 + foot * top + top ** 2);
    expect([volume(bodies[0].shape), warnings], `${h} high`).toEqual([expect.closeTo(prism, 2), {}]);
  }
});
