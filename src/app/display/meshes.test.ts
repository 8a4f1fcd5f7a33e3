import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { BodyRecord, KernelShape } from '../../engine/kernel/types';
import { R } from '../../engine/kernel/occt';
import { loadKernel } from '../../engine/kernel/occt/node';
import { moved, rotated, translated } from '../../engine/kernel/occt/build/transform';
import { GeometryStore } from '../../viewer/geometry';
import { A } from '../state';
import { meshCache, meshFast } from './meshes';

beforeAll(loadKernel);
beforeEach(() => {
  A.detail = {};
  A.dragging = false;
});

const pipe = () => R.makeCylinder(20, 50) as any as KernelShape;
const bodyOf = (shape: KernelShape, key = 'b') => ({ key, name: key, shape }) as BodyRecord;
const count = (entry: ReturnType<typeof meshFast>) => entry.meshData.triangles.length / 3;

test('a copy moved twice borrows the triangles and has ids of its own, and its edges their middles where they are seen', () => {
  const source = pipe();
  const mesh = meshFast(bodyOf(source));
  const turned = rotated(source, 90, [0, 0, 0], [1, 0, 0]);
  const copy = translated(turned, [100, 0, 0]);
  const entry = meshFast(bodyOf(copy));
  expect(entry.meshData.vertices).toBe(mesh.meshData.vertices);
  expect(meshCache.has(turned)).toBe(false);
  const mids = (shape: KernelShape, of: typeof mesh) =>
    new GeometryStore()
      .edgesOf({ ...bodyOf(shape), ...of }, false)
      .map(({ mid }) => mid!.map(x => Math.round(x) || 0));
  expect(mids(copy, entry)).toEqual(mids(source, mesh).map(([x, y, z]) => [x + 100, -z || 0, y]));
  expect(entry.meshData.faceGroups.every(group => entry.faces.has(group.faceId))).toBe(true);
  // A copy of the copy leads back to the same triangles.
  const next = meshFast(bodyOf(translated(copy, [0, 0, 7])));
  expect([next.root, next.xf![3], next.xf![11]]).toEqual([source, 100, 7]);
  expect(next.edgeData.edgeGroups.every(group => next.edgeMids.has(group.edgeId))).toBe(true);
});

test('a copy that is not built like its source gets triangles of its own', () => {
  const source = pipe();
  meshFast(bodyOf(source));
  const other = R.makeBaseBox(9, 9, 9) as any as KernelShape;
  other.__knXf = moved(source, [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]).__knXf;
  expect(meshFast(bodyOf(other)).meshData.faceGroups).toHaveLength(6);
});

test('each body is as fine as the user wants it, also a moved copy', () => {
  const source = pipe();
  const copy = translated(source, [0, 0, 9]);
  const counts = (['medium', 'high', 'low', 'medium'] as const).map(detail => {
    A.detail = { copy: detail };
    return [source, copy].map((shape, i) => count(meshFast(bodyOf(shape, i ? 'copy' : 'source'))));
  });
  const [medium, high, low, again] = counts.map(([, own]) => own);
  expect(new Set(counts.map(([own]) => own)).size).toBe(1);
  expect([high > 1.5 * medium, low < medium, again === medium]).toEqual([true, true, true]);
});

test('while a handle is dragged, nothing is kept of the places passed', () => {
  const source = pipe();
  const { faces } = meshFast(bodyOf(source));
  A.dragging = true;
  const copy = translated(source, [5, 0, 0]);
  const entry = meshFast(bodyOf(copy));
  expect([entry.xfLive, entry.xf![3], entry.faces === faces, meshCache.has(copy)]).toEqual([
    true,
    5,
    true,
    false,
  ]);
});
