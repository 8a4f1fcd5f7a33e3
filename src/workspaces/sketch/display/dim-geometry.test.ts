import { expect, test } from 'vitest';
import type { Vec2 } from '../../../base/vec';
import { A } from '../../../app/state';
import type { SketchConstraint, SketchEntity } from '../../../engine/sketchcore';
import { dimGeom, dimText } from './dim-geometry';

const ents: SketchEntity[] = [
  { id: 'x', t: 'line', a: [0, 0], b: [10, 0] },
  { id: 'y', t: 'line', a: [0, 2], b: [0, 8] },
  { id: 'c', t: 'circle', c: [0, 0], r: 5 },
];
const PX = 0.1;
const dim = (t: SketchConstraint['t'], lp: Vec2, more = {}): SketchConstraint => ({
  id: 'd',
  t,
  lp,
  refs: { len: [{ e: 'x' }], angle: [{ e: 'x' }, { e: 'y' }] }[t as string] ?? [{ e: 'c' }],
  ...more,
});
const drawn = (d: SketchConstraint) => {
  const { lines, label } = dimGeom(d, ents, PX)!;
  const tidy = (p: Vec2) => p.map(v => +v.toFixed(6) + 0);
  return { lines: lines.map(line => line.map(tidy)), label: tidy(label) };
};

test('extension lines run on past the dimension line, to the side of its label', () => {
  expect(drawn(dim('len', [3, -4])).lines.slice(0, 3)).toEqual([
    [[0, 0], [0, -4.6]],
    [[10, 0], [10, -4.6]],
    [[0, -4], [10, -4]],
  ]); // biome-ignore format: lines
  expect(drawn(dim('len', [3, 0])).lines[0]).toEqual([[0, 0], [0, 0.6]]); // biome-ignore format: a line
});

test('distances between points are measured level, upright or straight', () => {
  const refs = [{ e: 'x', k: 'b' }, { e: 'y', k: 'b' }]; // biome-ignore format: two points
  const line = (mode: string, lp: Vec2) => drawn(dim('dist', lp, { refs, mode })).lines[2];
  expect(line('h', [5, 12])).toEqual([[10, 12], [0, 12]]); // biome-ignore format: a line
  expect(line('v', [-3, 5])).toEqual([[-3, 0], [-3, 8]]); // biome-ignore format: a line
});

test('a diameter runs across the circle, or out to a label outside', () => {
  const inside = drawn(dim('diam', [0, 2]));
  expect([inside.lines[0], inside.lines.length, inside.label]).toEqual([[[0, -5], [0, 5]], 3, [0, 0]]); // biome-ignore format: a line
  const outside = drawn(dim('rad', [0, 9]));
  expect([outside.lines[0], outside.lines.length, outside.label]).toEqual([[[0, 0], [0, 9]], 2, [0, 9]]); // biome-ignore format: a line
});

test.each<[string, Vec2, Vec2, Vec2]>([
  ['between the rays', [3, 3], [4.242641, 0], [0, 4.242641]],
  ['beside them', [-3, 3], [0, 4.242641], [-4.242641, 0]],
  ['on the corner, 40 pixels away from it', [0, 0], [4, 0], [0, 4]],
  ['across from them', [-3, -3], [4.242641, 0], [0, 4.242641]],
])('the arc of an angle with its label %s', (_, lp, from, to) => {
  const [arc] = drawn(dim('angle', lp)).lines;
  expect([arc[0], arc.at(-1)]).toEqual([from, to]);
});

test('nothing is drawn for a curve that is gone, or for parallel lines', () => {
  expect(dimGeom(dim('len', [0, 0], { refs: [{ e: 'gone' }] }), ents, PX)).toBeNull();
  expect(dimGeom(dim('angle', [1, 1], { refs: [{ e: 'x' }, { e: 'x' }] }), ents, PX)).toBeNull();
});

test('values say what they measure', () => {
  const text = (t: SketchConstraint['t'], v: number) => dimText(dim(t, [0, 0], { v }));
  expect([text('len', 12.504), text('diam', 28.575), text('rad', 2.5), text('angle', 45)]).toEqual(['12.5', 'Ø28.58', 'R2.5', '45°']); // biome-ignore format: a row
  A.units = 'in';
  expect([text('diam', 3.175), text('angle', 45)]).toEqual(['Ø0.125', '45°']);
  A.units = 'mm';
});
