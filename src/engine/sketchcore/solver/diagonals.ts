import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import type { SketchEntity } from '../types';

const SAME = 1e-6;

/**
 * Construction lines between two corners. They have to turn: held in their directions, they would make a rectangle
 * higher with its width. Others point somewhere, as at a hole, and shall go on doing so.
 */
export function diagonals(ents: SketchEntity[]): Set<SketchEntity> {
  const corners = ents.flatMap((e): Vec2[] =>
    e.t === 'point' ? [e.p] : e.t === 'line' && !e.cons ? [e.a, e.b] : [],
  );
  const isCorner = (p: Vec2) => corners.some(corner => dist(corner, p) < SAME);
  return new Set(ents.filter(e => e.t === 'line' && e.cons && isCorner(e.a) && isCorner(e.b)));
}
