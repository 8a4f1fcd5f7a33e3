import { expect, test } from 'vitest';
import { notes } from '../../ui/messages';
import { openSketch } from './open-sketch.test-kit';

test('undo reaches 200 steps back, and a new change ends the way forward', () => {
  const s = openSketch();
  for (let x = 0; x < 201; x++) {
    s.push();
    s.addLine([x, 0], [x, 5]);
  }
  for (let i = 0; i < 205; i++) s.undo();
  expect(s.ents).toHaveLength(1);
  s.redo();
  expect(s.ents).toHaveLength(2);
  s.push();
  s.redo();
  expect(s.ents).toHaveLength(2);
});

test('a change that would put a curve farther away than a design reaches is taken back', () => {
  const s = openSketch();
  s.addLine([0, 0], [5, 5]);
  s.analyze();
  s.push();
  s.addLine([0, 0], [6e13, 5]);
  s.analyze();
  expect([s.ents.length, s.hist.length]).toEqual([1, 0]);
  expect(notes.splice(0)).toEqual([expect.stringContaining('farther away')]);
});
