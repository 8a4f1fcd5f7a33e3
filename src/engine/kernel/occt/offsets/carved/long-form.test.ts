// The other sides of joined free forms cross, or end together. What runs along each other the kernel would compare without end.
import { beforeAll, expect, test } from 'vitest';
import { regenerate } from '../../..';
import type { FeatureRecord, KernelShape } from '../../../types';
import '../../../features';
import { facesByEdge, facesOf, isFlatFace, pointOnEdge, surfaceType } from '../..';
import { loadKernel } from '../../node';
import { longFormsBehind } from './long-form';

beforeAll(loadKernel);

/**
 * Only the half-width along x changes with the level; along y it stays 20, so the section at 0 is
 * a circle.
 */
const level = (id: string, z: number, rx: number) => ({
  id,
  type: 'sketch',
  plane: { o: [0, 0, z], x: [1, 0, 0], n: [0, 0, 1] },
  constraints: [],
  entities: [{ id: `${id}0`, t: 'ellipse', c: [0, 0], rx, ry: 20 }],
});
const barrel = [
  ...[level('a', 0, 20), level('b', 30, 24), level('c', 60, 18)],
  { id: 'base', type: 'loft', sketches: ['a', 'b', 'c'] },
  { id: 'grip', type: 'cylinder', op: 'join', radius: 6, height: 50, at: [0, 0, 30], dir: [1, 0, 0] },
];

const build = (records: object[]): KernelShape => {
  // A feature that fails shows up here by its error, not later as an odd shape.
  const { bodies, errors } = regenerate(records as FeatureRecord[]);
  expect(errors).toEqual({});
  return bodies[0].shape;
};
const isCurved = (face: KernelShape): boolean => !isFlatFace(face);

test('a barrel with a grip has long forms, and none once the grip is rounded into it', () => {
  const sharp = build(barrel);
  // Two types are asked for, so an edge between faces of one type, or at a flat end, does not
  // count.
  const isJoint = (faces: readonly KernelShape[]) =>
    faces.every(isCurved) && new Set(faces.map(surfaceType)).size > 1;
  const [joint] = [...facesByEdge(sharp)].find(([, faces]) => isJoint(faces))!;
  // The fillet finds its edge by a point on it, here taken from the sharp solid.
  const rounded = build([
    ...barrel,
    { id: 'r', type: 'fillet', radius: 2, edges: [pointOnEdge(joint, 0.5)] },
  ]);
  // One form comes back for each face given, so 3 is also the number of curved faces.
  expect(longFormsBehind(sharp, facesOf(sharp).filter(isCurved), 1.5)).toHaveLength(3);
  // Across a smooth edge the normals' cosine is not below 0.999, so only rims that end together
  // would pass.
  expect(() => longFormsBehind(rounded, facesOf(rounded).filter(isCurved), 1.5)).toThrow('along each other');
});
