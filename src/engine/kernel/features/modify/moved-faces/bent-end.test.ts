import { beforeAll, describe, expect, test } from 'vitest';
import { loadKernel } from '../../../occt/node';
import { block, built, cube } from '../../built.test-kit';
import { dome, oval, rod } from '../curved.test-kit';

beforeAll(loadKernel);

const cutOff = (id: string, [x, y]: number[]) => ({
  ...block(id, [x, y], [x + 20, y + 20], 20, -5),
  op: 'cut',
});

test.each([
  ['round corners', [cube, { id: 'f', type: 'fillet', edges: { select: 'vertical' }, radius: 2 }], 10],
  ['a hole', [cube, rod('h', 1, 20, { op: 'cut', at: [2, 2, -5] })], 7],
  ['an oval', oval, 3],
  ['a wall along a spline', dome, 6],
  ['a shaft with a corner cut out of it', [rod('s', 5, 10, { at: [5, 5, 0] }), cutOff('k', [5, 5])], 5],
])('%s: no line is left where a pushed end was', (_, part, faces) => {
  const push = (z: number, distance: number) => ({
    id: `p${z}`,
    type: 'presspull',
    face: { p: [4, 4, z] },
    distance,
  });
  const grown = built(...part, push(10, 3), push(0, 2));
  expect(grown.faces).toEqual([faces]);
  expect(grown.volumes[0]).toBeCloseTo(1.5 * built(...part).volumes[0], 2);
});

test.each([1, 3])('a face beside a half-pipe goes in by %i and leaves no lip along it', depth => {
  const part = [
    block('b', [-20, -10], [20, 10], 20),
    rod('p', 12, 40, { op: 'cut', at: [0, -20, 20], dir: [0, 1, 0] }),
  ];
  const pushed = { id: 'f', type: 'presspull', face: { p: [16, 0, 20] }, distance: -depth };
  // Half of what lies beside the pipe: its section is a segment of the circle short of a rectangle.
  const pipe = (depth * Math.sqrt(144 - depth ** 2) + 144 * Math.asin(depth / 12)) / 2;
  const { volumes, warning } = built(...part, pushed);
  expect([volumes, warning]).toEqual([
    [expect.closeTo(built(...part).volumes[0] - 20 * (20 * depth - pipe), 2)],
    '',
  ]);
});

describe('an end with bevels around it is pushed in past them', () => {
  const { PI } = Math;
  const shaft = rod('s', 10, 40);
  const bored = rod('b', 4, 9, { op: 'cut', at: [0, 0, 35] });
  const drilled = rod('d', 2, 40, { op: 'cut', at: [-20, 0, 33], dir: [1, 0, 0] });
  const collar = rod('c', 15, 20, { op: 'join' });
  const bar = { id: 's', type: 'box', w: 20, d: 30, h: 40 };
  const round = { id: 'r', type: 'fillet', radius: 3, edges: { select: 'vertical' } };
  const rim = [[10, 0, 40]];
  const top = { select: 'top' };
  test.each<[string, number, number[], object[], object, number]>([
    ['a shaft, just past them', 2, [0, 0, 40], [shaft], rim, 3800 * PI],
    ['a shaft', 3, [0, 0, 40], [shaft], rim, 3700 * PI],
    ['past the bottom of a bore', 8, [7, 0, 40], [shaft, bored], rim, 3200 * PI],
    ['past a hole across', 12, [0, 0, 40], [shaft, drilled], rim, 2800 * PI],
    ['a shaft with a collar behind', 10, [0, 0, 40], [shaft, collar], rim, 5500 * PI],
    ['a bar with round edges', 5, [0, 0, 40], [bar, round], top, (600 - (4 - PI) * 9) * 35],
  ])('%s', (_, depth, p, part, edges, volume) => {
    for (const bevel of [
      { type: 'chamfer', distance: 2 },
      { type: 'fillet', radius: 2 },
    ]) {
      const pushed = { id: 'p', type: 'presspull', face: { p }, distance: -depth };
      const { volumes, warning } = built(...part, { id: 'f', edges, ...bevel }, pushed);
      expect([volumes, warning]).toEqual([[expect.closeTo(volume, 2)], '']);
    }
  });

  test.each([1, 20])('a disc with a hole in line with the seam of its wall, %i times as large', k => {
    const bevel = { id: 'f', type: 'chamfer', distance: 1.1 * k, edges: [[35 * k, 0, 12 * k]] };
    const hole = rod('h', 2 * k, 90 * k, { op: 'cut', at: [24.7 * k, 0, -9 * k] });
    const pushed = { id: 'p', type: 'presspull', face: { p: [0, 20 * k, 12 * k] }, distance: -2 * k };
    const { volumes } = built(rod('s', 35 * k, 12 * k), bevel, hole, pushed);
    expect(volumes.map(v => v / k ** 3)).toEqual([expect.closeTo((35 * 35 - 4) * 10 * PI, 2)]);
  });

  const halved = { id: 'h', type: 'splitface', faces: [{ p: [5, 5, 40] }], plane: 'YZ' };
  const groove = { id: 'g', type: 'box', w: 4, d: 40, h: 1, at: [0, 0, 39], op: 'cut' };
  test.each([halved, groove])('what is level with it stays: $type', change => {
    const bevel = { id: 'f', type: 'chamfer', distance: 2, edges: top };
    const part = [bar, bevel, change];
    const pushed = { id: 'p', type: 'presspull', face: { p: [5, 0, 40] }, distance: -3 };
    const { volumes, warning } = built(...part, pushed);
    const width = change === groove ? 6 : 8;
    expect([volumes, warning]).toEqual([
      [expect.closeTo(built(...part).volumes[0] - 3 * width * 26, 2)],
      expect.stringContaining('so a rim stays around it'),
    ]);
  });

  test('but not past a shoulder, and that is said', () => {
    const bevel = { id: 'f', type: 'chamfer', distance: 2, edges: rim };
    const pushed = { id: 'p', type: 'presspull', face: { p: [0, 0, 40] }, distance: -25 };
    expect(built(shaft, collar, bevel, pushed).warning).toContain('so a rim stays around it');
  });
});
