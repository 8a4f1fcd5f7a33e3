// What is broken off in the middle leaves the kernel sound.
import { beforeAll, expect, test } from 'vitest';
import { regenerate } from '../..';
import type { FeatureRecord } from '../../types';
import '../../features';
import { carvedWall, kernelLost, replaceKernel } from '..';
import { loadKernel } from '../node';
import { withPatience } from './patience';

beforeAll(loadKernel);

test('wherever the kernel is broken off, it can free what it holds', async () => {
  const housing: FeatureRecord[] = [
    { id: 'base', type: 'box', w: 60, d: 50, h: 30 },
    { id: 'sides', type: 'fillet', radius: 8, edges: { select: 'vertical' } },
    { id: 'foot', type: 'fillet', radius: 3, edges: { select: 'bottom' } },
    { id: 'boss', type: 'cylinder', op: 'join', radius: 6, height: 12, at: [27, 0, 15], dir: [1, 0, 0] },
  ];
  const solid = () => regenerate(housing, undefined, { noCache: true }).bodies[0].shape;
  const crashed: number[] = [];
  let shape = solid();
  for (let calls = 117; calls < 170; calls += 3) {
    const work = () => carvedWall(shape, [], { inwards: 1.5, outwards: 0 }, [{}]);
    expect(() => withPatience(calls, work)).toThrow();
    if (!kernelLost()) continue;
    crashed.push(calls);
    await replaceKernel();
    shape = solid();
  }
  expect(crashed).toEqual([]);
});
