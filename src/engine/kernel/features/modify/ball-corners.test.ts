// Rounds and chamfers along edges that end on a ball, at its pole or beside it.
import { beforeAll, expect, test } from 'vitest';
import { closedMesh } from '../../occt';
import { loadKernel } from '../../occt/node';
import { built } from '../built.test-kit';

beforeAll(loadKernel);

const ball = { id: 'b', type: 'sphere', radius: 10 };
/**
 * Half the size plus `beside` puts one upright edge of the box at x = `beside`, y = 0, so it meets
 * the ball at the pole only for 0.
 */
const corner = (op: string, beside: number) => ({
  id: 'c',
  type: 'box',
  size: [30, 30, 30],
  at: [15 + beside, 15, 0],
  op,
});

// The last number is the signed section for size 1: a cut leaves a hollow corner that gains
// material, an intersect a ridge that loses it.
test.each([
  ['fillet', 'cut', 0, 1 - Math.PI / 4],
  ['fillet', 'intersect', 0, Math.PI / 4 - 1],
  ['chamfer', 'cut', 0, 0.5],
  ['chamfer', 'cut', 0.1, 0.5],
  ['chamfer', 'intersect', 0, -0.5],
])('a %s where a corner is %s, %s mm beside the pole', (type, op, beside, section) => {
  // Volume grows with size squared over an edge 10 long: a chamfer in the cut adds 10 × 0.16 × 0.5
  // = 0.8.
  const size = 0.4;
  const solid = [ball, corner(op, beside)];
  const [before] = built(...solid).volumes;
  const edges = [[beside, 0, 5]];
  const { shapes, volumes } = built(...solid, { id: 'f', type, edges, radius: size, distance: size });
  expect((volumes[0] - before) / (10 * size ** 2 * section)).toBeCloseTo(1, 2);
  expect(() => closedMesh(shapes[0])).not.toThrow();
});
