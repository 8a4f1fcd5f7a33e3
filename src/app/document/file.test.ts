import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../engine/kernel/occt/node';
import { A } from '../state';
import { docJSON, loadDoc, newDoc } from './file';

beforeAll(loadKernel);
test('x', () => {
  A.features.push({ id: 'bo1aaa', type: 'box', w: 10, d: 10, h: 10 });
  const a = docJSON();
  console.log(a);
  loadDoc(a, 'C:\\x\\Bracket.KELDERON');
  expect(A.docName).toBe('Bracket');
  expect(A.result.bodies.length).toBe(1);
  expect(docJSON()).toBe(a.replace('Untitled', 'Bracket'));
  newDoc();
  expect(A.result.bodies.length).toBe(0);
});
