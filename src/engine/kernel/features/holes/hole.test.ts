// Volumes are worked out from the sizes.
import { beforeAll, expect, test } from 'vitest';
import { isValid } from '../../occt';
import { loadKernel } from '../../occt/node';
import { block, built, made, plate } from '../built.test-kit';

beforeAll(loadKernel);

const { PI, tan } = Math;
const degrees = PI / 180;

const hole = { p: [0, 0, 10], n: [0, 0, 1], diameter: 6 };

const bore = (r: number, depth: number) => PI * r * r * depth;

test.each<[string, object, number]>([
  ['through, with a countersink', { through: true, csink: { d: 12, angle: 90 } }, 395.841],
  ['10 deep unless told', { depth: 0, diameter: 2 }, bore(1, 10)],
  ['with the tip of a drill', { depth: 5, drillpoint: 'angle' }, bore(3, 5) + bore(3, 3 / tan(59 * degrees)) / 3],
  ['with a counterbore', { depth: 5, cbore: { d: 10, depth: 2 } }, bore(5, 2) + bore(3, 3)],
  ['with a counterbore too narrow to matter', { depth: 5, cbore: { d: 5, depth: 2 } }, bore(3, 5)],
  ['square to its face when no direction is given', { p: [20, 0, 5], n: undefined, depth: 4 }, bore(3, 4)],
  ['at a slant', { n: [1, 0, 1], through: true }, bore(3, 10 * Math.SQRT2)],
  ['two at once', { points: [[-9, 0, 10], [9, 0, 10]], depth: 4 }, 2 * bore(3, 4)],
])('%s', (_, fields, removed) => {
  expect(made('hole', { ...hole, ...fields }, plate).volumes[0]).toBeCloseTo(16_000 - removed, 2);
}); // biome-ignore format: a table

test.each([
  ['counterbore is no wider', { cbore: { d: 5, depth: 2 } }],
  ['counterbore is no wider than the hole, or has no depth', { cbore: { d: 10, depth: 0 } }],
  ['countersink is no wider', { csink: { d: 6, angle: 90 } }],
])('a mouth that is left out is told of: the %s', (text, fields) => {
  expect(made('hole', { ...hole, depth: 5, ...fields }, plate).warning).toContain(text);
});

test('those beside the body are told of', () => {
  const { volumes, warning } = made('hole', { ...hole, points: [[0, 0, 10], [99, 0, 10]], depth: 1 }, plate); // biome-ignore format: two points
  expect([volumes[0], warning]).toEqual([
    expect.closeTo(16_000 - bore(3, 1), 2),
    expect.stringMatching('1 of the 2'),
  ]);
});

test.each([1.27, 1])(
  'two holes side by side in a slope are both cut, also where they meet by a hair: %s',
  depth => {
    const side = [[0, 0], [30, 0], [30, 6], [0, 14]]; // biome-ignore format: corners
    const entities = side.map((a, i) => ({ id: `e${i}`, t: 'line', a, b: side[(i + 1) % 4] }));
    const slope = [{ id: 's', type: 'sketch', plane: 'XZ', entities }, { id: 'x', type: 'extrude', sketch: 's', distance: 30 }]; // biome-ignore format: two records
    const drilled = (gap: number) => {
      const points = [[15, -10, 10], [15, -10 - gap, 10]]; // biome-ignore format: points
      const counterbored = { diameter: 5, depth: 5, drillpoint: 'flat', cbore: { d: 8, depth } };
      return built(...slope, { id: 'h', type: 'hole', points, n: [0, 0, 1], ...counterbored });
    };
    const { volumes, shapes, warning } = drilled(8 - 1e-10);
    expect([volumes, isValid(shapes[0]), warning]).toEqual([drilled(8.0001).volumes, true, '']);
  },
);

test('from below into what stands on another part, also the copies of a hole have their thread', () => {
  const thread = { diameter: 5, through: true, tapped: true, modeled: true, pitch: 1, minor: 4 };
  const hole = { id: 'h', type: 'hole', points: [[-5, 0, 10]], n: [0, 0, -1], ...thread };
  const upper = (...more: object[]) => built(plate, block('u', [-9, -5], [9, 5], 3, 10), ...more).volumes[1];
  const one = upper() - upper(hole);
  const copied = { id: 'p', type: 'pattern', feature: 'h', nx: 2, dx: 10, ny: 1, dy: 0 };
  expect([one > bore(2, 3) + 1, upper() - upper(hole, copied)]).toEqual([true, expect.closeTo(2 * one, 2)]);
});

test('what rests on the drilled face keeps its own, and what stands in the hole is cut', () => {
  const lid = block('l', [-5, -5], [5, 5], 8, 10);
  const drill = { id: 'h', type: 'hole', ...hole, depth: 4 };
  const { volumes, faces } = built(plate, lid, drill);
  expect([volumes[1], faces]).toEqual([800, [8, 6]]);
  const sketch = { id: 's', type: 'sketch', plane: { o: [0, 0, 10], x: [1, 0, 0], n: [0, 0, 1] }, entities: [{ id: 'e', t: 'circle', c: [0, 0], r: 9 }] }; // biome-ignore format: a record
  const grid = { id: 'g', type: 'geopattern', sketch: 's', shape: 'circle', size: 3, spacing: 5, depth: 2 };
  expect(built(plate, lid, sketch, grid).faces[1]).toBe(6);
  const rim = { ...block('r', [-5, -30], [5, -21], 14, 4), op: 'join' };
  const bridge = { ...block('b', [-5, -25], [5, 5], 8, 10), op: 'new' };
  expect(built(plate, bridge, rim, drill).faces[1]).toBe(built(plate, bridge, rim).faces[1]);
  expect(built(plate, block('l', [-5, -5], [5, 5], 8, 9), drill).volumes[1]).toBeCloseTo(800 - bore(3, 1), 0);
});

test('on a point of a sketch it stands where that is now, and so do its copies', () => {
  const sketch = { id: 's', type: 'sketch', plane: 'XY', entities: [{ id: 'e', t: 'point', p: [20, 0] }] };
  const sketchPts = [{ sketch: 's', e: 'e', k: 'p' }];
  const drill = {
    id: 'h',
    type: 'hole',
    points: [[5, 5, 0]],
    sketchPts,
    n: [0, 0, -1],
    diameter: 6,
    depth: 4,
  };
  const row = { id: 'r', type: 'pattern', feature: 'h', nx: 2, dx: -20 };
  // Half of the first one lies beside the plate.
  expect(built(sketch, plate, drill, row).volumes[0]).toBeCloseTo(16_000 - 1.5 * bore(3, 4), 2);
});

test('one follows its face when the block grows', () => {
  const drill = { id: 'h', type: 'hole', ...hole, depth: 4 };
  const { refs } = built(plate, drill);
  const { boxes, volumes, remaps } = built({ ...plate, h: 15 }, { ...drill, refs: refs.h });
  expect([boxes[0][1][2], remaps.h]).toEqual([15, [[[0, 0, 10], [0, 0, 15]]]]); // biome-ignore format: one move
  expect(volumes[0]).toBeCloseTo(24_000 - bore(3, 4), 2);
});

test.each([
  ['diameter must be more than 0', { diameter: -4 }],
  ['"M4" and not a number', { diameter: 'M4' }],
  ['Cut does not touch any body', { points: [[500, 5, 10]], n: [0, 0, 1], diameter: 4 }],
])('refused: %s', (message, fields) => {
  expect(() => made('hole', { points: [[5, 5, 10]], ...fields })).toThrow(message);
});
