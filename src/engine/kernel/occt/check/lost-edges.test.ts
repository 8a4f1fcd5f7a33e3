import { expect, test } from 'vitest';
import * as K from '..';
import { loadKernel } from '../node';
import { gapes } from '../boolean/checks/new-corners';
import { curveOnFace } from '../shape/curve-on-face';
import { lacksEdge } from './lost-edges';
import { operate } from '../boolean/run/operate';
import { scoped } from '../runtime/scope';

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

test('an edge that has lost its curve on a round face is told, and does not crash the kernel', async () => {
  await loadKernel();
  const [ball, block] = [K.sphere(5, [0, 0, 0]), K.boxBetween([0, 0, 0], [1, 1, 1])];
  const ask = () => scoped(keep => curveOnFace(keep, K.edgesOf(block)[0].wrapped, K.facesOf(ball)[0]));
  expect(ask).toThrow('no curve on its face');
  expect(K.kernelLost()).toBe(false);
});
