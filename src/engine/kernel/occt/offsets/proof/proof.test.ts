// A wall with a side that lies beside nothing is none.
import { beforeAll, expect, test } from 'vitest';
import type { Vec3 } from '../../../../../base/vec';
import { boxBetween, cut, facesOf, planeOfFace } from '../..';
import { loadKernel } from '../../node';
import { solidOf } from '../../build/sewing';
import { partsOf, wrap } from '../../shape/topology';
import { wallProof } from './proof';

beforeAll(loadKernel);

test('a cavity that is stopped up in its middle is no cavity', () => {
  const box = (a: Vec3, b: Vec3) => boxBetween(a, b);
  const bar = box([0, 0, 0], [20, 20, 100]);
  const open = facesOf(bar).filter(face => planeOfFace(face).n[2] > 0.9);
  const proof = wallProof(bar, open, { inwards: 1, outwards: 0 });
  expect(proof.holds(cut(bar, [box([1, 1, 1], [19, 19, 100])]))).toBe(true);
  // So thin a plug lies between the places that are looked up beside the walls.
  const halves = [box([1, 1, 1], [19, 19, 50]), box([1, 1, 50.05], [19, 19, 100])];
  expect(proof.holds(cut(bar, halves))).toBe(false);
});

test('a cavity that is inside out is no cavity', () => {
  const block = boxBetween([0, 0, 0], [20, 20, 20]);
  const hollow = cut(block, [boxBetween([1, 1, 1], [19, 19, 19])]);
  const [skin, cavity] = partsOf(hollow, 'shell');
  const spoilt = solidOf([skin, wrap(cavity.wrapped.Reversed())]);
  const proof = wallProof(block, [], { inwards: 1, outwards: 0 });
  expect([hollow, spoilt].map(wall => proof.holds(wall))).toEqual([true, false]);
});
