/*
 * Checks which constraints are added to nearly exact curves, through an opened sketch and not by
 * calling the helpers one by one. Each case draws its curves slightly off, runs the command and
 * compares the types of the constraints made. The messages to the user are checked as well, so the
 * list that holds them is emptied after each test.
 */
import { afterEach, expect, test } from 'vitest';
import type { SketchEntity } from '../../../engine/sketchcore';
import { notes } from '../../../ui/messages';
import { openSketch } from '../open-sketch.test-kit';
import { arc, circle, line } from '../shapes';
import '.';

afterEach(() => void notes.splice(0));

/** Four lines half a degree off, whose corners miss each other by a hundredth. */
const loose = () => [
  line([0, 0], [40, 0.3]),
  line([40.01, 0.3], [39.8, 30]),
  line([39.8, 30.01], [0, 30]),
  line([-0.01, 30], [0, 0.01]),
];
/**
 * `selected` holds indexes into `ents`. The types are sorted, so a case does not depend on the
 * order in which constraints are added.
 */
const kinds = (ents: SketchEntity[], onlySelected = false, selected: number[] = []) => {
  const s = openSketch(ents);
  for (const i of selected) s.sel.add(ents[i].id);
  s.autoConstrain(onlySelected);
  return {
    s,
    made: s.cons
      .map(c => c.t)
      .sort()
      .join(' '),
  };
};

test('a frame drawn by hand closes and stands straight, as one step', () => {
  const { s, made } = kinds(loose());
  expect(made).toBe('coincident coincident coincident coincident horizontal horizontal vertical vertical');
  expect(notes.at(-1)).toBe('AutoConstrain added 8 constraints');
  // The second run finds each pair tied already. It adds nothing and must leave no empty undo
  // step, so the history still has one entry and a single undo clears all eight.
  s.autoConstrain();
  expect([s.cons.length, s.hist.length]).toEqual([8, 1]);
  expect(notes.at(-1)).toBe('Nothing new to constrain');
  s.undo();
  expect(s.cons).toEqual([]);
});

test.each<[string, SketchEntity[], string]>([
  [
    'slanting lines',
    [line([0, 0], [10, 10]), line([0, 9], [10, 19.1]), line([20, 0], [12, 8.1])],
    'parallel perpendicular perpendicular',
  ],
  ['one ring in another', [circle([0, 0], 10), circle([0, 0], 10.01)], 'concentric equal'],
  ['a line along a circle', [line([-5, 10], [9, 10]), circle([0, 0], 10)], 'horizontal tangent'],
  ['a line past the end of an arc', [line([5, 10], [9, 10]), arc([0, 0], 10, -1, 0)], 'horizontal'],
  ['projected curves', [{ ...line([0, 0], [10, 0]), proj: true } as SketchEntity], ''],
])('%s', (_, ents, made) => {
  // In the arc case the endless line y = 10 does touch the full circle, but the nearer end, (5,
  // 10), is about 11.18 from the centre of a radius of 10. No end lies on the rim, so no tangent
  // is made.
  expect(kinds(ents).made).toBe(made);
});

test('the selection limits it only when it is asked to', () => {
  // One line alone has no partner to join or compare with, so it can just be levelled.
  expect(kinds(loose(), true, [0]).made).toBe('horizontal');
  expect(kinds(loose(), false, [0]).s.cons).toHaveLength(8);
});
