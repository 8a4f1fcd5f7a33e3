import { expect, test } from 'vitest';
import { edgeTolerance, pointOnEdge } from '../edges';
import { fillet } from '../details';
import { loadKernel } from '../node';
import { boxBetween } from '../solids';
import { isFlatFace, planeOfFace } from '../surfaces';
import { edgesOf, facesOf } from '../topology';
import { shell } from './shell';

test('a wall around corners where rounded edges pinch each other ends at its edges', async () => {
  await loadKernel();
  const box = boxBetween([0, 0, 0], [20, 20, 10]);
  const upright = edgesOf(box).filter(edge => pointOnEdge(edge, 0.5)[2] === 5);
  const post = fillet(box, upright, 3);
  const around = edgesOf(post).filter(edge => pointOnEdge(edge, 0.5)[2] < 1e-6);
  const tub = fillet(post, around, 4);
  const top = facesOf(tub).filter(face => isFlatFace(face) && planeOfFace(face).n[2] > 0.99);
  const wall = shell(tub, top, -1.5);
  expect(Math.max(...edgesOf(wall).map(edgeTolerance))).toBeLessThan(1e-3);
});
