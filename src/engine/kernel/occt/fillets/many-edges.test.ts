// The kernel's work on many edges at once grows with their square.
import { beforeAll, expect, test } from 'vitest';
import { bounds, circleOf, edgesOf } from '..';
import { regenerate } from '../..';
import type { FeatureRecord } from '../../types';
import { chamfer, fillet, patienceFor } from './fillets';
import { loadKernel } from '../node';
import { withPatience } from '../runtime/patience';

beforeAll(loadKernel);

test('324 chamfered rims need less than a third of the patience with them', () => {
  const holes = Array.from({ length: 324 }, (_, i) => [20 * (i % 18), 20 * Math.floor(i / 18)]);
  const { bodies } = regenerate([
    {
      id: 's',
      type: 'sketch',
      plane: 'XY',
      entities: [
        { id: 'r', t: 'rect', a: [-20, -20], b: [360, 360] },
        ...holes.map((c, i) => ({ id: `c${i}`, t: 'circle', c, r: 4 })),
      ],
    },
    { id: 'b', type: 'extrude', sketch: 's', distance: 8 },
  ] as unknown as FeatureRecord[]);
  const { shape } = bodies[0];
  const rims = edgesOf(shape).filter(edge => circleOf(edge)?.o[2] === 8);
  expect(rims.length).toBe(324);
  const work = () =>
    chamfer(
      shape,
      rims.map(edge => ({ edge, distance: 0.5 })),
    );
  expect(edgesOf(withPatience(patienceFor(shape, rims.length) / 3, work)).length).toBe(
    edgesOf(shape).length + 2 * 324,
  );
});

test('the upright edges of a rack need half of it at the most, whatever the memory has held before', () => {
  const teeth = Array.from({ length: 20 }, (_, i) => [[0, 0], [1.6, 4], [3.2, 4], [4.8, 0]].map(([x, y]) => [x + 5.3 * i, y])).flat(); // biome-ignore format: a table
  const outline = [...teeth, [106, 0], [106, -6.5], [0, -6.5]];
  const lines = outline.map((a, i) => ({ id: `l${i}`, t: 'line', a, b: outline[(i + 1) % outline.length] }));
  const rack = [
    { id: 's', type: 'sketch', plane: 'XY', entities: lines },
    { id: 'r', type: 'extrude', sketch: 's', distance: 7.7 },
  ] as unknown as FeatureRecord[];
  const block = { id: 'b', type: 'box', w: 30, d: 20, h: 10 } as FeatureRecord;
  const kept = Array.from({ length: 3 }, () => {
    const [{ shape }, other] = regenerate([...rack, block], undefined, { noCache: true }).bodies;
    const upright = edgesOf(shape).filter(edge => bounds(edge)[1][2] - bounds(edge)[0][2] > 7);
    const work = () => fillet(shape, upright, 0.21);
    return [
      fillet(other.shape, edgesOf(other.shape), 2),
      withPatience(patienceFor(shape, upright.length) / 2, work),
    ];
  });
  for (const [, rounded] of kept) expect(edgesOf(rounded).length).toBe(6 * outline.length);
});
