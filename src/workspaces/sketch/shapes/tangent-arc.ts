import { isInReach } from '../../../base/space';
import type { Vec2 } from '../../../base/vec';
import { add, areParallel, dot, mul, perp, sub } from '../../../base/vec2';
import {
  type ArcEntity,
  endDirection,
  type SketchEntity,
  type SketchPointRef,
} from '../../../engine/sketchcore';
import { arc } from './shape';

export interface TangentArc {
  arc: ArcEntity;
  /** The end of the arc that lies where it starts; arcs always run counter-clockwise. */
  startKey: 's' | 'e';
}

/** The arc that goes on from the end of a line or an arc at `p` and ends at `end`; null when straight. */
export function tangentArc(
  ents: SketchEntity[],
  from: SketchPointRef | undefined,
  p: Vec2,
  end: Vec2,
): TangentArc | null {
  const e = from && ents.find(other => other.id === from.e);
  const direction = e && endDirection(e, from.k);
  if (!direction) return null;
  const left = perp(direction);
  const d = sub(end, p);
  const aside = dot(d, left);
  if (areParallel(d, direction)) return null;
  const radius = dot(d, d) / (2 * aside);
  const c = add(p, mul(left, radius));
  if (!isInReach(c)) return null;
  const angle = (q: Vec2) => Math.atan2(q[1] - c[1], q[0] - c[0]);
  return radius > 0
    ? { arc: arc(c, radius, angle(p), angle(end)), startKey: 's' }
    : { arc: arc(c, -radius, angle(end), angle(p)), startKey: 'e' };
}
