// The kernel's work on many edges at once grows with their square.
import { beforeAll, expect, test } from 'vitest';
import { circleOf, edgesOf } from '..';
import { regenerate } from '../..';
import type { FeatureRecord } from '../../types';
import { chamfer, patienceFor } from './fillets';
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
