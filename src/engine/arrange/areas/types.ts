import type { Vec2 } from '../../../base/vec';
import type { SketchLoop, SketchRegion } from '../../sketchcore/types';
import type { ArrangementEdge } from './pieces';
import type { ArrangementSource } from './sources';

/** Edge i gives half-edge 2i, travelling along its curve, and 2i + 1, travelling back. */
export interface HalfEdge {
  e: number;
  from: number;
  to: number;
  ang: number;
  kap: number;
  fwd: boolean;
  pts: Vec2[];
}

/** A sketch cut at all its crossings. The place in `regions` is the profile index. */
export interface Arrangement {
  regions: SketchRegion[];
  src: ArrangementSource[];
  edges: ArrangementEdge[];
  H: HalfEdge[];
  V: Vec2[];
  /** For each half-edge the region on its left, or -1. */
  hFace: number[];
  mkLoop(halfEdges: number[]): SketchLoop;
}
