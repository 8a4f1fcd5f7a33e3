import type { ConstraintKind, SketchConstraint } from '../../../engine/sketchcore';

/** The constraints that carry a size. */
const DIMS = new Set<ConstraintKind>(['len', 'dist', 'pldist', 'diam', 'rad', 'angle']);
export const isDimension = ({ t, v }: Pick<SketchConstraint, 't' | 'v'>): boolean =>
  DIMS.has(t) || (t === 'offset' && v !== undefined);
