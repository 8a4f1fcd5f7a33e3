import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../occt/node';
import { built } from '../built.test-kit';

beforeAll(loadKernel);

test.each([
  [8, 12, false, ''],
  [10.8, 12, false, 'cuts through'],
  [10, 13, true, ''],
  [10, 11.2, true, 'cuts through'],
])('a thread of pitch 2.5 on a tube of radii %d and %d, inside: %s', (inner, outer, internal, said) => {
  const tube = [outer, inner].map((radius, i) => ({
    id: `r${i}`,
    type: 'cylinder',
    radius,
    height: 15,
    op: i ? 'cut' : 'new',
  }));
  const face = { o: [0, internal ? inner : outer, 4] };
  const { warning } = built(...tube, {
    id: 't',
    type: 'thread',
    modeled: true,
    face,
    internal,
    pitch: 2.5,
    length: 8,
  });
  expect([warning !== '', warning]).toEqual([said !== '', expect.stringContaining(said)]);
});

test('a thread on the rounded corner of a cup says that it cuts into the walls', () => {
  const cup = [
    { id: 'b', type: 'box', w: 30, d: 22, h: 12 },
    { id: 'f', type: 'fillet', radius: 2, edges: { select: 'vertical' } },
    { id: 'h', type: 'shell', thickness: 2, faces: { select: 'top' } },
  ];
  const face = { o: [-13 - Math.SQRT2, 9 + Math.SQRT2, 8] };
  const thread = { id: 't', type: 'thread', modeled: true, pitch: 1.5, length: 8, face };
  expect(built(...cup, thread).warning).toContain('beside this face');
});

test('a thread whose shaft has grown since its size was chosen says so', () => {
  const said = (radius: number, fields: object) => {
    const rod = { id: 'r', type: 'cylinder', radius, height: 15 };
    const thread = {
      id: 't',
      type: 'thread',
      modeled: true,
      face: { o: [radius, 0, 4] },
      length: 3,
      ...fields,
    };
    const { moved, warning } = built(rod, thread);
    return { sizedFor: moved.t?.sizedFor, isSaid: warning.startsWith('M') };
  };
  const grown = (from: number, to: number, size: string) => {
    const { sizedFor, isSaid } = said(from, { size, pitch: 1.75 });
    return [isSaid, said(to, { size, pitch: 1.75, sizedFor }).isSaid];
  };
  expect(grown(6, 8, 'M12')).toEqual([false, true]);
  // No standard size fits such a neck.
  expect(grown(14, 16, 'M20')).toEqual([false, false]);
});
