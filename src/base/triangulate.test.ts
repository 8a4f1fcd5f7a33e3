import { expect, test } from 'vitest';
import { triangulate } from './triangulate';
import type { Vec2 } from './vec';

const circle = (x: number, y: number, r: number, n = 24): Vec2[] =>
  Array.from({ length: n }, (_, i) => [
    x + r * Math.cos((2 * Math.PI * i) / n),
    y + r * Math.sin((2 * Math.PI * i) / n),
  ]);
const square = (x: number, y: number, w: number): Vec2[] => [[x, y], [x + w, y], [x + w, y + w], [x, y + w]]; // biome-ignore format: corners
const area = (ring: Vec2[]) =>
  Math.abs(
    ring.reduce(
      (sum, [x, y], i) => sum + x * ring[(i + 1) % ring.length][1] - y * ring[(i + 1) % ring.length][0],
      0,
    ),
  ) / 2;

const grid = (n: number, hole: (x: number, y: number) => Vec2[]) =>
  Array.from({ length: n * n }, (_, i) => hole(10 * (i % n), 10 * Math.floor(i / n)));
const comb: Vec2[] = [[0, 0], [50, 0], ...Array.from({ length: 5 }, (_, i): Vec2[] => [[50 - 10 * i, 20], [45 - 10 * i, 1]]).flat(), [0, 20]]; // biome-ignore format: teeth

test.each<[string, Vec2[][]]>([
  ['a square', [square(0, 0, 10)]],
  ['a comb', [comb]],
  ['a clockwise ring', [circle(0, 0, 9), circle(0, 0, 5).reverse()]],
  ['a ring', [circle(0, 0, 9), circle(0, 0, 5)]],
  ['rows of round holes', [square(-10, -10, 100), ...grid(9, (x, y) => circle(x, y, 4))]],
  ['rows of square holes', [square(-10, -10, 100), ...grid(9, (x, y) => square(x, y, 4))]],
  ['holes in line with each other and with the outline', [[[0, 0], [3, 0], [6, 0], [30, 0], [30, 9], [0, 9], [0, 6], [0, 3]], square(3, 3, 3), square(9, 3, 3), square(15, 3, 3)]],
  ['a hole behind a tongue', [[[0, 0], [20, 0], [20, 20], [0, 20], [0, 11], [15, 10], [0, 9]], square(4, 3, 3), square(2, 14, 3)]],
  ['points on straight lines', [[[0, 0], [5, 0], [10, 0], [10, 5], [10, 10], [5, 10], [0, 10], [0, 5]], square(4, 4, 2)]],
])('%s is filled once', (_, rings) => {
  const points = rings.flat();
  const cut = triangulate(rings);
  const triangles = Array.from({ length: cut.length / 3 }, (_, t) => cut.slice(3 * t, 3 * t + 3).map(i => points[i]));
  const [outer, ...holes] = rings.map(area);
  const sum = triangles.reduce((total, triangle) => total + area(triangle), 0);
  expect(sum).toBeCloseTo(holes.reduce((rest, hole) => rest - hole, outer), 6);
  expect(triangles).toHaveLength(points.length + 2 * (rings.length - 1) - 2);
}); // biome-ignore format: a table
