// What a change splits stays picked in all its pieces.
import { beforeAll, expect, test } from 'vitest';
import { volume } from '../occt';
import { loadKernel } from '../occt/node';
import type { FeatureRecord } from '../types';
import { KeptDesign } from './kept-design.test-kit';

beforeAll(loadKernel);

const BLOCK = { id: 'b', type: 'box', w: 60, d: 40, h: 20, at: [0, 0, 0] };
/** Across the whole block, from the top. */
const groove = { id: 'g', type: 'box', w: 6, d: 80, h: 20, at: [5, 0, 15], op: 'cut', suppressed: true };

test.each<[string, object, number, number]>([
  [
    'Shell',
    { type: 'shell', faces: [[-10, 3, 20]], thickness: 2 },
    60 * 40 * 20 - 56 * 36 * 18,
    // A wall of 2 stays beside the groove and under it, round at its corners.
    60 * 40 * 20 - 6 * 40 * 5 - (56 * 18 - 10 * 7 + (4 - Math.PI) * 2) * 36,
  ],
])('%s works on both sides of a new groove, and as before without it', (_, user, whole, grooved) => {
  const d = new KeptDesign([BLOCK, groove, { id: 'u', ...user }] as FeatureRecord[]);
  const size = () => volume(d.result.bodies[0].shape);
  const before = size();
  expect(before).toBeCloseTo(whole, 3);
  d.set('g', { suppressed: false });
  expect([d.said, size()]).toEqual([{}, expect.closeTo(grooved, 3)]);
  d.set('g', { suppressed: true });
  expect([d.said, size()]).toEqual([{}, before]);
});
