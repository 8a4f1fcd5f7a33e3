import { test } from 'vitest';
import type { SketchEntity } from '../../src/engine/sketchcore';
import { openSketch, over } from '../../src/workspaces/sketch/open-sketch.test-kit';
import '../../src/workspaces/sketch/tools';
import { median, ms, report } from '../measure';

test('the pointer on a sketch of 500 curves', () => {
  const curves = Array.from({ length: 500 }, (_, i): SketchEntity => {
    const [x, y] = [(i % 25) * 3 - 37, Math.floor(i / 25) * 3 - 28];
    if (i % 2) return { id: `c${i}`, t: 'circle', c: [x, y], r: 1 };
    return { id: `l${i}`, t: 'line', a: [x, y], b: [x + 2, y + 1] };
  });
  const s = openSketch(curves);
  s.render();
  let at = 0;
  const move = () => s.onMove(over([(at += 0.37) % 30, (at * 1.7) % 25]));
  s.tool = 'select';
  report('move, select tool', ms(median(move, 99)));
  s.tool = 'line';
  s.clicks.push({ p: [1, 1], kind: 'grid' });
  report('move, drawing a line', ms(median(move, 99)));
  report('full redraw, nothing changed', ms(median(() => s.render(), 15)));
  const change = () => {
    (s.ents[1] as any).r += 0.001;
    s.render();
  };
  report('one curve changed, with the areas', ms(median(change, 15)));
  s.tool = 'select';
  s.onDown(over([1.5, -25])); // where a line ends
  report('a step of a drag', ms(median(move, 15)));
});
