// Text and shapes of a sketch raised on a face, or sunk into it.
import { scale } from '../../../../base/vec';
import { profileRegions } from '../../../arrange';
import type { ProfilePick } from '../../../sketchcore/types';
import { applyOp } from '../../bodies';
import { evaluation } from '../../evaluation';
import { extrude } from '../../occt';
import { offsetPlane } from '../../planes';
import { onPlane, regionDrawing, unite } from '../../profiles';
import { markFace } from '../on-face';
import { feature } from '../registry';
import { sketchOf } from './sketch-based';

declare module '../../types' {
  interface FeatureFields {
    emboss: ProfilePick & { sketch: string; depth?: number; deboss?: boolean };
  }
}

/** The raised shape reaches this far into the face, and the recess starts this far above it. */
const OVERLAP = 0.01;

feature('emboss', (f, bodies, sketches) => {
  const sketch = sketchOf(sketches, f.sketch);
  const regions = profileRegions(sketch, f);
  if (!regions.length) throw new Error('No closed profiles (text or shapes) in the sketch');
  const depth = Math.abs(Number(f.depth)) || 1;
  const up = f.deboss ? -1 : 1;
  const drawings = regions.map(regionDrawing);
  const anyBody = !f.deboss || !evaluation.opTargets;
  if (anyBody && markFace(bodies, sketch.plane, drawings, up * depth)) return;

  const base = offsetPlane(sketch.plane, -up * OVERLAP);
  const along = scale(base.n, up * (depth + OVERLAP));
  const solids = drawings.map(drawing => extrude(onPlane(drawing, base), along));
  applyOp(bodies, unite(solids), f.deboss ? 'cut' : 'join', f.id);
});
