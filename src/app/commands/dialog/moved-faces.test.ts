// A face that the preview has moved is still the one that was picked: a second click on it takes it back.
import { beforeAll, expect, test } from 'vitest';
import type { Vec3 } from '../../../base/vec';
import { bounds, distanceTo, facesOf, hashOf, normalAt } from '../../../engine/kernel/occt';
import { loadKernel } from '../../../engine/kernel/occt/node';
import type { FeatureRecord } from '../../../engine/kernel/types';
import { newDoc } from '../../document/file';
import { rebuild } from '../../document/rebuild';
import { A } from '../../state';
import { closeCommand, editFeature, openCommand } from './open';
import '../families';

beforeAll(loadKernel);

function preview() {
  A.cmd!.cancelPreview();
  A.cmd!._run();
}

function click(point: Vec3) {
  const [{ key, shape }] = A.result.bodies;
  const face = facesOf(shape).find(one => distanceTo(one, point) < 1e-6)!;
  const [field] = A.cmd!.fields;
  const normal = normalAt(face, point);
  A.cmd!.addSelection(field, { kind: 'face', body: key, faceId: hashOf(face), point, normal, planar: true });
  preview();
}

const block = { id: 'block', type: 'box', w: 40, d: 20, h: 10, at: [0, 0, 0], op: 'new' };
const moved = { id: 'move', type: 'move', body: 'block', t: [0, 0, 30] };

test.each(['presspull', 'offsetface'])('%s', id => {
  for (const z of [0, 30]) {
    newDoc();
    A.features = [block as FeatureRecord];
    rebuild();
    openCommand(id);
    A.cmd!.values.distance = 5;
    click([3, -10, 5]);
    if (z) {
      closeCommand(true);
      A.features.push(moved as FeatureRecord);
      rebuild();
      editFeature(A.features[1].id);
      preview();
    }
    expect(bounds(A.result.bodies[0].shape)).toEqual([
      [-20, -15, z],
      [20, 10, z + 10],
    ]);
    click([-8, -15, z + 2]);
    expect([A.cmd!.values[A.cmd!.fields[0].key], A.result.errors]).toEqual([[], {}]);
    click([20, 3, z + 4]);
    expect(bounds(A.result.bodies[0].shape)[1][0]).toBe(25);
    closeCommand(true);
  }
});
