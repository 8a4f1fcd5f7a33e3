import { beforeAll, expect, test } from 'vitest';
import * as K from '..';
import { loadKernel } from '../node';
import { offsetSheet } from './offset-sheets';

beforeAll(loadKernel);

test('the faces of an offset come in the same order, wherever in its memory the kernel works', () => {
  const facesBehind = () => {
    const box = K.boxBetween([0, 0, 0], [50, 40, 30]);
    const inner = offsetSheet(K.fillet(box, K.edgesOf(box), 6), -2);
    return K.facesOf(inner).map(face => K.faceCentre(face).map(v => Math.round(100 * v) + 0)); // no -0
  };
  const first = facesBehind();
  expect(first).toHaveLength(26);
  for (let i = 0; i < 4; i++) expect(facesBehind()).toEqual(first);
});
