import { expect, test } from 'vitest';
import { entPt, getPt, paramSlots, pointKeys, type SketchEntity } from '.';

const at = (x: number, y: number) => [x, y].map(v => expect.closeTo(v, 9));

test.each<[SketchEntity, Record<string, unknown>, number]>([
  [{ id: 'e', t: 'line', a: [0, 0], b: [4, 2] }, { a: at(0, 0), b: at(4, 2) }, 4],
  [
    { id: 'e', t: 'arc', c: [1, 1], r: 2, a0: 0, a1: Math.PI / 2 },
    { s: at(3, 1), e: at(1, 3), c: at(1, 1) },
    5,
  ],
  [{ id: 'e', t: 'ellipse', c: [1, 1], rx: 2, ry: 3 }, { c: at(1, 1) }, 5],
  [
    {
      id: 'e',
      t: 'spline',
      pts: [
        [0, 0],
        [1, 2],
      ],
    },
    { i0: at(0, 0), i1: at(1, 2) },
    4,
  ],
  [
    { id: 'e', t: 'rect', a: [5, 6], b: [1, 2] },
    { q0: at(5, 6), q1: at(1, 6), q2: at(1, 2), q3: at(5, 2) },
    4,
  ],
  [
    { id: 'e', t: 'polygon', c: [0, 0], r: 2, n: 4 },
    { c: at(0, 0), q0: at(2, 0), q1: at(0, 2), q2: at(-2, 0), q3: at(0, -2) },
    4,
  ],
  [{ id: 'e', t: 'curve3', pts: [[0, 0, 1]] }, {}, 0],
])('named points and free numbers of $t', (e, points, slots) => {
  expect(Object.fromEntries(pointKeys(e).map(k => [k, entPt(e, k)]))).toEqual(points);
  expect(paramSlots(e)).toHaveLength(slots);
});

test('references', () => {
  const line: SketchEntity = { id: 'l', t: 'line', a: [0, 0], b: [4, 2] };
  expect(getPt([line], { e: 'O', k: 'a' })).toEqual([0, 0]);
  expect(getPt([line], { e: 'l', k: 'm' })).toEqual([2, 1]);
  for (const ref of [{ e: 'gone', k: 'a' }, { e: 'l' }, { e: 'l', k: 'i0' }, { e: 'l', k: 'constructor' }])
    expect(getPt([line], ref)).toBeUndefined();
});
