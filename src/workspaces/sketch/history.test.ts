import { expect, test } from 'vitest';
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
