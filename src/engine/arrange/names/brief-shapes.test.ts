import { expect, test } from 'vitest';
import { dist } from '../../../base/vec2';
import type { KnownAreas, SketchEntity } from '../../sketchcore/types';
import { arrange } from '..';
import { inBrief, inFull } from './brief-shapes';
import { shapeOf } from './shapes';
import { named } from './names';

const DRAWN: SketchEntity[] = [
  { id: 'plate', t: 'rect', a: [0, 0], b: [90, 50] },
  { id: 'bore', t: 'circle', c: [20, 15], r: 9 },
  { id: 'oval', t: 'ellipse', c: [45, 30], rx: 12, ry: 5, rot: 0.4 },
  { id: 'edge', t: 'circle', c: [90, 25], r: 14 },
  { id: 'bow', t: 'arc', c: [70, 4000], r: 3990, a0: -1.6, a1: -1.56 },
];

test('a round outline is stored by a few points, which give all others again, alike on both its sides', () => {
  const all = named(arrange(DRAWN));
  const shapes = all.names.map((_, i) => shapeOf(all, [i])!);
  const known: KnownAreas = {
    used: [],
    curves: [],
    names: shapes.map(shape => ({ loop: [], holes: [], shape })),
  };
  const stored = JSON.parse(JSON.stringify(inBrief(known))) as KnownAreas;
  expect(JSON.stringify(stored).length).toBeLessThan(0.2 * JSON.stringify(known).length);
  const again = inFull(stored).names!.map(({ shape }) => shape!);
  const sides = again.flat(2);
  shapes.flat(2).forEach(({ word, pts }, i) => {
    expect(sides[i].word).toBe(word);
    expect(Math.max(...pts.map((p, k) => dist(p, sides[i].pts[k])))).toBeLessThan(3e-4);
  });
  const texts = new Set(sides.map(({ pts }) => JSON.stringify(pts)));
  const inner = sides.filter(({ word }) => /edge|bow|oval|bore/.test(word) && word.endsWith('-'));
  expect(inner.length).toBeGreaterThan(3);
  for (const { pts } of inner) expect(texts).toContain(JSON.stringify(pts.toReversed()));
  // Records from before have all points, and stay as they are.
  expect(inFull(known)).toEqual(known);
});
