/*
 * Checks the snapping of a pointer place to a sketch point, against a small test sketch whose view
 * turns sketch places into page pixels. The cases follow the order in which candidates are tried:
 * existing geometry first, then the grid, then alignment with earlier points. Each test opens its
 * own sketch, so clicks and remembered points do not leak between them.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../../base/vec';
import type { SketchEntity } from '../../../engine/sketchcore';
import { gridStep } from '../grid';
import { openSketch, over } from '../open-sketch.test-kit';
import { snap } from './snap';

const line = (id: string, a: Vec2, b: Vec2): SketchEntity => ({ id, t: 'line', a, b });
/**
 * Rounds to six decimals, because the trip to pixels and back leaves small errors that an exact
 * comparison would trip over.
 */
const at = (s: ReturnType<typeof openSketch>, ...place: Parameters<typeof over>) => {
  const { clientX, clientY } = over(...place);
  const { p, ...how } = snap(s, clientX, clientY)!;
  return { p: p.map(v => +v.toFixed(6)), ...how };
};

test('the grid is never finer than the eye can follow', () => {
  const s = openSketch();
  const steps = [0.001, 0.1, 0.2, 8].map(px => {
    s.v.pixelSize = () => px;
    return gridStep(s);
  });
  expect(steps).toEqual([0.1, 2, 5, 100]);
});

test('a free point goes to half steps of the grid', () => {
  expect(at(openSketch(), [3.4, -0.6])).toEqual({ p: [3, -1], kind: 'grid', infer: [] });
});

test('what is there goes before the grid: points, the first midpoint, curves', () => {
  // The midpoint of the second line is nearer to the pointer.
  const s = openSketch([line('a', [-10, 5], [10, 5]), line('b', [-10, 5.5], [10, 5.5])]);
  // The pointer is about 0.41 from the midpoint of a and 0.14 from that of b, yet a wins by coming
  // first.
  expect(at(s, [0.1, 5.4])).toEqual({ p: [0, 5], kind: 'mid', mid: 'a' });
  expect(at(s, [4.03, 5], 0, -6)).toEqual({ p: [4.03, 5], kind: 'on', on: 'a' });
  expect(at(s, [9.4, 5])).toMatchObject({ p: [10, 5], kind: 'point', ref: { e: 'a', k: 'b' } });
  expect(at(s, [0.5, 0.5])).toMatchObject({ p: [0, 0], ref: { e: 'O', k: 'p' } });
});

test('new points line up with the click before, and with points passed on the way', () => {
  const s = openSketch();
  s.snapGrid = false;
  s.clicks.push({ p: [20, 20], kind: 'grid' });
  expect(at(s, [30, 20.5])).toMatchObject({ p: [30, 20], kind: 'h' });
  // Too near along both axes to tell which is meant.
  expect(at(s, [20.5, 20.2])).toMatchObject({ p: [20.5, 20.2], kind: 'grid' });
  s.inferPts = [[-7, 3]];
  // The click at [20, 20] is 0.4 off in height and gives y, the remembered point is 0.3 off
  // sideways and gives x.
  expect(at(s, [-7.3, 19.6])).toEqual({
    p: [-7, 20],
    kind: 'h',
    infer: [
      { from: [20, 20], axis: 'h' },
      { from: [-7, 3], axis: 'v' },
    ],
  });
});
