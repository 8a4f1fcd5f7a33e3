// Evaluates one record against the bodies that are there.
import { emptySheetMetal } from '../../sheetmetal/types';
import { evaluation } from '../evaluation';
import { featureCase } from '../features/registry';
import { makeResolvers } from '../resolve';
import type { BodyRecord, BuiltSketch, FeatureRecord, RegenContext } from '../types';

export const emptyContext = (features: FeatureRecord[] = []): RegenContext => ({
  rigid: [],
  planes: {},
  axes: {},
  points: {},
  comps: { list: [], active: null },
  sm: emptySheetMetal(),
  flat: null,
  features,
  smOpts: {},
});

export function runFeature(
  f: FeatureRecord,
  bodies: BodyRecord[],
  sketches: Record<string, BuiltSketch>,
  ctx: RegenContext = emptyContext(),
): void {
  const record = f.type === 'pcb' ? boardAsExtrusion(f) : f;
  const before = new Set(bodies);
  const { opTargets } = evaluation;
  evaluation.opTargets = f.targets?.length ? f.targets : null;
  try {
    const run = (other: FeatureRecord) => runFeature(other, bodies, sketches, ctx);
    featureCase(record.type)(record, bodies, sketches, ctx, makeResolvers(bodies, ctx, run));
  } finally {
    evaluation.opTargets = opTargets;
    const { active } = ctx.comps;
    if (active) for (const b of bodies) if (!before.has(b) && !b.comp) b.comp = active;
  }
}

const boardAsExtrusion = (f: FeatureRecord): FeatureRecord => ({
  ...f,
  type: 'extrude',
  distance: f.thickness || 1.6,
  op: 'new',
  surface: false,
  distance2: 0,
  symmetric: false,
  taper: 0,
});
