import { expect, test } from 'vitest';
import { arcMid, buildChains, buildLoops, type SketchEntity, setTextOutliner, type Vec2 } from '.';

const line = (id: string, a: Vec2, b: Vec2): SketchEntity => ({ id, t: 'line', a, b });
const arc = (id: string, c: Vec2, r: number, a0: number, a1: number): SketchEntity => ({
  id,
  t: 'arc',
  c,
  r,
  a0,
  a1,
});

test.each<[string, Vec2, Vec2]>([
  ['with the arc', [-5, 0], [5, 0]],
  ['against the arc', [5, 0], [-5, 0]],
])('a half circle and its diameter drawn %s close', (_, a, b) => {
  const ents = [line('d', a, b), arc('h', [0, 0], 5, 0, Math.PI)];
  const loops = buildLoops(ents);
  expect(loops).toHaveLength(1);
  expect(loops[0].area).toBeCloseTo(39.158, 3);
  const seg = loops[0].kind === 'path' && loops[0].segs[1];
  expect(seg && seg.t === 'arc' && arcMid(seg)).toEqual([0, 5].map(v => expect.closeTo(v, 9)));

  const [chain, ...others] = buildChains(ents);
  expect(others).toEqual([]);
  expect(chain).toMatchObject({ closed: true, ids: ['d', 'h'] });
  expect(chain.pts).toHaveLength(26);
  expect(chain.length).toBeCloseTo(10 + 24 * 10 * Math.sin(Math.PI / 48), 9);
});

test('pieces join in any order and direction, within the tolerance', () => {
  const square = [
    line('1', [0, 0], [10, 0]),
    line('3', [0, 10], [10, 10]),
    line('4', [0, 10], [0.00005, -0.00005]),
    line('2', [10, 0], [10, 10]),
  ];
  const [loop] = buildLoops(square);
  expect(loop.kind === 'path' && loop.segs.map(s => s.id)).toEqual(['1', '2', '3', '4']);
  expect(loop.area).toBeCloseTo(100, 3);
  square[2] = line('4', [0, 10], [0.0002, 0]);
  expect(buildLoops(square)).toEqual([]);
  expect(buildChains(square)).toMatchObject([{ closed: false, ids: ['1', '2', '3', '4'] }]);
});

test('an open run is followed in both directions from its first piece', () => {
  const run = [line('b', [1, 0], [2, 0]), line('c', [3, 3], [2, 0]), line('a', [1, 0], [0, 0])];
  expect(buildChains(run)).toMatchObject([
    {
      ids: ['a', 'b', 'c'],
      pts: [
        [0, 0],
        [1, 0],
        [2, 0],
        [3, 3],
      ],
    },
  ]);
  expect(buildLoops(run)).toEqual([]);
});

test('where three curves meet, the one listed first goes on', () => {
  const ents = [line('1', [0, 0], [1, 0]), line('2', [1, 0], [2, 1]), line('3', [1, 0], [2, -1])];
  expect(buildChains(ents).map(c => c.ids)).toEqual([['1', '2'], ['3']]);
});

test('curves that are closed by themselves', () => {
  const box: Vec2[] = [
    [0, 0],
    [6, 0],
    [6, 6],
    [0, 6],
  ];
  setTextOutliner(() => [box]);
  const whole: SketchEntity[] = [
    { id: 'c', t: 'circle', c: [0, 0], r: 2 },
    { id: 'e', t: 'ellipse', c: [0, 0], rx: 2, ry: 3 },
    { id: 'r', t: 'rect', a: [6, 6], b: [0, 0] },
    { id: 'p', t: 'polygon', c: [0, 0], r: 2, n: 6 },
    { id: 's', t: 'spline', pts: box, closed: true },
    { id: 'b', t: 'spline2', pts: box, closed: true },
    arc('a', [0, 0], 2, 1, 1),
  ];
  const touching = line('l', [0, 0], [-9, 0]);
  const text: SketchEntity = { id: 't', t: 'text', p: [0, 0], text: 'x' };
  const hidden: SketchEntity[] = [
    { id: 'k', t: 'circle', c: [0, 0], r: 2, cons: true },
    { id: 'q', t: 'point', p: [0, 0] },
    {
      id: 'z',
      t: 'curve3',
      pts: [
        [0, 0, 0],
        [1, 0, 0],
        [0, 0, 0],
      ],
    },
  ];
  const all = [...whole, text, touching, ...hidden];
  // The arc comes last: it counts as an open curve that meets itself.
  expect(buildLoops(all).map(l => Math.round(l.area))).toEqual([13, 19, 36, 10, 49, 24, 36, 12]);
  expect(buildChains(all).map(c => [c.ids.join(), c.closed])).toEqual([
    ...whole.map(e => [e.id, true]),
    ['l', false],
  ]);
});

test('curves without extent make no loop, and a conic is never closed by itself', () => {
  const ents: SketchEntity[] = [
    {
      id: 's',
      t: 'spline',
      pts: [
        [0, 0],
        [5, 5],
      ],
      closed: true,
    },
    { id: 'o', t: 'spline', pts: [[0, 0]] },
    { id: 'c', t: 'conic', a: [0, 0], b: [0, 0], apex: [5, 5] },
  ];
  expect(buildLoops(ents)).toEqual([]);
  expect(buildChains(ents)).toMatchObject([{ ids: ['s'] }, { ids: ['c'], closed: false }]);
});

test('an outline of thousands of pieces closes', () => {
  const n = 5000;
  const corner = (i: number): Vec2 => [
    900 * Math.cos((i * 2 * Math.PI) / n),
    900 * Math.sin((i * 2 * Math.PI) / n),
  ];
  const ents = Array.from({ length: n }, (_, i) => line('e' + i, corner(i), corner(i + 1)));
  expect(buildLoops(ents)).toHaveLength(1);
  expect(buildChains(ents)).toMatchObject([{ closed: true }]);
  ents.pop();
  expect(buildLoops(ents)).toEqual([]);
  expect(buildChains(ents)).toHaveLength(1);
});
