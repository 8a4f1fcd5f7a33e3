import { afterEach, expect, test } from 'vitest';
import type { Vec2 } from '../../../base/vec';
import type { SplineEntity } from '../../../engine/sketchcore';
import { notes } from '../../../ui/messages';
import { arc, line } from '../shapes';
import { place } from './clicks';
import { TOOLS } from './table';
import { at, kinds, start, type } from './tools.test-kit';

afterEach(() => void notes.splice(0));

/** What is compared: places to six decimals. */
const near = (v: unknown): unknown =>
  typeof v === 'number' ? expect.closeTo(v, 6) : Array.isArray(v) ? v.map(near) : v;
const like = (fields: object) =>
  expect.objectContaining(Object.fromEntries(Object.entries(fields).map(([k, v]) => [k, near(v)])));
const quarter = Math.PI / 2;

/** "1,2 3,4" */
const pointsOf = (text: string) => text.split(' ').map(p => p.split(',').map(Number) as Vec2);

// The clicks, the width or diameter typed before the last one, a curve that comes of it, and its last constraints.
test.each<[tool: string, clicks: string, typed: number | null, curve: object, cons: RegExp]>([
  ['arc', '10,0 0,10 7.0710678,7.0710678', null, { t: 'arc', c: [0, 0], r: 10, a0: 0, a1: quarter }, /^$/],
  ['arcc', '0,0 0,10 3,0', null, { t: 'arc', r: 10, a0: quarter, a1: 0 }, /^$/],
  ['polygon', '0,0 3,0', 20, { t: 'line', a: [10, -5.7735027], b: [10, 5.7735027] }, /, diam 20$/],
  ['polyin', '0,0 3,0', 20, { t: 'line', a: [10, 0], b: [5, 8.660254] }, /, diam 20$/],
  ['polyedge', '0,0 10,0', null, { t: 'line', a: [10, 17.3205081], b: [0, 17.3205081] }, /equal$/],
  ['ellipse', '1,0 1,5 9,3', null, { t: 'ellipse', c: [1, 0], rx: 5, ry: 8, rot: quarter }, /^$/],
  ['slot', '0,0 20,0 9,1', 6, { t: 'line', a: [0, -3], b: [20, -3] }, /, rad 3$/],
  ['slot2', '0,0 20,0 9,-3', null, { t: 'line', a: [3, -3], b: [17, -3] }, /coincident$/],
  ['slotc', '0,0 20,0 9,1', 6, { t: 'line', a: [-20, -3], b: [20, -3] }, /, midpoint$/],
  ['slot3a', '10,0 -10,0 0,10 0,11', 6, { t: 'arc', c: [0, 0], r: 13, a0: 0 }, /tangent$/],
  ['slotca', '0,0 10,0 0,4 0,11', null, { t: 'arc', r: 9, a0: 0, a1: quarter }, /tangent$/],
])('%s: the shape that was clicked and typed', (tool, clicks, typed, curve, cons) => {
  const s = start(tool);
  pointsOf(clicks).forEach((p, i, { length }) => {
    if (typed && i === length - 1) type(s, typed);
    place(s, at(p));
  });
  expect(s.ents).toContainEqual(like(curve));
  expect(kinds(s)).toMatch(cons);
  expect([s.conflict, s.hist.length, s.clicks.length]).toEqual([false, 1, 0]);
});

// Each click lands on the end of a line of its own. The lines hold still, so the ties must fit as they are.
test.each<[tool: string, clicks: string, tied: number[]]>([
  ['arc', '10,0 0,10 7,7', [0, 1]],
  ['arc', '0,10 10,0 7,7', [0, 1]],
  ['arcc', '0,0 10,0 0,4', [0, 1]],
  ['polyin', '0,0 10,0', [0]],
  ['ellipse', '0,0 10,0 0,4', [0]],
  ['slot', '0,0 20,0 9,3', [0, 1]],
  ['slotc', '0,0 20,0 9,3', [0, 1]],
  ['slot3a', '0,10 10,0 7,7 9,9', [0, 1]],
  ['slotca', '0,0 10,0 0,10 0,11', [0, 1, 2]],
  ['slotca', '0,0 10,0 0,14 0,11', [0, 1]],
  ['arcc', '0,0 10,0 0,10', [0, 1, 2]],
  ['spline', '0,0 10,0 10,10', [0, 2]],
])('%s from %j keeps to the points clicked', (tool, clicks, tied) => {
  const points = pointsOf(clicks);
  const lines = points.map(p => line(p, [p[0] + 50, 90]));
  const s = start(tool, [...lines]);
  const before = structuredClone(lines);
  for (const [i, p] of points.entries()) place(s, at(p, { kind: 'point', ref: { e: lines[i].id, k: 'a' } }));
  TOOLS.get(tool)!.finish?.(s);
  const held = lines.filter(l => s.cons.some(c => c.refs.some(r => r.e === l.id)));
  expect(held).toEqual(tied.map(i => before[i]));
  expect(s.conflict).toBe(false);
});

// Clicks that give no shape: the last one is taken back, and the tool waits for a better one.
test.each<[why: string, tool: string, clicks: string, width?: number]>([
  ['points in a row', 'arc', '0,0 10,0 5,0'],
  ['an axis without length', 'ellipse', '0,0 0,0'],
  ['no width', 'slot', '0,0 10,0 5,0'],
  ['wider than it is long', 'slot2', '0,0 10,0 5,1', 12],
  ['wider than its arc', 'slotca', '0,0 10,0 0,10 0,11', 20],
])('%s: no %s', (_, tool, clicks, width) => {
  const s = start(tool);
  const points = pointsOf(clicks);
  points.forEach((p, i) => {
    if (width && i === points.length - 1) type(s, width);
    place(s, at(p));
  });
  expect([s.ents.length, s.clicks.length, s.hist.length]).toEqual([0, points.length - 1, 0]);
});

// From a line along x, then on from there: the same way round, or back.
test.each<[Vec2, object]>([
  [[0, 30], { inner: true }],
  [[40, 30], {}],
])('tangent arcs go on from each other to %j', (end, more) => {
  const l = line([0, 0], [10, 0]);
  const s = start('arct', [l]);
  const onEnd = (p: Vec2, e: string, k: string) => place(s, at(p, { kind: 'point', ref: { e, k } }));
  onEnd(l.b, l.id, 'b');
  place(s, at([20, 10]));
  onEnd([20, 10], s.ents[1].id, 'e');
  place(s, at(end));
  expect(s.ents).toHaveLength(3);
  expect(s.ents[1]).toEqual(like({ c: [10, 10], r: 10 }));
  expect(s.cons.at(-1)).toMatchObject({ t: 'tangent', ...more });
  expect(s.conflict).toBe(false);
});

test('a tangent arc starts on an end, also one that lies on the origin', () => {
  const l = line([0, 0], [10, 0]);
  const s = start('arct', [l, arc([0, 50], 5, 0, 1)]);
  place(s, at([5, 0], { kind: 'mid', mid: l.id }));
  place(s, at([0, 50], { kind: 'point', ref: { e: s.ents[1].id, k: 'c' } }));
  expect([notes, s.clicks]).toEqual([Array(2).fill('Start on the end of a line or arc'), []]);
  place(s, at([0, 0], { kind: 'point', ref: { e: 'O', k: 'p' } }));
  place(s, at([-10, 10]));
  expect(s.ents[2]).toEqual(like({ t: 'arc', c: [0, 10], r: 10 }));
});

const corner = { kind: 'point', ref: { e: 'O', k: 'p' } } as const;
// 10 pixels are a millimetre.
test.each<[how: string, clicks: ReturnType<typeof at>[], points: number, closed: boolean]>([
  ['near its first point', [at([0, 0]), at([9, 0]), at([9, 9]), at([0.5, 0.5])], 3, true],
  ['on the point it began on', [at([0, 0], corner), at([9, 0]), at([0, 0], corner)], 2, true],
  ['by a double click', [at([0, 0]), at([9, 0]), at([9, 9]), at([9, 9])], 3, false],
])('a spline ends %s', (_, clicks, points, closed) => {
  const s = start('spline2');
  for (const click of clicks) place(s, click);
  if (s.clicks.length) s.onDouble();
  const [made] = s.ents as SplineEntity[];
  expect([made.pts.length, made.closed, s.clicks.length]).toEqual([points, closed, 0]);
});
