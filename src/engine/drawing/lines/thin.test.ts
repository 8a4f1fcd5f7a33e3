// What lies right behind a thin wall is hidden, however large the whole is: the table with its frame of tubes.
import { beforeAll, expect, test } from 'vitest';
import { polyLength } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { projectView, VIEW_DIRS } from '../../hlr';
import { boxBetween, cut, cylinder } from '../../kernel/occt';
import { loadKernel } from '../../kernel/occt/node';
import { modelOf } from './model';

beforeAll(loadKernel);

test.each([300, 1200, 2400])(
  'a sheet of 1.5 mm hides the tube under it, and that its inside: %i mm long',
  long => {
    const top = boxBetween([0, 0, 40], [long, long / 2, 41.5]);
    const tube = cut(boxBetween([50, 60, 0], [long - 50, 100, 40]), [boxBetween([0, 62, 2], [long, 98, 38])]);
    const lengths = (dir: string, bodies = [top, tube]) => {
      const { visible, hidden } = projectView(
        bodies.map(body => modelOf(body)),
        VIEW_DIRS.get(dir)!,
      );
      return [visible, hidden].map((lines: Vec2[][]) =>
        Math.round(lines.reduce((sum, line) => sum + polyLength(line), 0)),
      );
    };
    const inside = long - 100;
    expect(lengths('top')).toEqual([3 * long, 4 * inside + 2 * 40]);
    expect(lengths('bottom', [tube])).toEqual([2 * inside + 2 * 40, 2 * inside]);
  },
);

test('the head of a screw hides its shank, also in a frame of two metres', () => {
  const screw = [cylinder(6.5, 5, [0, 0, 30], [0, -1, 0]), cylinder(4, 50, [0, -4.7, 30], [0, 1, 0])];
  const bodies = [...screw, boxBetween([2399, 0, 0], [2400, 1, 1])].map(body => modelOf(body));
  const { visible } = projectView(bodies, VIEW_DIRS.get('front')!, { origin: [0, 0, 30] });
  expect(visible.flat().every(p => Math.hypot(...p) > 6)).toBe(true);
});
