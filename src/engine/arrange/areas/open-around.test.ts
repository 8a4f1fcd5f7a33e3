/*
 * Checks which ends are named when a place is clicked that looks enclosed. Each row gives the
 * entities, the clicked point and the ends wanted, with an empty list where there is an area
 * already or where no small gap explains its absence.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../../base/vec';
import type { SketchEntity } from '../../sketchcore';
import { arrange, openAround } from '..';

const line = (id: string, a: Vec2, b: Vec2): SketchEntity => ({ id, t: 'line', a, b });
const circle = (id: string, c: Vec2, r: number): SketchEntity => ({ id, t: 'circle', c, r });
/**
 * Centred on the origin, with `w` as half the side: 20 reaches from -20 to 20.
 */
const box = (id: string, w: number): SketchEntity => ({ id, t: 'rect', a: [-w, -w], b: [w, w] });

const pulleys = [circle('p', [0, 0], 15), circle('q', [60, 0], 15)];
/**
 * Each line touches one circle at its end and stops 6 before the touching point of the other.
 */
const belt = [line('u', [0, 15], [54, 15]), line('v', [6, -15], [60, -15])];

test.each<[string, SketchEntity[], Vec2, Vec2[]]>([
  ['tangent lines that stop short of their circles', [...pulleys, ...belt], [30, 0], [[54, 15], [6, -15]]],
  ['beside them', [...pulleys, ...belt], [30, 30], []],
  ['inside a circle, where there is an area', [...pulleys, ...belt], [0, 5], []],
  ['a corner that does not close, around a hole', [circle('h', [3, 2], 1), line('a', [0, 0], [9, 0]), line('b', [9, 0], [9, 9]), line('c', [9, 9], [0.3, 0])],
    [7, 5], []],
  ['two ends that do not meet', [line('a', [0, 0], [9, 0]), line('b', [9, 0], [9, 9]), line('c', [9, 9], [0, 0.4])], [7, 3], [[0, 0], [0, 0.4]]],
  ['an outline with its fourth side missing', [line('a', [0, 0], [9, 0]), line('b', [9, 0], [9, 9]), line('c', [9, 9], [0, 9])], [5, 5], []],
  ['outside a plate with a centre mark', [box('r', 20), line('m', [-3, 0], [3, 0]), line('n', [0, -3], [0, 3])], [30, 0], []],
])('%s', (_, ents, p, wanted) => {
  // The order of the ends counts here, while rounding does not.
  expect(openAround(arrange(ents), ents, p)).toEqual(wanted.map(p => p.map(v => expect.closeTo(v, 6))));
}); // biome-ignore format: a table
