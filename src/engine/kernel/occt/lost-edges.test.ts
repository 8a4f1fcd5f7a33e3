import { expect, test } from 'vitest';
import * as K from '.';
import { loadKernel } from './node';
import { gapes } from './loose-corners';
import { lacksEdge } from './lost-edges';
import { operate } from './operate';

test('what the kernel by itself loses of outlines is seen', async () => {
  await loadKernel();
  const ring = K.torus(8, 4, [-4, 8, -8], [0, 1, 0]);
  const balls = [K.sphere(12, [-8, 4, 0]), K.sphere(12, [-4, 8, 8])];
  const torn = operate('BRepAlgoAPI_Fuse', [balls[0]], [balls[1], ring]);
  expect(K.facesOf(torn).filter(lacksEdge)).toHaveLength(2);
  expect(gapes(operate('BRepAlgoAPI_Fuse', [balls[1]], [ring]), [balls[1], ring])).toBe(true);

  const whole = operate('BRepAlgoAPI_Fuse', [balls[0]], [ring]);
  expect(K.facesOf(whole).filter(lacksEdge)).toEqual([]);
  expect(gapes(whole, [balls[0], ring])).toBe(false);
});
