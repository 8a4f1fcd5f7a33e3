// A part that was moved away is drawn as it was at the origin, with its hatching.
import { beforeAll, expect, test } from 'vitest';
import { m4Dir, m4Rot, type Vec2, type Vec3 } from '../../../base/vec';
import { polyLength } from '../../../base/polygon';
import { VIEW_DIRS, projectView } from '../../hlr';
import {
  boxBetween,
  cut,
  cylinder,
  extrude,
  fuse,
  moved,
  polygonFace,
  torus,
  translated,
} from '../../kernel/occt';
import { loadKernel } from '../../kernel/occt/node';
import { sheetOf } from '../sheets.test-kit';
import { modelOf } from './model';
import { sectionView } from '../views';

beforeAll(loadKernel);

test('a shaft with a flange is the same drawing at 9 m and at 50 m', () => {
  const bar = fuse([cylinder(9, 60, [0, 0, 0], [1, 0, 0]), boxBetween([50, -15, -15], [57, 15, 15])]);
  const part = cut(bar, [cylinder(4, 25, [30, 0, -12], [0, 0.3, 1])]);
  const drawnAt = (by: Vec3) => {
    const { sheet, front, put } = sheetOf([translated(part, by)]);
    const section = put(sectionView(sheet, front, [-99, 2.3], [99, 2.3], [0, 200]));
    return [front, section].map(view => {
      const { visible, hidden, ends, hatch } = sheet.geom(view);
      const lengths = [visible, hidden].map(all => all.reduce((sum, line) => sum + polyLength(line), 0));
      const loops = hatch?.flat().map(({ length }) => length);
      return [visible.length, hidden.length, ends.length, loops, lengths.map(length => length.toFixed(1))];
    });
  };
  const here = drawnAt([0, 0, 0]);
  expect(here[1][3]).toHaveLength(2);
  for (const far of [9e3, 5e4]) expect(drawnAt([far + 0.37, -far, far / 3])).toEqual(here);
});

test('a T bar that stands askew has no line across its end', () => {
  const half: Vec2[] = [[60, 0], [60, 7], [7, 7], [7, 25]]; // biome-ignore format: points
  const outline = [...half, ...half.map(([x, z]): Vec2 => [-x, z]).reverse()];
  const bar = extrude(polygonFace(outline.map(([x, z]) => [x, 0, z])), [0, 35, 0]);
  const { dir, up } = VIEW_DIRS.get('front')!;
  const lengths = [0, 93, 98, 103, 198].map(degrees => {
    const turn = m4Rot(degrees, [3, 4, 5], [1, 2, 3]);
    const view = projectView([modelOf(moved(bar, turn))], { dir: m4Dir(turn, dir), up: m4Dir(turn, up) });
    return [view.visible, view.hidden].map(lines => lines.reduce((sum, line) => sum + polyLength(line), 0));
  });
  for (const [visible, hidden] of lengths) expect([visible, hidden]).toEqual([expect.closeTo(290, 2), 0]);
});

test('the outline of a ring that stands askew is not broken', () => {
  const { dir, up } = VIEW_DIRS.get('iso')!;
  for (const degrees of [0, 37]) {
    const turn = m4Rot(degrees, [3, 4, 5], [1, 2, 3]);
    const ring = moved(torus(30, 6, [0, 0, 0], [0, 0, 1]), turn);
    expect(projectView([modelOf(ring)], { dir: m4Dir(turn, dir), up: m4Dir(turn, up) }).hidden).toEqual([]);
  }
});
