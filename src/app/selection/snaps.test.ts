import { expect, test } from 'vitest';
import { type NearSnap, nearestSnap } from './snaps';

test.each([
  ['midpoint 7, corner 10', 'corner 10'],
  ['midpoint 6, corner 11', 'midpoint 6'],
  ['corner 10, centre 7', 'centre 7'],
  ['corner 5, midpoint 6, corner 4', 'corner 4'],
  ['corner 12, midpoint 13', 'none'],
])('of %s the pointer takes %s', (list, taken) => {
  const snaps = list.split(', ').map((text): NearSnap => {
    const [kind, d] = text.split(' ');
    return { p: [0, 0, 0], kind: kind as NearSnap['kind'], d: Number(d) };
  });
  const found = nearestSnap(snaps);
  expect(found ? `${found.kind} ${found.d}` : 'none').toBe(taken);
});
