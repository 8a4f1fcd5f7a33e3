// Two sizes change before the sheet is looked at: the dimensions read as if it had been seen in between.
import { beforeAll, expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import { toView } from '../../hlr';
import '../../kernel';
import { loadKernel } from '../../kernel/occt/node';
import { KeptDesign } from '../../kernel/picks/kept-design.test-kit';
import type { FeatureRecord } from '../../kernel/types';
import { dimValue } from '../measure';
import { drawn, sheetOf } from '../sheets.test-kit';
import { followModel } from './follow';

beforeAll(loadKernel);

// The slot is open above until the plate grows: then its rounded corners are those of a tunnel.
test.each([
  { plate: [80, 50, 10], slot: [20, 60, 6], z: 4, r: 4, x: [5, -8], height: 14.4 },
  { plate: [103, 69.8, 15.8], slot: [17, 99, 11.8], z: 4, r: 2.5, x: [-2.7, -7.6], height: 19.1 },
])('from a hole to the rounded corners of a slot: $plate', ({ plate, slot, z, r, x: [x, moved], height }) => {
  const [w, depth, h] = plate;
  const design = new KeptDesign([
    { id: 'b', type: 'box', w, d: depth, h },
    { id: 's', type: 'box', w: slot[0], d: slot[1], h: slot[2], at: [x, 0, z], op: 'cut' },
    { id: 'h', type: 'hole', points: [[-30, 0, h]], n: [0, 0, 1], diameter: 5, through: true },
    { id: 'r', type: 'fillet', radius: r, edges: { select: 'vertical' } },
  ] as unknown as FeatureRecord[]);
  const shapes = () => design.result.bodies.map(({ shape }) => shape);
  const { sheet, d, front: top } = sheetOf(shapes(), {}, { dir: 'top' });
  const at = (...p: Vec3) => toView(sheet.frame(top), p);
  const sides = [-1, 1].flatMap(side => [-1, 1].map(end => [side, end]));
  d.dims.push(
    ...sides.map(([side, end], i) => ({
      ...{ id: `${i}`, view: top.id, kind: 'linear' as const, axis: 'x', offX: 0, offY: 0 },
      ...{ p1: at(-30, 0, h), p2: at(x + (side * slot[0]) / 2, (end * depth) / 2, h) },
    })),
  );
  followModel(sheet);
  design.set('b', { h: height }).set('s', { at: [moved, 0, z] });
  sheet.engine.setModel(drawn(...shapes()));
  followModel(sheet);
  const want = sides.map(([side]) => expect.closeTo(moved + (side * slot[0]) / 2 + 30, 3));
  expect(d.dims.map(dim => dimValue(dim, 'mm'))).toEqual(want);
});
