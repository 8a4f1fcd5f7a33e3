import { test } from 'vitest';
import { arrange } from '../../src/engine/arrange';
import type { SketchEntity } from '../../src/engine/sketchcore';
import { median, ms, report } from '../measure';

test('areas of a sketch', () => {
  const grid = Array.from({ length: 60 }, (_, i): SketchEntity[] => [
    { id: `v${i}`, t: 'line', a: [i, -1], b: [i, 60] },
    { id: `h${i}`, t: 'line', a: [-1, i], b: [60, i] },
  ]).flat();
  report('60 x 60 crossing lines, 3,481 areas', ms(median(() => arrange(grid))));

  const holes: SketchEntity[] = Array.from({ length: 5000 }, (_, i) => ({
    id: `c${i}`,
    t: 'circle',
    c: [(i % 100) * 5, Math.floor(i / 100) * 5],
    r: 2,
  }));
  holes.push({ id: 'r', t: 'rect', a: [-5, -5], b: [500, 250] });
  report('a plate with 5,000 holes', ms(median(() => arrange(holes), 5)));
});
