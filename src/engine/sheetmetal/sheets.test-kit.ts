// For tests: sheets and what they come to, folded and flat.
import { roundTo } from '../../base/numbers';
import type { Vec2, Vec3 } from '../../base/vec';
import { bounds, isValid, volume } from '../kernel/occt';
import { regenerate } from '../kernel/regenerate';
import type { FeatureRecord, RegenOptions } from '../kernel/types';
import '../kernel/features';

export const sketch = (id: string, plane: unknown, ...entities: object[]) => ({
  id,
  type: 'sketch',
  plane,
  entities: entities.map((e, i) => ({ id: `e${i}`, ...e })),
  constraints: [],
});

export const lines = (...pts: Vec2[]) => pts.slice(1).map((b, i) => ({ t: 'line', a: pts[i], b }));

/** From the origin to (w, d), 2.5 thick above z = 0. */
export const plate = (w = 100, d = 100) => [
  sketch('s', 'XY', { t: 'rect', a: [0, 0], b: [w, d] }),
  { id: 'base', type: 'flange', sketch: 's' },
];

export const flange = (id: string, mids: Vec3[], fields: object = {}) => ({
  id,
  type: 'flange',
  edges: mids.map(mid => ({ mid })),
  ...fields,
});

export const hole = (id: string, p: Vec3, diameter: number) => ({
  id,
  type: 'hole',
  p,
  diameter,
  through: true,
});

export function sheet(records: object[], options: RegenOptions = {}) {
  const result = regenerate(records as FeatureRecord[], records.length, options);
  const [failure] = Object.entries(result.errors);
  if (failure) throw new Error(`${failure[1]} (${failure[0]})`, { cause: result.rawErrors[failure[0]] });
  const [body] = result.bodies;
  if (!isValid(body.shape)) throw new Error('The sheet is no sound solid');
  const box = bounds(body.shape).map(corner => corner.map(v => roundTo(v, 3)));
  const size = box[1].map((v, i) => roundTo(v - box[0][i], 3));
  return { ...result, body, box, size, volume: volume(body.shape) };
}

export const flat = (records: object[]) => sheet(records, { flat: 'all' });
