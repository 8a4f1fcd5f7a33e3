// Questions about sketch records, for scripts and for the shading of an open sketch.
import { inPoly } from '../../../base/polygon';
import type { Vec2 } from '../../../base/vec';
import { arrange } from '../../arrange';
import { buildLoops, polyCorners, rectCorners } from '../../sketchcore';
import type { SketchEntity, SketchLoop, SketchRegion } from '../../sketchcore/types';
import type { SketchFeature } from '../types';

type Drawn = Pick<SketchFeature, 'entities'>;

export const sketchRegions = (sketch: Drawn): SketchRegion[] => arrange(sketch.entities).regions;
export const sketchLoops = (sketch: Drawn): SketchLoop[] => buildLoops(sketch.entities);
export const pointInLoop = (p: Vec2, loop: SketchLoop): boolean => inPoly(p, loop.pts);

/** The corners of a rectangle or polygon; null for anything else. */
export function entityPoints(e: SketchEntity): Vec2[] | null {
  if (e.t === 'rect') return rectCorners(e);
  return e.t === 'polygon' ? polyCorners(e) : null;
}
