// Walls behind an opening that is set back by less than they are thick. Volumes are worked out from the sizes.
import { beforeAll, expect, test } from 'vitest';
import type { Vec3 } from '../../../../../base/vec';
import { distanceTo } from '../../../occt';
import { loadKernel } from '../../../occt/node';
import { block, built } from '../../built.test-kit';

beforeAll(loadKernel);

const box = block('box', [-20, -20], [20, 20], 40);
const notch = (width: number) => ({ ...block('n', [19, -width / 2], [50, width / 2], 40, 30), op: 'cut' });
const opened = (face: Vec3, thickness: number, direction = 'inside') => ({
  id: 's',
  type: 'shell',
  thickness,
  direction,
  faces: [face],
});

test.each([
  ['all along a side: the wall below it was cut into', 60, 36 * 36 * 26 + 35 * 36 * 10 + 2 * 36 * 8],
  ['in its middle: it stayed shut', 20, 36 ** 3 - 24 * 10 + 2 * 20 * 8],
])('a shallow notch %s', (_, width, hollow) => {
  const { volumes, warning } = built(box, notch(width), opened([19, 0, 35], 2));
  expect(warning).toBe('');
  expect(volumes[0]).toBeCloseTo(40 ** 3 - Math.min(width, 40) * 10 - hollow, 3);
});

test('the wall of a bore has no hole where a notch comes just to its side', () => {
  const disc = { id: 'd', type: 'cylinder', radius: 15, height: 20 };
  const bore = { id: 'b', type: 'cylinder', radius: 4.6, height: 20, op: 'cut' };
  const cross = { id: 'c', type: 'cylinder', radius: 3.65, height: 4.6, at: [0, 0, 21.4], dir: [1, 0, 0], op: 'cut' }; // biome-ignore format: a record
  const [wall] = built(disc, bore, cross, opened([4.6, 0, 19], 0.6)).shapes;
  expect(distanceTo(wall, [4.8, 0, 17.4])).toBe(0);
});

test('a wall on both sides has no gap within where its ends lie on each other in part', () => {
  const [wall] = built(box, notch(20), opened([19.5, 10, 35], 1.4, 'center')).shapes;
  const places: Vec3[] = [[19.6, -15, 38], [19.2, -19.7, 39], [-19.6, 0, 20], [19.6, 15, 20]]; // biome-ignore format: a list
  expect(places.map(p => distanceTo(wall, p))).toEqual([0, 0, 0, 0]);
});
