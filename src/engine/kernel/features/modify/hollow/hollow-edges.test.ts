// Hollow bodies, of which edges are rounded or pieces cut off. Volumes are worked out from the sizes.
import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../../occt/node';
import { block, built } from '../../built.test-kit';

beforeAll(loadKernel);

const { PI } = Math;
const box = block('box', [-20, -40], [20, 40], 34);
const less = (fields: object) => ({ id: 'hollow', op: 'cut', ...fields });

test.each([
  ['fillet', { radius: 1 }, 4 - PI],
  ['chamfer', { distance: 1 }, 2],
])('a %s leaves hollows that touch the skin from within', (type, size, corners) => {
  const edges = { select: 'vertical' };
  const bore = { type: 'cylinder', radius: 10, height: 39, dir: [0, 1, 0], at: [-2, -19, 24] };
  const { volumes } = built(box, less(bore), { id: 'f', type, edges, ...size });
  expect(volumes[0]).toBeCloseTo(40 * 80 * 34 - PI * 100 * 39 - corners * 34, 2);
});

test('a notch leads into a hollow that touches the skin from within', () => {
  const bore = { type: 'cylinder', radius: 12, height: 20, dir: [0, 1, 0], at: [0, -10, 22], op: 'cut' };
  const notch = { ...block('notch', [-15, 2], [25, 40], 6, 15), op: 'cut' };
  const { volumes } = built(box, { id: 'bore', ...bore }, notch);
  const [notched] = built(box, notch, { id: 'bore', ...bore }).volumes;
  expect(volumes).toEqual([expect.closeTo(notched, 1)]);
});

test('a bore that touches the skin from within and is open already is not left standing in a later cut', () => {
  const bore = { type: 'cylinder', radius: 15, height: 31, dir: [0, 1, 0], at: [0, -15.5, 19], op: 'cut' };
  const opening = { ...block('opening', [-25, -35], [-7, -3], 20, 4), op: 'cut' };
  const notch = { ...block('notch', [8, -2], [25, 50], 30, 13), op: 'cut' };
  expect(() => built(box, { id: 'bore', ...bore }, opening, notch)).toThrow('move or turn');
});

// Behind a wall of 1 the inner corner lies 1 from both faces: a fillet reaches it at 2 + √2, a chamfer at 2.
const bottom = { edges: { select: 'bottom' } };
const LESS = / fit .* try a smaller .* of it/;
test.each<[string, object, object, RegExp]>([
  ['fillet', { radius: 3.4, ...bottom }, { radius: 3.43 }, LESS],
  ['chamfer', { distance: 1.99, ...bottom }, { distance: 2.01 }, LESS],
  ['draft', { angle: 1.6, faces: [[20, 0, 33]] }, { angle: 3 }, /could not be built/],
])('a %s that breaks through the wall is refused', (type, fits, wider, why) => {
  const open = { id: 'hollow', type: 'shell', thickness: 1, faces: { select: 'top' } };
  const closed = less(block('', [-19, -39], [19, 39], 32, 1));
  for (const hollow of [open, { ...closed, id: 'hollow' }]) {
    const change = { id: 'f', type, ...fits };
    expect(built(box, hollow, change).volumes).toHaveLength(1);
    expect(() => built(box, hollow, { ...change, ...wider })).toThrow(why);
  }
});

test.each([
  ['below', { at: [0, 0, -7] }],
  ['beside it', { at: [19, 0, 8], dir: [1, 0, 0] }],
])('a pin %s stays full behind a wall that is just as thick', (_, place) => {
  const pin = { id: 'pin', type: 'cylinder', radius: 1, height: 8, op: 'join', ...place };
  const hollow = { id: 'hollow', type: 'shell', thickness: 1, faces: { select: 'top' } };
  const { volumes } = built(box, pin, hollow);
  expect(volumes[0]).toBeCloseTo(40 * 80 * 34 - 38 * 78 * 33 + 7 * PI, 1);
  expect(built(box, pin, { ...hollow, thickness: 2, direction: 'center' }).volumes).toHaveLength(1);
});

test('a case with round corners, made higher by its top, can have its wall changed and changed back', () => {
  const corners = { id: 'r', type: 'fillet', edges: { select: 'vertical' }, radius: 3 };
  const higher = { id: 'p', type: 'presspull', face: { p: [0, 0, 34], n: [0, 0, 1] }, distance: 2.5 };
  const area = (wall: number) => (40 - 2 * wall) * (80 - 2 * wall) - (4 - PI) * (3 - wall) ** 2;
  for (const thickness of [1.2, 1.8, 1.2]) {
    const wall = { id: 'w', type: 'shell', faces: [[0, 0, 36.5]], thickness };
    const [volume] = built(box, corners, higher, wall).volumes;
    expect(volume).toBeCloseTo(area(0) * 36.5 - area(thickness) * (36.5 - thickness), 2);
  }
});

test('a web between two pockets is there once behind walls that are just as thick', () => {
  const plate = block('plate', [-17.5, -44.5], [17.5, 44.5], 13);
  const step = { ...less(block('', [-17.5, -44.5], [7, -21.5], 3, 10)), id: 'step' };
  const below = { ...less(block('', [3, -27.5], [17.5, 3.5], 8)), id: 'below' };
  const above = { ...less(block('', [-12, -37], [14, 31], 4, 9)), id: 'above' };
  const hollow = { id: 'hollow', type: 'shell', thickness: 1, faces: { select: 'top' } };
  // Counted in cubes of half a millimetre.
  expect(built(plate, step, below, above, hollow).volumes).toEqual([expect.closeTo(8551, 3)]);
});
