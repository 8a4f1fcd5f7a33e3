import { beforeAll, expect, test } from 'vitest';
import { bounds } from '../occt';
import { loadKernel } from '../occt/node';
import { KeptDesign } from '../picks/kept-design.test-kit';
import { block, built } from './built.test-kit';

beforeAll(loadKernel);

const onTop = (z: number, ...entities: object[]) => ({
  id: 'on',
  type: 'sketch',
  plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1], face: { p: [9, 0, z] } },
  entities,
  constraints: [],
});
const disc = { id: 'c', t: 'circle', c: [0, 0], r: 4 };
const lid = { id: 'lid', type: 'extrude', sketch: 'on', distance: 3, op: 'new' as const };

test('a sketch stays where it was last when the face under it is gone', () => {
  const pad = { ...block('pad', [-10, -10], [10, 10], 10, 12), op: 'join' };
  const design = new KeptDesign([block('plate', [-50, -30], [50, 30], 12), pad, onTop(22, disc)]);
  const level = () => design.result.sketches.on.plane.o[2];
  design.set('pad', { h: 30 });
  expect(level()).toBe(42);
  design.set('pad', { suppressed: true });
  expect([level(), design.said.on]).toEqual([42, expect.stringContaining('stays where it was')]);
});

test('the lid of a case that has got other sizes lies on its rim in another design, too', () => {
  const shell = { id: 's', type: 'shell', faces: [[0, 0, 20]], thickness: 2 };
  const design = new KeptDesign([block('case', [-10, -10], [10, 10], 20), shell, onTop(20, disc), lid]);
  design.set('case', { w: 40, d: 40, h: 30 });
  const { bodies, warning } = built({ id: 'i', type: 'insertcomp', features: design.features });
  expect([bounds(bodies[1].shape)[0][2], warning]).toEqual([expect.closeTo(30, 6), '']);
});
