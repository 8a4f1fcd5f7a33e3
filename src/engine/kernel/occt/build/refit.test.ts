import { beforeAll, expect, test } from 'vitest';
import type { Vec3 } from '../../../../base/vec';
import { edgeTolerance, pointOnEdge } from '../shape/edges';
import { fillet } from '../fillets/fillets';
import { volume } from '../measure/sizes';
import { loadKernel } from '../node';
import { splitSolids } from '../boolean/run/operate';
import { polygonFace } from './curves';
import { boxBetween } from './solids';
import { isFlatFace, planeOfFace } from '../shape/surfaces';
import { revolve } from './sweeps';
import { edgesOf, facesOf } from '../shape/topology';
import { shell } from '../offsets/shell';

beforeAll(loadKernel);

test('a wall around corners where rounded edges pinch each other ends at its edges', () => {
  const box = boxBetween([0, 0, 0], [20, 20, 10]);
  const upright = edgesOf(box).filter(edge => pointOnEdge(edge, 0.5)[2] === 5);
  const post = fillet(box, upright, 3);
  const around = edgesOf(post).filter(edge => pointOnEdge(edge, 0.5)[2] < 1e-6);
  const tub = fillet(post, around, 4);
  const top = facesOf(tub).filter(face => isFlatFace(face) && planeOfFace(face).n[2] > 0.99);
  const wall = shell(tub, top, -1.5);
  expect(Math.max(...edgesOf(wall).map(edgeTolerance))).toBeLessThan(1e-3);
});

test('a cup whose waist is as tightly round as its wall is thick can be halved', () => {
  const profile: Vec3[] = [[0, 0, 0], [28, 0, 0], [34, 0, 12], [22, 0, 30], [0, 0, 30]]; // biome-ignore format: points
  const blank = revolve(polygonFace(profile), [0, 0, 0], [0, 0, 1]);
  const waist = edgesOf(blank).filter(edge => Math.abs(pointOnEdge(edge, 0.3)[2] - 12) < 1e-6);
  const round = fillet(blank, waist, 1.5);
  const top = facesOf(round).filter(face => isFlatFace(face) && planeOfFace(face).n[2] > 0.99);
  const cup = shell(round, top, 1.5);
  const wall = polygonFace([[-50, 0, -50], [50, 0, -50], [50, 0, 50], [-50, 0, 50]]); // biome-ignore format: points
  const half = expect.closeTo(volume(cup) / 2, 2);
  expect(splitSolids(cup, wall).map(volume)).toEqual([half, half]);
});
