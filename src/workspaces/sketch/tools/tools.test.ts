import { afterEach, expect, test } from 'vitest';
import type { Vec2 } from '../../../base/vec';
import type { LineEntity } from '../../../engine/sketchcore';
import { notes } from '../../../ui/messages';
import { circle, line } from '../shapes';
import type { Sketcher2 } from '../sketcher';
import { place } from './clicks';
import { at, kinds, start, type } from './tools.test-kit';

afterEach(() => void notes.splice(0));

/** Clicks as a pointer would that lands on a point when there is one. */
function click(s: Sketcher2, ...points: Vec2[]): void {
  for (const p of points) {
    const hit = s.ents.find(e => e.t === 'line' && Math.hypot(e.a[0] - p[0], e.a[1] - p[1]) < 1e-3);
    place(
      s,
      hit && s.clicks.length
        ? { p: (hit as LineEntity).a, kind: 'point', ref: { e: hit.id, k: 'a' } }
        : at(p),
    );
  }
}
const lengthOf = ({ a, b }: LineEntity) => Math.hypot(b[0] - a[0], b[1] - a[1]);

test('while a shape is drawn Tab and Enter stay in the drawing, also before its fields are open', () => {
  const s = start('slot');
  const keys = () => ['Tab', 'Enter'].map(key => s.onKey({ key } as KeyboardEvent));
  expect(keys()).toEqual([false, false]);
  place(s, at([0, 0]));
  expect([keys(), s.clicks.length]).toEqual([[true, true], 1]);
});

test('a chain of lines closes at its first point and is undone line by line', () => {
  const s = start('line');
  click(s, [10, 10], [50, 10], [50, 40], [10, 10]);
  expect(s.ents).toHaveLength(3);
  expect(kinds(s)).toBe('horizontal, coincident, vertical, coincident, coincident');
  expect([s.clicks, s.making.chain]).toEqual([[], null]);
  s.undo();
  expect(s.ents).toHaveLength(2);
});

test('undo ends the chain that hangs on the line taken back', () => {
  const s = start('line');
  click(s, [0, 0], [10, 0], [10, 10]);
  s.undo();
  expect([s.clicks, s.making.chain]).toEqual([[], null]);
  click(s, [20, 0], [30, 0]);
  expect(s.making.chain!.first).toBe(s.ents[1].id);
});

test('a line that ends out of reach is taken back, and the next click starts anew', () => {
  const s = start('line');
  click(s, [0, 0], [1e9, 0]);
  expect([s.ents, s.clicks]).toEqual([[], []]);
  expect(notes[0]).toMatch('farther away than a design reaches');
});

test('a line without length waits for another end', () => {
  const s = start('line');
  place(s, at([3, 3]));
  place(s, at([3, 3]));
  expect([s.ents.length, s.clicks.length, s.hist.length]).toEqual([0, 1, 0]);
});

// Typed length and angle, where the pointer is, and the end and constraints that come of it.
test.each<[length: number | null, angle: number | null, Vec2, Vec2, string]>([
  [50, null, [3, 4], [30, 40], 'len 50'],
  [null, 45, [-3, -3], [-3, -3], ''],
  [null, 30, [0, 5], [4.330127, 2.5], ''],
  [10, 90, [1, 2], [0, 10], 'vertical, len 10'],
  [10, 0, [1, -2], [-10, 0], 'horizontal, len 10'],
  [0, null, [3, 4], [3, 4], ''],
  [10, Number.NaN, [3, 4], [6, 8], 'len 10'],
])('typed %j and %j with the pointer at %j end a line at %j', (length, angle, p, end, cons) => {
  const s = start('line');
  place(s, at([0, 0]));
  type(s, length, angle);
  place(s, at(p, { kind: 'on', on: 'gone' }));
  const { b } = s.ents[0] as LineEntity;
  expect(b).toEqual(end.map(v => expect.closeTo(v, 5)));
  expect(kinds(s)).toBe(cons);
});

test('a rectangle typed side by side is closed, and no size is given twice', () => {
  const s = start('line');
  place(s, at([0, 0]));
  for (const [length, angle, p] of [
    [50, 0, [1, 0]],
    [30, 90, [50, 1]],
    [50, 0, [49, 29]],
    [30, 90, [0, 29]],
  ] as const) {
    type(s, length, angle);
    place(s, at([...p]));
  }
  expect(s.ents).toHaveLength(4);
  expect(s.clicks).toEqual([]);
  expect(s.cons.at(-1)!.t).not.toBe('len');
  expect(s.cons.filter(c => c.t === 'coincident')).toHaveLength(4);
  expect(s.conflict).toBe(false);
});

test('a chain goes on as an arc, once', () => {
  const s = start('line');
  place(s, at([0, 0]));
  place(s, at([10, 0]));
  s.arcMode = true;
  place(s, at([20, 10]));
  expect(s.ents[1]).toMatchObject({ t: 'arc', r: expect.closeTo(10, 6) });
  expect(kinds(s)).toBe('horizontal, coincident, tangent');
  expect(s.arcMode).toBe(false);
  expect(s.clicks[0]).toMatchObject({ kind: 'chain', p: [expect.closeTo(20, 6), expect.closeTo(10, 6)] });
});

test.each<[tool: string, typed: (number | null)[], clicks: Vec2[], size: [number, number], cons: string]>([
  [
    'rect',
    [20, null],
    [
      [0, 0],
      [-5, -8],
    ],
    [20, 8],
    'len 20',
  ],
  [
    'rectc',
    [20, 10],
    [
      [0, 0],
      [5, 8],
    ],
    [20, 10],
    'len 20, len 10',
  ],
  [
    'rect3',
    [],
    [
      [0, 0],
      [10, 0],
      [4, -6],
    ],
    [10, 6],
    'parallel',
  ],
])('%s has the sizes that were typed or clicked', (tool, typed, clicks, size, cons) => {
  const s = start(tool);
  clicks.forEach((p, i) => {
    if (i === clicks.length - 1 && typed.length) type(s, ...typed);
    place(s, at(p));
  });
  const [first, second] = s.ents as LineEntity[];
  expect([lengthOf(first), lengthOf(second)]).toEqual(size.map(v => expect.closeTo(v, 6)));
  expect(kinds(s).endsWith(cons)).toBe(true);
  expect([s.conflict, s.hist.length, s.clicks.length]).toEqual([false, 1, 0]);
});

test('a rectangle drawn to the lower left keeps to that side', () => {
  const s = start('rect');
  place(s, at([0, 0]));
  type(s, 20, null);
  place(s, at([-5, -8]));
  expect((s.ents[1] as LineEntity).b).toEqual([-20, -8]);
});

test('a circle over two points keeps them on it; a middle adds nothing', () => {
  const l = line([0, 0], [0, 10]);
  const s = start('circle2', [l]);
  place(s, at([0, 0], { kind: 'point', ref: { e: l.id, k: 'a' } }));
  place(s, at([0, 5], { kind: 'mid', mid: l.id }));
  expect(s.ents[1]).toMatchObject({ t: 'circle', r: 2.5 });
  expect(s.cons.map(c => c.refs)).toEqual([[{ e: l.id, k: 'a' }, { e: s.ents[1].id }]]);
});

test('a typed diameter drives the circle that it made', () => {
  const s = start('circle');
  place(s, at([1, 2]));
  type(s, 8);
  place(s, at([50, 50]));
  expect(s.ents[0]).toMatchObject({ c: [1, 2], r: 4 });
  expect(kinds(s)).toBe('diam 8');
});

test('a circle touches two lines on the side of the last click', () => {
  const lines = [line([0, 0], [40, 0]), line([0, 0], [0, 40])];
  const s = start('circlet', lines);
  const onLine = (i: number) => at([5 * (1 - i), 5 * i], { kind: 'on', on: lines[i].id });
  place(s, onLine(0));
  place(s, onLine(0));
  expect([notes.at(-1), s.clicks.length]).toEqual(['Click a line', 1]);
  place(s, onLine(1));
  expect(s.pick).toHaveLength(2);
  type(s, 10);
  place(s, at([20, 20]));
  expect(s.ents[2]).toMatchObject({
    r: expect.closeTo(5, 6),
    c: [expect.closeTo(5, 6), expect.closeTo(5, 6)],
  });
  expect([kinds(s), s.pick.length]).toEqual(['tangent, tangent, diam 10', 0]);
});

test('three parallel lines have no circle between them; two of them stay picked', () => {
  const lines = [0, 10, 20].map(y => line([0, y], [40, y]));
  const s = start('circle3t', lines);
  for (const { id, a } of lines) place(s, at(a, { kind: 'on', on: id }));
  expect([notes.at(-1), s.clicks.length, s.pick.length, s.hist.length]).toEqual([
    'No circle fits those lines',
    2,
    2,
    0,
  ]);
  s.ents.push(line([0, 0], [0, 20]));
  place(s, at([0, 5], { kind: 'on', on: s.ents[3].id }));
  expect(s.ents[4]).toMatchObject({ t: 'circle', r: expect.closeTo(5, 6) });
});

test('a point lies on what was clicked', () => {
  const c = circle([0, 0], 5);
  const s = start('skpoint', [c]);
  place(s, at([5, 0], { kind: 'on', on: c.id }));
  expect(s.cons[0].refs).toEqual([{ e: s.ents[1].id, k: 'p' }, { e: c.id }]);
});
