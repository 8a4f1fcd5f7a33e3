import { beforeAll, expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import * as K from '.';
import { loadKernel } from './node';

beforeAll(loadKernel);

/** A closed curve through points on a wavy ring. */
const wavy = (count: number, waves: number): Vec3[] =>
  Array.from({ length: count }, (_, i) => {
    const turn = (2 * Math.PI * i) / count;
    const r = 20 + 3 * Math.sin(waves * turn);
    return [r * Math.cos(turn), r * Math.sin(turn), 0];
  });

test.each([[12, 2], [40, 7], [120, 7]])('a bar whose outline is a spline through %i points, %i waves, weighs what it must', (count, waves) => {
  const outline = K.splineThrough(wavy(count, waves), true);
  const points = K.pointsOnEdge(outline, Array.from({ length: 5000 }, (_, i) => i / 5000));
  const twice = points.reduce((sum, [x, y], i) => {
    const [u, v] = points[(i + 1) % points.length];
    return sum + x * v - u * y;
  }, 0);
  const bar = K.extrude(K.flatFace(K.wireOf([outline])), [0, 0, 30]);
  expect(K.volume(bar) / (15 * twice)).toBeCloseTo(1, 5);
}); // biome-ignore format: a short table
