import { expect, test } from 'vitest';
import { dofInfo, redundant, type SketchConstraint, type SketchEntity, solve, type Vec2 } from '..';

const line = (id: string, a: Vec2, b: Vec2): SketchEntity => ({ id, t: 'line', a, b });
const con = (t: SketchConstraint['t'], refs: [string, string?][], more = {}): SketchConstraint => ({
  id: t,
  t,
  refs: refs.map(([e, k]) => (k ? { e, k } : { e })),
  ...more,
});

function rectangle() {
  const ents = [
    line('0', [0, 0], [30, 0]),
    line('1', [30, 0], [30, 20]),
    line('2', [30, 20], [0, 20]),
    line('3', [0, 20], [0, 0]),
  ];
  const cons = [0, 1, 2, 3].flatMap(i => [
    con('coincident', [
      [`${i}`, 'b'],
      [`${(i + 1) % 4}`, 'a'],
    ]),
    con(i % 2 ? 'vertical' : 'horizontal', [[`${i}`]]),
  ]);
  cons.push(con('len', [['0']], { v: 30 }), con('len', [['1']], { v: 20 }));
  return { ents, cons };
}

test('a rectangle of given size can still be moved in two ways', () => {
  const { ents, cons } = rectangle();
  expect(dofInfo(ents, cons)).toEqual({ dof: 2, free: new Set(['0', '1', '2', '3']) });
  const parallel = con('parallel', [['0'], ['2']]);
  expect(redundant(ents, cons, parallel)).toBe(true);
  expect(dofInfo(ents, [...cons, parallel]).dof).toBe(2);
  const held = con('coincident', [['0', 'a'], ['O']]);
  expect(redundant(ents, cons, held)).toBe(false);
  expect(dofInfo(ents, [...cons, held])).toEqual({ dof: 0, free: new Set() });
});

test('only what can move is free', () => {
  const ents = [line('fixed', [0, 0], [5, 0]), line('turns', [5, 0], [9, 9]), line('alone', [1, 1], [2, 2])];
  ents.push({ ...line('given', [0, 0], [0, 5]), proj: true });
  const cons = [
    con('fix', [['fixed']], { vals: [0, 0, 5, 0] }),
    con('coincident', [
      ['fixed', 'b'],
      ['turns', 'a'],
    ]),
    con('len', [['turns']], { v: 5 }),
    con('horizontal', [['alone']], { off: true }),
  ];
  expect(dofInfo(ents, cons)).toEqual({ dof: 1, free: new Set(['turns', 'alone']) });
  expect(dofInfo(ents, [con('horizontal', [['alone']])]).dof).toBe(3);
  expect(dofInfo(ents, []).dof).toBe(0);
  expect(redundant(ents, cons, con('len', [['fixed']], { v: 5 }))).toBe(true);
  expect(redundant(ents, cons, con('len', [['alone']], { v: 5 }))).toBe(false);
  expect(redundant(ents, cons, con('len', [['given']], { v: 5 }))).toBe(true);
});

test('a closing size is found redundant across a long run, a nearly dependent one is not', () => {
  // A run of steps of which every height but the last is given, between two fixed levels.
  const n = 150;
  const at = (i: number): Vec2 => [i * 3, Math.sin(i) * 4];
  const ents = Array.from({ length: n }, (_, i) => line(`${i}`, at(i), at(i + 1)));
  const height = (i: number) =>
    con(
      'dist',
      [
        [`${i}`, 'a'],
        [`${i}`, 'b'],
      ],
      { mode: 'v', v: Math.abs(at(i + 1)[1] - at(i)[1]) },
    );
  const cons = ents.slice(1).map((_, i) =>
    con('coincident', [
      [`${i}`, 'b'],
      [`${i + 1}`, 'a'],
    ]),
  );
  for (let i = 0; i < n - 1; i++) cons.push(height(i));
  const ends = [con('fix', [['0', 'a']], { at: at(0) }), con('fix', [[`${n - 1}`, 'b']], { at: at(n) })];
  expect(redundant(ents, [...cons, ends[0]], height(n - 1))).toBe(false);
  expect(redundant(ents, [...cons, ...ends], height(n - 1))).toBe(true);

  // Two rods on nearly the same line leave their joint one way to move that is almost shut.
  for (const [bend, open] of [
    [1e-3, false],
    [0, true],
  ] as const) {
    const rods = [line('a', [0, 0], [10, bend]), line('b', [10, bend], [20, 0])];
    const hinge = [
      con('fix', [['a', 'a']], { at: [0, 0] }),
      con('fix', [['b', 'b']], { at: [20, 0] }),
      con('coincident', [
        ['a', 'b'],
        ['b', 'a'],
      ]),
      con('len', [['a']], { v: Math.hypot(10, bend) }),
    ];
    expect(redundant(rods, hinge, con('len', [['b']], { v: Math.hypot(10, bend) }))).toBe(open);
  }
});

test('a sketch solved from a rough drawing has the freedom of the exact one', () => {
  const { ents, cons } = rectangle();
  ents.forEach((e, i) => {
    e.a = [e.a[0] + 0.7 * i, e.a[1] - 0.4];
    e.b = [e.b[0] - 0.2, e.b[1] + 0.3 * i];
  });
  expect(solve(ents, cons).ok).toBe(true);
  expect(dofInfo(ents, [...cons, con('perpendicular', [['0'], ['3']])]).dof).toBe(2);
});
