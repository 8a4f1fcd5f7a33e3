/*
 * Checks the fastener code from size choice and naming through gear outlines and solids to
 * placement on a plate. The first tables and the gear test need only plain numbers and strings,
 * while the solids and placing groups work on real kernel shapes and so depend on the hook that
 * loads the kernel. Solids are judged by soundness, bounds and volume, with expected values worked
 * out from the size tables. The placing group runs small feature lists through `built` and
 * compares the heights of the resulting bodies.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import { toDegrees } from '../../base/numbers';
import { block, built } from '../kernel/features/built.test-kit';
import { bounds, isValid, solidsOf, volume } from '../kernel/occt';
import { loadKernel } from '../kernel/occt/node';
import { buildFastener } from './build';
import { FASTENER_TYPES, fastenerName } from './names';
import { fitSize, sizesFor } from './sizes';
import { gearPoints } from './teeth';

// Passed uncalled: the runner calls it after collecting the tests and before running the first, so
// code directly inside a `describe` callback runs too early to use the kernel.
beforeAll(loadKernel);

const { PI } = Math;
/**
 * Area of a regular hexagon from its width across flats: 2.5 gives about 5.413.
 */
const hexArea = (s: number) => (s * s * Math.sqrt(3)) / 2;

test.each([
  ['shcs', 3.2, 'M3'],
  ['shcs', 3.4, '#6-32'],
  ['shcs', 9, 'M8'],
  ['shcs', 1.8, undefined],
  ['flange', 4.9, 'M5'],
  ['bearing', 16, '625'],
  ['bearing', 23.5, undefined],
  ['dowel', 6.3, '1/4"'],
])('a %s for a hole of %d is %s', (type, hole, size) => expect(fitSize(type, hole)).toBe(size));

test.each([
  ['shcs', '1/4-20', 25.4, 'Socket Head Cap Screw 1/4-20 x 1"'],
  ['nut', 'M5', 10, 'Hex Nut M5'],
  ['gear', 'm1.5', 10, 'Spur Gear m1.5 z20'],
  ['key', '6x6', 20, 'Parallel Key 6x6 x 20'],
])('the name of a %s', (type, size, length, name) => expect(fastenerName(type, size, length)).toBe(name));

test('the flanks of m1.5 with 20 teeth are involutes', () => {
  // The first two points lie on the root circle. The next nine climb one flank from the base
  // circle to the tip, at negative angles, hence the minus sign.
  const flank = gearPoints(1.5, 20)
    .slice(2, 11)
    .map(([x, y]) => [Math.hypot(x, y), -toDegrees(Math.atan2(y, x))]);
  const i = flank.findIndex(([r]) => r > 15);
  const [[r0, a0], [r1, a1]] = [flank[i - 1], flank[i]];
  // A tooth fills half its pitch on the pitch circle, so half a tooth is 360 / 20 / 4 = 4.5
  // degrees at radius 15. No point lies exactly there, so the angle is interpolated between its
  // neighbours.
  expect(a0 + ((a1 - a0) * (15 - r0)) / (r1 - r0)).toBeCloseTo(4.5, 2);
  // The land of such a tooth is 0.695 modules wide; a straight flank would leave 0.843.
  expect(flank[8]).toEqual([expect.closeTo(16.5, 9), expect.closeTo(toDegrees((0.695 * 1.5) / 33), 2)]);
});

describe('solids', () => {
  test.each(FASTENER_TYPES)('%s is one sound solid in its first and last size', type => {
    for (const size of [sizesFor(type)[0], sizesFor(type).at(-1)!]) {
      const part = buildFastener(type, size, 20, { teeth: 8 });
      // The size stands on both sides so that a failure shows which one broke.
      expect([size, solidsOf(part).length, isValid(part), volume(part) > 0]).toEqual([size, 1, true, true]);
    }
  });

  test.each<[string, string, number, number[]]>([
    ['shcs', 'M6', 20, [5, -20, 6]],
    ['flange', 'M8', 20, [8.95, -20, 8.1]],
    ['csk', 'M5', 10, [5.6, -10, 0]],
    ['csk', 'M5', 3, [5.6, -3.1, 0]],
    ['nylock', 'M8', 1, [(0.98 * 13) / Math.sqrt(3), -8, 0]],
    ['bearing', '608', 1, [11, -7, 0]],
    ['gear', 'm1.5', 1, [16.49, -10, 0]],
    ['rack', 'm2', 50, [25, -10, 0]],
    ['key', '8x7', 20, [10, -7, 0]],
  ])('%s %s x %d: reach along X, bottom and top', (type, size, length, wanted) => {
    const [min, max] = bounds(buildFastener(type, size, length));
    // The gear reaches 16.49, not its tip radius of 16.5, because a straight chord closes the top
    // of the tooth on +X.
    expect([max[0], min[2], max[2]]).toEqual(wanted.map(v => expect.closeTo(v, 2)));
  });

  // The set screw is a cylinder less a socket 3 deep and a 0.5 bevel, whose volume is its
  // triangle's area, 0.125, times the path of its centroid. The rack is shorter than one pitch,
  // 4π, so it has no teeth.
  test.each<[string, string, number]>([
    ['washer', 'M6', (PI / 4) * (144 - 6.4 ** 2) * 1.6],
    ['setscrew', 'M5', PI * 6.25 * 10 - 3 * hexArea(2.5) - 0.125 * 2 * PI * (2.5 - 0.5 / 3)],
    ['rack', 'm4', 10 * 10 * 11],
  ])('the volume of %s %s', (type, size, wanted) =>
    expect(volume(buildFastener(type, size, 10))).toBeCloseTo(wanted, 3),
  );

  test.each([
    ['button', 'M20', 'Button Head Screw is not made in M20'],
    ['rivet', 'M3', 'That part is not made in M3'],
    ['hex', 'constructor', 'Unknown size constructor'],
    ['gear', 'mx', 'Unknown module mx'],
  ])('%s %s is refused', (type, size, text) => expect(() => buildFastener(type, size, 10)).toThrow(text));
});

describe('placing', () => {
  // Made during collection, before the kernel is loaded, so these must stay plain descriptions.
  const plate = block('p', [-20, -20], [20, 20], 5);
  const hole = { id: 'h', type: 'hole', p: [0, 0, 5], diameter: 6, through: true };
  const screw = { id: 'f', type: 'fastener', size: 'M6', edge: [0, 3, 5], body: 'p' };

  test.each<[string, object, number[]]>([
    ['a screw goes into the hole', {}, [-5, 11]],
    ['at the point of the rim where the wall closes', { edge: [3, 0, 5] }, [-5, 11]],
    ['from below', { edge: [0, 3, 0] }, [-6, 10]],
    ['lifted', { offset: 2 }, [-3, 13]],
    ['a washer lies on the face', { ftype: 'washer' }, [5, 6.6]],
    ['flipped', { ftype: 'washer', flip: true }, [3.4, 5]],
    ['at a point of a side', { edge: undefined, p: [20, 0, 2] }, [-3, 7]],
  ])('%s', (_, fields, heights) =>
    expect(built(plate, hole, { ...screw, ...fields }).boxes[1].map(corner => corner[2])).toEqual(heights),
  );

  test('a screw follows its hole, and what is joined beside it leaves it a body of its own', () => {
    const { refs } = built({ ...plate, name: 'not from the cache' }, hole, screw);
    const post = { id: 'b', type: 'boss', p: [7, 7, 8] };
    // The edges still say z = 5 although the plate is now 8 thick, so only the refs from the first
    // build can lead the screw to the new top.
    const { bodies } = built({ ...plate, h: 8 }, { ...hole, refs: refs.h }, { ...screw, refs: refs.f }, post);
    expect(bodies.map(b => b.fastenerInfo?.o[2])).toEqual([undefined, expect.closeTo(8, 6)]);
  });

  test('a straight edge is refused', () =>
    expect(() => built(plate, { ...screw, edge: [0, 20, 5] })).toThrow('Pick a round hole edge'));
});
