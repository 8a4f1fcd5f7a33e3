// For tests: how deep points lie in what is joined, cut or shared, told from that of its parts.
import type { Vec3 } from '../../../../base/vec';

/** At most so far inside a point lies, or outside where it is negative; 0 where nothing is known. */
export type Depth = (p: Vec3) => number;

export const both =
  (a: Depth, b: Depth): Depth =>
  p =>
    Math.max(a(p), b(p));
export const without =
  (a: Depth, b: Depth): Depth =>
  p =>
    Math.min(a(p), -b(p));
export const shared =
  (a: Depth, b: Depth): Depth =>
  p =>
    Math.min(a(p), b(p));
