/*
 * Switches tools and presses Escape on small sketches, and checks what becomes of clicks, picks,
 * selection and constraints. A selection made beforehand is handed to a constraint tool as it
 * starts; messages to the user are read from `notes`. The deleting test also follows the undo
 * history.
 */
import { expect, test } from 'vitest';
import type { Vec2 } from '../../base/vec';
import type { SketchEntity } from '../../engine/sketchcore';
import { notes } from '../../ui/messages';
import './constraints';
import { click, openSketch } from './open-sketch.test-kit';
import './tools';

const line = (id: string, a: Vec2, b: Vec2): SketchEntity => ({ id, t: 'line', a, b });

test.each([
  [3, 1],
  [1, 0],
])('Escape after %i points of a spline leaves %i curve', (points, curves) => {
  const s = openSketch();
  s.setTool('spline');
  for (const x of [5, 10, 15].slice(0, points)) click(s, [x, x % 10]);
  s.escape();
  // The first Escape finishes or drops the clicks but keeps the tool; with no clicks left, the
  // second goes back to selecting.
  expect([s.ents.length, s.clicks, s.tool]).toEqual([curves, [], 'spline']);
  s.escape();
  expect(s.tool).toBe('select');
});

test('Escape clears the selection last, and never leaves the sketch', () => {
  const s = openSketch([line('a', [0, 5], [10, 5])]);
  s.setTool('select');
  s.sel.add('a');
  s.escape();
  expect(s.sel.size).toBe(0);
  s.escape();
  expect([notes.at(-1), s.A.mode]).toEqual(['Press Finish Sketch when you are done', 'sketch']);
});

test('a constraint tool takes the selection: at once when it fits, else as its first picks', () => {
  const s = openSketch([line('a', [0, 5], [10, 6]), line('b', [0, 15], [10, 15])]);
  s.sel.add('a');
  s.setTool('c_par');
  // One line is too few for a parallel, so it waits as the first pick and the click on `b`
  // completes the pair.
  expect([s.tool, s.pick]).toEqual(['c_par', [{ e: 'a' }]]);
  click(s, [3, 15]);
  expect([s.cons.map(c => c.t), s.pick]).toEqual([['parallel'], []]);
  // The selection that did not fit was not cleared, so `a` is still in it. Alone it suits this
  // tool, which adds the second constraint and hands over to `select`.
  s.setTool('c_hv');
  expect([s.cons.length, s.tool, s.sel.size]).toEqual([2, 'select', 0]);
});

test('a constraint that ties the first two of four selected circles says so', () => {
  const s = openSketch([0, 20, 40, 60].map(x => ({ id: `c${x}`, t: 'circle', c: [x, 0], r: 5 })));
  for (const { id } of s.ents) s.sel.add(id);
  // The one new constraint refers to `c0` and `c20`; the message counts the other two.
  s.setTool('c_eq');
  expect([s.cons.length, notes.at(-1)]).toEqual([1, 'Tied: the first ones selected. Not tied: 2']);
});

test('Delete takes the dimensions of a curve along, and leaves no step where nothing went', () => {
  const dim = { id: 'd', t: 'len' as const, refs: [{ e: 'a' }], v: 10 };
  const s = openSketch([line('a', [0, 5], [10, 5]), line('b', [0, 15], [10, 15])], [dim]);
  s.sel.add('a|b');
  s.deleteSelected();
  expect([s.ents.length, s.hist.length]).toEqual([2, 0]);
  s.sel.add('a');
  s.deleteSelected();
  expect([s.ents.map(e => e.id), s.cons]).toEqual([['b'], []]);
  // One undo brings back both the line and its dimension, since they went in a single step.
  s.undo();
  expect([s.ents.length, s.cons.length]).toEqual([2, 1]);
  s.sel.add('C:d');
  s.deleteSelected();
  expect([s.ents.length, s.cons.length]).toEqual([2, 0]);
});
