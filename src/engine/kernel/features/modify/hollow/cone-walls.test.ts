// Turned cones with flats and a keyway, hollowed out: what is left free is a smaller one of the same kind.
import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../../occt/node';
import { built } from '../../built.test-kit';

beforeAll(loadKernel);

/** From the floor up to the top, with all sides so far within those of the cone. */
function cone(radius: number, top: number, height: number, wall: number, floor: number, end: number) {
  const slope = (top - radius) / height;
  const at = (z: number) => [radius + slope * z - wall * Math.hypot(1, slope), z];
  const corners = [[0, floor], at(floor), at(end), [0, end]];
  const entities = corners.map((a, i) => ({ t: 'line', a, b: corners[(i + 1) % 4] }));
  return [
    { id: 'side', type: 'sketch', plane: 'XZ', entities },
    { id: 'cone', type: 'revolve', sketch: 'side', axis: 'z' },
  ];
}

/** Beyond that far from the axis, to the side that `x` and `y` tell. */
const flat = (id: string, [x, y]: number[], depth: number, low: number, high: number) => ({
  id,
  type: 'box',
  op: 'cut',
  w: 400,
  d: 400,
  h: high - low,
  at: [x * (depth + 200), y * (depth + 200), low],
});

const withFlats = (wall: number) => [
  ...cone(54.06, 45.41, 99.47, wall, wall, 99.47),
  flat('front', [0, -1], 21.34 - wall, 48.74 - wall, 200),
  flat('back', [0, 1], 22.25 - wall, 2.98 - wall, 200),
  flat('deeper', [0, 1], 20.89 - wall, -9, 97.48 + wall),
];

const withKeyway = (wall: number) => [
  ...cone(53.6, 38, 188.6, wall, wall, 188.6 - wall),
  flat('front', [0, -1], 24.4 - wall, -9, 300),
  flat('right', [1, 0], 28.2 - wall, -9, 300),
  {
    id: 'key',
    type: 'box',
    op: 'cut',
    w: 19.4 + 2 * wall,
    d: 40,
    h: 94.3 + wall,
    at: [0, 46.4 - wall, 56.6],
  },
];

test.each([
  // A surface behind a flat ends just below the floor of the hollow.
  ['flats', withFlats, 2.54, [0, 0, 99.47]],
  // The kernel leaves the floor of the hollow standing in a piece of the wall.
  ['flats and a keyway', withKeyway, 2.67, [0, 40, 56.6]],
])('a cone with %s is hollowed out', (_, part, thickness, open) => {
  const [whole, hollow] = [0, thickness].map(wall => built(...part(wall)).volumes[0]);
  const { volumes } = built(...part(0), { id: 'hollow', type: 'shell', thickness, faces: [open] });
  expect(volumes).toEqual([expect.closeTo(whole - hollow, 1)]);
});

/** A plate with a hole in its middle, drilled from the top, whose tip ends so far above its underside. */
function drilled(width: number, depth: number, height: number, r: number, tip: number): number {
  const point = r / Math.tan((59 * Math.PI) / 180);
  return width * depth * height - Math.PI * r * r * (height - tip - (2 / 3) * point);
}

test('a drilled plate is hollowed out, with a wall around the tip of the hole', () => {
  const point = 3 / Math.tan((59 * Math.PI) / 180);
  const plate = [
    { id: 'plate', type: 'box', w: 60, d: 40, h: 10 },
    { id: 'drilled', type: 'hole', points: [[0, 0, 10]], n: [0, 0, 1], diameter: 6, depth: 7 - point, drillpoint: 'angle' }, // biome-ignore format: a table
  ];
  const wall = (direction: string, faces: number[][]) =>
    built(...plate, { id: 'hollow', type: 'shell', thickness: 1, direction, faces }).volumes;
  const beside = 1 / Math.sin((59 * Math.PI) / 180);
  const whole = drilled(60, 40, 10, 3, 3);
  expect(wall('inside', [])).toEqual([expect.closeTo(whole - drilled(58, 38, 8, 4, 2 - beside), 1)]);
  expect(wall('inside', [[0, 9, 0]])).toEqual([expect.closeTo(whole - drilled(58, 38, 9, 4, 3 - beside), 1)]);
  expect(wall('outside', [])).toEqual([expect.closeTo(drilled(62, 42, 12, 2, 4 + beside) - whole, 1)]);
});
