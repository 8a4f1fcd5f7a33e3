import { expect, test } from 'vitest';
import { arrange } from '../../engine/arrange';
import type { SketchConstraint, SketchEntity } from '../../engine/sketchcore/types';
import { endsToMark } from './loose-ends';

test('a tangent line that stops short of its circle has a loose end there, one that reaches it has none', () => {
  const wheel = (id: string, x: number): SketchEntity => ({ id, t: 'circle', c: [x, 0], r: 5 });
  const belt = (id: string, y: number, x: number): SketchEntity => ({ id, t: 'line', a: [0, y], b: [x, y] });
  const entities = [wheel('c', 0), wheel('d', 40), belt('short', 5, 37.7), belt('whole', -5, 40)];
  const tie = (line: string, e: string): SketchConstraint => ({
    id: line + e,
    t: 'tangent',
    refs: [{ e: line }, { e }],
  });
  const ties = ['short', 'whole'].flatMap(line => [tie(line, 'c'), tie(line, 'd')]);
  expect(endsToMark(arrange(entities), entities, undefined, ties)).toEqual([[37.7, 5]]);
});
