/*
 * Checks which ends of a sketch are reported as open, with closed areas beside them and without.
 * Each row of the table goes through `arrange` and `looseEnds`, and the points are compared in any
 * order.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../../base/vec';
import type { SketchEntity } from '../../sketchcore';
import { arrange, looseEnds } from '..';

const lines = (...ways: Vec2[][]): SketchEntity[] =>
  ways.flatMap((pts, w) =>
    pts.slice(1).map((b, i): SketchEntity => ({ id: `${w}.${i}`, t: 'line', a: pts[i], b })),
  );
/**
 * Gives the sketch an area, so that the stricter choice of ends applies; the line alone goes
 * without it and reports both its ends.
 */
const hole: SketchEntity = { id: 'h', t: 'circle', c: [5, 5], r: 2 };
/**
 * Stops 0.4 short of its start.
 */
const run: Vec2[] = [[0, 0], [20, 0], [20, 10], [0, 10], [0, 0.4]]; // biome-ignore format: points

test.each<[string, SketchEntity[], Vec2[]]>([
  ['an outline that stays open around a hole', [hole, ...lines(run)], [[0, 0], [0, 0.4]]],
  ['one that is open at each corner', [hole, ...lines([[0, 0], [19.9, 0]], [[20, 0], [20, 9.9]], [[20, 10], [0, 0.1]])],
    [[0, 0], [19.9, 0], [20, 0], [20, 9.9], [20, 10], [0, 0.1]]],
  ['a centre mark, a line past a corner and a rib beside areas',
    [hole, ...lines([[5, 0], [5, 10]], [[0, 5], [10, 5]], [[20, 0], [40, 0], [40, 10], [20, 10], [20, -1]], [[30, 0], [30, 10]])], []],
  ['a line alone', lines([[0, 0], [9, 0]]), [[0, 0], [9, 0]]],
])('%s', (_, ents, wanted) => {
  const tidy = (points: Vec2[]) => points.map(p => p.map(v => v.toFixed(3)).join()).sort();
  expect(tidy(looseEnds(arrange(ents)))).toEqual(tidy(wanted));
}); // biome-ignore format: a table
