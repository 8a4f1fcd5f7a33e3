import type { ConstraintKind } from '../../../engine/sketchcore';

/** The constraints that carry a size. */
const DIMS = new Set<ConstraintKind>(['len', 'dist', 'pldist', 'diam', 'rad', 'angle']);
export const isDimension = (c: { t: ConstraintKind }): boolean => DIMS.has(c.t);
