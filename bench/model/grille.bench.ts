import { test } from 'vitest';
import { meshShape, regenerate } from '../../src/engine/kernel';
import { loadKernel } from '../../src/engine/kernel/occt/node';
import type { FeatureRecord } from '../../src/engine/kernel/types';
import { ms, report, timeOf } from '../measure';

test('grilles', async () => {
  await loadKernel();
  const plate = { id: 'p', type: 'box', w: 220, d: 220, h: 2 };
  const vent = {
    id: 'g',
    type: 'geopattern',
    sketch: 'k',
    size: 3,
    spacing: 5,
    layout: 'grid',
    through: true,
  };
  for (const [columns, rows] of [
    [9, 9],
    [41, 25],
    [39, 37],
  ]) {
    const [x, y] = [2.5 * columns, 2.5 * rows];
    const area = {
      id: 'k',
      type: 'sketch',
      plane: { o: [0, 0, 2], x: [1, 0, 0], n: [0, 0, 1] },
      entities: [{ id: 'r', t: 'rect', a: [-x, -y], b: [x, y] }],
    };
    const features = [plate, area, vent] as FeatureRecord[];
    const cut = timeOf(() => regenerate(features));
    const drawn = timeOf(() => meshShape(regenerate(features).bodies[0].shape, 0.05, 0.2));
    report(`${columns * rows} holes`, `cut ${ms(cut)}`, `triangles ${ms(drawn)}`);
  }
});
