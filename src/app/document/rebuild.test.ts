import { beforeAll, expect, test } from 'vitest';
import { loadKernel } from '../../engine/kernel/occt/node';
import { A } from '../state';
import { rebuild } from './rebuild';
import { insertFeature } from './timeline';
import { redo, snapshot, undo } from './undo';

beforeAll(loadKernel);
test('x', () => {
  snapshot();
  insertFeature({ id: A.nid('bo'), type: 'box', w: 10, d: 10, h: 10 });
  rebuild();
  console.log(A.result, A.lastTimes, A.features);
  undo();
  expect(A.result.bodies.length).toBe(0);
  redo();
  expect(A.result.bodies.length).toBe(1);
});
