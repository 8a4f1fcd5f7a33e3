// Rounds and chamfers along edges that end on a ball, at its pole or beside it, or at the tip of a cone.
import { beforeAll, expect, test } from 'vitest';
import { closedMesh } from '../../../occt';
import { loadKernel } from '../../../occt/node';
import { built } from '../../built.test-kit';

beforeAll(loadKernel);

const ball = { id: 'b', type: 'sphere', radius: 10 };
/**
 * The box starts at x = beside and y = 0 and stands on z = 0, so its upright edge runs inside the
 * ball from z = 0 up to the pole at z = 10, or to a point just next to it.
 */
const corner = (op: string, beside: number) => ({
  id: 'c',
  type: 'box',
  size: [30, 30, 30],
  at: [15 + beside, 15, 0],
  op,
});

// The last number is the section of the change for a size of 1. Cutting leaves an inner edge,
// where material is added; intersecting leaves an outer one, where it is taken away, hence the
// minus.
test.each([
  ['fillet', 'cut', 0, 1 - Math.PI / 4],
  ['fillet', 'intersect', 0, Math.PI / 4 - 1],
  ['chamfer', 'cut', 0, 0.5],
  ['chamfer', 'cut', 0.1, 0.5],
  ['chamfer', 'intersect', 0, -0.5],
])('a %s where a corner is %s, %s mm beside the pole', (type, op, beside, section) => {
  const size = 0.4;
  const solid = [ball, corner(op, beside)];
  const [before] = built(...solid).volumes;
  const edges = [[beside, 0, 5]];
  const { shapes, volumes } = built(...solid, { id: 'f', type, edges, radius: size, distance: size });
  // Dividing by length 10 times the section turns every case into a ratio of 1, whatever its sign,
  // so one tolerance serves them all.
  expect((volumes[0] - before) / (10 * size ** 2 * section)).toBeCloseTo(1, 2);
  expect(() => closedMesh(shapes[0])).not.toThrow();
});

test.each([
  ['fillet', 1 - Math.PI / 4],
  ['chamfer', 0.5],
])('a %s around all of a quarter ball, whose corners are the poles', (type, section) => {
  const size = 0.1;
  const quarter = [ball, { id: 'c', type: 'box', op: 'intersect', w: 30, d: 30, h: 60, at: [15, 15, -30] }];
  const [before] = built(...quarter).volumes;
  const { volumes } = built(...quarter, {
    id: 'f',
    type,
    edges: { select: 'all' },
    radius: size,
    distance: size,
  });
  // The straight edge from pole to pole measures 20, and the two half circles of radius 10 measure
  // 10π each.
  const length = 20 + 20 * Math.PI;
  expect((before - volumes[0]) / (length * size ** 2 * section)).toBeCloseTo(1, 1);
});

test.each(['fillet', 'chamfer'])('a %s along an inner edge needs room at the tip of a cone', type => {
  // With a top of 0 the last two corners coincide, so the side between them has no length and is
  // filtered out; a triangle is left, which turns into a cone with a tip. With a top of 1 a flat
  // of radius 1 remains, wide enough for the 0.4.
  const cone = (top: number) => [
    {
      id: 's',
      type: 'sketch',
      plane: 'XZ',
      constraints: [],
      entities: [[0, 0], [8, 0], [top, 14], [0, 14]].map((a, i, all) => ({ id: `${i}`, t: 'line', a, b: all[(i + 1) % 4] })).filter(({ a, b }) => `${a}` !== `${b}`),
    },
    { id: 'b', type: 'revolve', sketch: 's', axis: 'y' },
  ]; // biome-ignore format: a record
  const edged = (top: number) =>
    built(...cone(top), corner('cut', 0), { id: 'f', type, edges: [[0, 0, 5]], radius: 0.4, distance: 0.4 });
  expect(() => edged(0)).toThrow('cut the tip off first');
  expect(edged(1).warning).toBe('');
});
