// Volumes are worked out from the sizes.
import { beforeAll, describe, expect, test } from 'vitest';
import { loadKernel } from '../../../occt/node';
import { block, built, cube } from '../../built.test-kit';
import { rod } from '../curved.test-kit';

beforeAll(loadKernel);

const level = (z: number) => ({ id: 'pl', type: 'plane', kind: 'offset', base: 'XY', offset: z });

describe('replace face', () => {
  const replaced = (target: object, ...more: object[]) =>
    built(cube, ...more, { id: 'r', type: 'replaceface', faces: [{ p: [5, 5, 10] }], target });
  const slope = (z: number) => ({ id: 'pl', type: 'plane', base: { o: [0, 0, z], n: [-1, 0, 2] } });

  test.each<[string, object, number, number]>([
    ['raised', level(15), 1500, 15],
    ['cut down', level(5), 500, 5],
    ['slanted', slope(10), 1250, 15],
    ['slanted through the face', slope(8), 1050, 13],
  ])('%s', (_, plane, volume, top) => {
    const { volumes, boxes, faces } = replaced({ plane: 'pl' }, plane);
    expect([volumes, boxes[0][1][2], faces]).toEqual([[volume], top, [6]]);
  });

  // What a circle of radius 13 covers of a strip 10 wide, on one side of its centre.
  const underArc = 5 * 12 + 169 * Math.asin(5 / 13);
  const drum = (z: number) => rod('d', 13, 30, { at: [5, -10, z], dir: [0, 1, 0], op: 'new' });
  test.each([
    ['below a drum, and not on behind it', 30, 17, 10 * (300 - underArc)],
    ['inside a drum', 5, 18, 10 * (50 + underArc)],
  ])('curved: %s', (_, z, picked, volume) =>
    expect(replaced({ p: [5, 5, picked] }, drum(z)).volumes[0]).toBeCloseTo(volume, 2),
  );

  test.each([
    ['lowered', 2, 800 - 160],
    ['lowered through the part', -5, 480],
    ['raised through the roof', 8, 1000],
  ])('the floor of a slot is %s, and its roof stays', (_, z, volume) => {
    const slot = { ...block('k', [1, -5], [9, 15], 2.5, 4), op: 'cut' };
    const lay = { id: 'r', type: 'replaceface', faces: [[5, 5, 4]], target: { plane: 'pl' } };
    expect(built(cube, slot, level(z), lay).volumes).toEqual([volume]);
  });

  test.each([
    ['within', 8, 781.333],
    ['below', 5, 500],
  ])('a face with bevels around it is lowered with them: %s them', (_, z, volume) => {
    const bevels = { id: 'b', type: 'chamfer', edges: { select: 'top' }, distance: 3 };
    const { volumes, warning } = replaced({ plane: 'pl' }, bevels, level(z));
    expect([volumes, warning]).toEqual([[expect.closeTo(volume, 2)], '']);
  });

  test('a target that the face passes by is refused', () => {
    const pin = rod('d', 1, 30, { at: [5, -10, 30], dir: [0, 1, 0], op: 'new' });
    expect(() => replaced({ p: [5, 5, 29] }, pin)).toThrow('does not lie across the whole face');
  });
});
