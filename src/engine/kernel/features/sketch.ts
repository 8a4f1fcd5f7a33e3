import { arrange } from '../../arrange';
import { resolvePlane } from '../resolve';
import type { SketchFeature } from '../types';
import { onItsFace } from './picked';
import { feature } from './registry';

feature('sketch', (f, bodies, sketches, ctx) => {
  const record = f as SketchFeature;
  const stored = { ...resolvePlane(record.plane, ctx.planes, ctx.features) };
  const plane = onItsFace(stored, stored.face?.p, bodies, 'sketch');
  const arr = arrange(record.entities ?? []);
  sketches[f.id] = { feature: record, plane, regions: arr.regions, arr };
});
