// A dome of many cones, each a little steeper than the next: the cavity in it is the same dome, only smaller.
import { beforeAll, expect, test } from 'vitest';
import { built } from '../../../features/built.test-kit';
import { loadKernel } from '../../node';

beforeAll(loadKernel);

const CONES = 30;
const RADIUS = 30;
const corners = Array.from({ length: CONES + 1 }, (_, i) => {
  const a = ((i / CONES) * Math.PI) / 2;
  return [RADIUS * Math.cos(a), RADIUS * Math.sin(a)];
});
const outline = [[0, 0], ...corners];
const dome = [
  {
    id: 's',
    type: 'sketch',
    plane: { o: [0, 0, 0], x: [1, 0, 0], n: [0, -1, 0] },
    constraints: [],
    entities: outline.map((a, i) => ({ id: `e${i}`, t: 'line', a, b: outline[(i + 1) % outline.length] })),
  },
  { id: 'd', type: 'revolve', sketch: 's', axis: 'y', angle: 360 },
];

test.each([
  ['inside', 1, 1 - 1.5 / 30],
  ['outside', 1 + 1.5 / 30, 1],
])('a wall %s weighs what lies between both', (direction, outer, inner) => {
  const [full] = built(...dome).volumes;
  const wall = { id: 'w', type: 'shell', faces: [[0, 0, 0]], thickness: 1.5 * Math.cos(Math.PI / 4 / CONES), direction }; // biome-ignore format: one record
  expect(built(...dome, wall).volumes[0] / full).toBeCloseTo(outer ** 3 - inner ** 3, 4);
});
