// How long the triangles take that a body is shown with.
import { beforeAll, test } from 'vitest';
import { meshFast } from '../../src/app/display/meshes';
import { A } from '../../src/app/state';
import type { Vec3 } from '../../src/base/vec';
import { boxBetween, cut, cylinder, translated } from '../../src/engine/kernel/occt';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import type { KernelShape } from '../../src/engine/kernel/types';
import { median, ms, report } from '../measure';

beforeAll(async () => {
  A.detail = {};
  await loadKernel();
});

const body = (shape: KernelShape) => ({ key: 'a', name: 'Body1', shape });
const drill = (i: number, r = 4) =>
  cylinder(r, 20, [10 + 18 * (i % 16), 10 + 18 * Math.floor(i / 16), -5] as Vec3, [0, 0, 1]);

test('a plate with 256 holes', () => {
  const holes = Array.from({ length: 256 }, (_, i) => drill(i));
  let n = 0;
  // A thickness of its own for each, so that none finds the triangles of the one before.
  const plates = Array.from({ length: 4 }, () => cut(boxBetween([0, 0, 0], [290, 290, 8 + n++ / 10]), holes));
  const [plate] = plates;
  report('shown for the first time', ms(median(() => meshFast(body(plates.pop()!)), 3)));
  report('unchanged', ms(median(() => meshFast(body(plate)))));
  report('moved', ms(median(() => meshFast(body(translated(plate, [0, 0, 1]))))));
  const wider = Array.from({ length: 6 }, (_, i) => cut(plate, [drill(i, 5)]));
  report('with one hole changed', ms(median(() => meshFast(body(wider.pop()!)), 5)));
});
