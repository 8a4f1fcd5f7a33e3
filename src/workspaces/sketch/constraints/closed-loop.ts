import { dist } from '../../../base/vec2';
import type { Vec2 } from '../../../base/vec';
import type { LineEntity, SketchEntity } from '../../../engine/sketchcore';

const MOST_SIDES = 64;
const meet = (p: Vec2, q: Vec2): boolean => dist(p, q) < 1e-4;

/** The lines that lead from this one round to its start again, in their order; null when none do. */
export function closedLoop(ents: SketchEntity[], first: LineEntity): LineEntity[] | null {
  const others = ents.filter((e): e is LineEntity => e.t === 'line' && !e.cons && e !== first);
  const loop = [first];
  let end = first.b;
  while (loop.length < MOST_SIDES) {
    const at = others.findIndex(e => meet(e.a, end) || meet(e.b, end));
    if (at < 0) return null;
    const [next] = others.splice(at, 1);
    loop.push(next);
    end = meet(next.a, end) ? next.b : next.a;
    if (meet(end, first.a)) return loop.length > 2 ? loop : null;
  }
  return null;
}
