import { expect, test } from 'vitest';
import {
  arcPts,
  curveRes,
  distPtLine,
  gaussSolve,
  residuals,
  type SketchConstraint,
  type SketchEntity,
  type SketchPointRef,
  solve,
  type Vec2,
} from '..';

const line = (id: string, a: Vec2, b: Vec2, more = {}) => ({ id, t: 'line', a, b, ...more }) as const;

/** "len l" or "coincident l.b m.a", with further fields. */
function con(text: string, more: Partial<SketchConstraint> = {}): SketchConstraint {
  const [t, ...names] = text.split(' ');
  const refs = names.map((name): SketchPointRef => {
    const [e, k] = name.split('.');
    return k ? { e, k } : { e };
  });
  return { id: text, t: t as SketchConstraint['t'], refs, ...more };
}

test('a triangle takes the sides and the place it is given', () => {
  const [a, b, c] = [line('a', [0, 0], [7, 1]), line('b', [7, 1], [1, 6]), line('c', [1, 6], [0, 0])];
  const cons = [
    ...[
      'coincident a.b b.a',
      'coincident b.b c.a',
      'coincident c.b a.a',
      'coincident a.a O',
      'horizontal a',
    ].map(text => con(text)),
    con('len a', { v: 3 }),
    con('len b', { v: 5 }),
    con('len c', { v: 4 }),
  ];
  expect(solve([a, b, c], cons)).toMatchObject({ ok: true });
  expect(b.b).toEqual([0, 4].map(v => expect.closeTo(v, 9)));
  expect(distPtLine([9, 1], a)).toBeCloseTo(1, 9);
  expect(residuals([a, b, c], cons).every(r => Math.abs(r) < 1e-9)).toBe(true);

  // Sides that cannot meet: the failure is reported, and the shape is not lost.
  cons[7].v = 40;
  const { ok, err } = solve([a, b, c], cons);
  expect(ok).toBe(false);
  expect(err).toBeGreaterThan(1);
  expect([...a.b, ...b.b].every(v => Math.abs(v) < 100)).toBe(true);
});

test('a rounded corner: an arc tangent to both lines that it joins', () => {
  const ents: SketchEntity[] = [
    line('h', [0, 0], [17, 1]),
    { id: 'r', t: 'arc', c: [16, 5], r: 3, a0: -1.5, a1: 0.2 },
    line('v', [21, 4], [20, 20]),
  ];
  const cons = [
    con('coincident h.a O'),
    con('horizontal h'),
    con('vertical v'),
    con('coincident h.b r.s'),
    con('coincident r.e v.a'),
    con('tangent h r'),
    con('tangent r v'),
    con('rad r', { v: 5 }),
    con('dist O v.b', { mode: 'h', v: 20 }),
    con('dist O v.b', { mode: 'v', v: 30 }),
  ];
  expect(solve(ents, cons).ok).toBe(true);
  expect(ents[1].c).toEqual([15, 5].map(v => expect.closeTo(v, 7)));
  expect(ents[2].b).toEqual([20, 30].map(v => expect.closeTo(v, 7)));
});

test.each([
  [false, 60],
  [true, 120],
])('an angle, its supplement %s, stands between the directions drawn', (sup, v) => {
  const ents = [line('a', [0, 0], [10, 0], { proj: true }), line('b', [0, 0], [1, 9])];
  expect(
    solve(ents, [con('coincident b.a O'), con('len b', { v: 10 }), con('angle a b', { v, sup })]).ok,
  ).toBe(true);
  expect(ents[1].b).toEqual([5, 10 * Math.sin(Math.PI / 3)].map(x => expect.closeTo(x, 7)));
  expect(ents[0].b).toEqual([10, 0]);
});

test.each([3, 4, 5, 8])('%i lines drawn in any direction become a regular polygon', n => {
  const corner = (i: number): Vec2 => [
    10 * Math.cos((i * 2 * Math.PI) / n) + (i % n),
    9 * Math.sin((i * 2 * Math.PI) / n),
  ];
  const sides = Array.from({ length: n }, (_, i) =>
    i % 2 ? line('s' + i, corner(i + 1), corner(i)) : line('s' + i, corner(i), corner(i + 1)),
  );
  const end = (i: number, last: boolean) => `s${i}.${(i % 2 === 1) === last ? 'a' : 'b'}`;
  const cons = sides.map((_, i) => con(`coincident ${end(i, true)} ${end((i + 1) % n, false)}`));
  cons.push(con('polygon ' + sides.map(s => s.id).join(' ')), con('len s0', { v: 6 }));
  expect(residuals(sides, [cons[n]])).toHaveLength(2 * n - 4);
  expect(solve(sides, cons).ok).toBe(true);
  const points = sides.map((s, i) => (i % 2 ? s.b : s.a));
  const middle = [0, 1].map(k => points.reduce((sum, p) => sum + p[k], 0) / n);
  for (const p of points)
    expect(Math.hypot(p[0] - middle[0], p[1] - middle[1])).toBeCloseTo(3 / Math.sin(Math.PI / n), 6);
});

test('what cannot be resolved, is switched off or cannot move is passed over', () => {
  const a = line('a', [0, 0], [9, 1]);
  const fixed = line('f', [0, 0], [5, 5], { proj: true });
  const still = [
    con('len a', { v: 1, off: true }),
    con('len gone', { v: 5 }),
    con('tangent a f'),
    con('coincident a.constructor O'),
    con('constructor a'),
  ];
  expect(solve([a, fixed], [still[0]])).toEqual({ ok: true, err: 0 });
  expect(solve([a, fixed], [con('len f', { v: 1 }), con('coincident f.a O')])).toEqual({ ok: true, err: 0 });
  expect(solve([a, fixed], [...still, con('horizontal a')])).toMatchObject({ ok: true });
  expect([a.a[1], a.b[1]]).toEqual([0.5, 0.5].map(v => expect.closeTo(v, 9)));
});

test('a number that an entity lacks fails the solve, and the rest is solved all the same', () => {
  const ents: SketchEntity[] = [
    { id: 'e', t: 'ellipse', c: [0, 0], rx: 2, ry: 1 },
    { id: 'c', t: 'circle', c: [0, 0], r: 1 },
    line('l', [0, 0], [1, 0]),
  ];
  expect(solve(ents, [con('equal e c'), con('len l', { v: 4 })]).ok).toBe(false);
  expect(ents[2].b[0] - ents[2].a[0]).toBeCloseTo(4, 9);
  expect(ents[1].r).toBe(1);
});

test('a radius driven negative becomes positive, and the arc stays on its points', () => {
  const arc: SketchEntity = { id: 'a', t: 'arc', c: [0, 0], r: -3, a0: 0, a1: 1 };
  const before = arcPts(arc);
  expect(solve([arc], [con('coincident a.c O')]).ok).toBe(true);
  expect(arc.r).toBe(3);
  expect(arcPts(arc).s).toEqual(before.s.map(v => expect.closeTo(v, 9)));
});

test('a pull moves what is free, gives way to the constraints and does not count', () => {
  const arm = [line('a', [0, 0], [10, 0]), line('b', [10, 0], [20, 0.1])];
  const cons = [
    con('coincident a.a O'),
    con('coincident a.b b.a'),
    con('len a', { v: 10 }),
    con('len b', { v: 10 }),
  ];
  const pull = (at: Vec2) => solve(arm, cons, { cons: [con('fix b.b', { at })], w: 0.05 }, 30);
  // Within reach the arm follows exactly, from one pointer position to the next.
  for (let i = 0; i <= 10; i++) {
    const at: Vec2 = [18 - i, i];
    expect(pull(at).ok).toBe(true);
    expect(arm[1].b).toEqual(at.map(v => expect.closeTo(v, 4)));
  }
  // Out of reach it stretches towards the pointer, and springs back when let go.
  expect(pull([0, 40]).ok).toBe(false);
  expect(arm[1].b[1]).toBeGreaterThan(19.9);
  expect(arm[1].b[1]).toBeLessThan(20.2);
  expect(solve(arm, cons).ok).toBe(true);
});

test('points on curves of every kind', () => {
  const p: SketchEntity = { id: 'p', t: 'point', p: [6, 7] };
  const curves: SketchEntity[] = [
    { id: 'c', t: 'circle', c: [0, 0], r: 5 },
    { id: 'c', t: 'ellipse', c: [0, 0], rx: 5, ry: 2, rot: 1 },
    {
      id: 'c',
      t: 'spline',
      pts: [
        [0, 0],
        [5, 5],
        [10, 0],
        [15, 5],
      ],
    },
    { id: 'c', t: 'conic', a: [0, 0], b: [10, 0], apex: [5, 9] },
    { id: 'c', t: 'polygon', c: [0, 0], r: 5, n: 6 },
  ];
  for (const curve of curves) {
    p.p = [6, 7];
    expect(solve([p, curve], [con('coincident p.p c')]).ok).toBe(true);
    expect(curveRes(p.p, curve)).toEqual([expect.closeTo(0, 4)]);
  }
  expect(curveRes([3, 4], { id: '', t: 'point', p: [1, 1] })).toEqual([2, 3]);
});

test('a dense system is solved, a singular one as far as it goes', () => {
  expect(
    gaussSolve(
      [
        [0, 2],
        [4, 1],
      ],
      [6, 11],
    ),
  ).toEqual([2, 3]);
  expect(
    gaussSolve(
      [
        [1, 1],
        [2, 2],
      ],
      [3, 6],
    ),
  ).toEqual([3, 0]);
});
