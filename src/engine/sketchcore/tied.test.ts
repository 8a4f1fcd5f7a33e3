import { expect, test } from 'vitest';
import { tiedTo } from './tied';
import type { SketchConstraint, SketchEntity } from './types';

const line = (id: string, more = {}): SketchEntity => ({ id, t: 'line', a: [0, 0], b: [1, 0], ...more });
const tie = (id: string, ...ents: string[]): SketchConstraint => ({
  id,
  t: 'parallel',
  refs: ents.map(e => ({ e })),
});

test('what hangs together goes through other curves, but not through what is fixed or switched off', () => {
  const ents: SketchEntity[] = [
    line('far'),
    line('a'),
    line('b'),
    line('edge', { proj: true }),
    line('past edge'),
    line('off'),
    { id: 'text', t: 'text', p: [0, 0], text: 'A', path: 'far' },
  ];
  const cons = [
    tie('1', 'a', 'b'),
    tie('2', 'b', 'far'),
    tie('3', 'a', 'edge'),
    tie('4', 'edge', 'past edge'),
    { ...tie('5', 'a', 'off'), off: true },
    tie('6', 'a', 'O'),
    tie('7', 'off', 'O'),
  ];
  const names = (id: string) => {
    const part = tiedTo([id], ents, cons);
    return [part.ents, part.anchors, part.cons].map(list => list.map(one => one.id).join(' '));
  };
  expect(names('a')).toEqual(['far a b text', 'edge', '1 2 3 5 6']);
  expect(names('off')).toEqual(['off', '', '5 7']);
  // A text that is dragged itself keeps its curve.
  expect(names('text')).toEqual(['text', 'far', '']);
});
