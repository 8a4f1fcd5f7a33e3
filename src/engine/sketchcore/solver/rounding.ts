// A new radius changes the rounding of a corner, and nothing else.
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { distPtLine } from '../curves';
import { entPt } from '../points';
import type { ArcEntity, LineEntity, SketchConstraint, SketchEntity } from '../types';
import { aslant, stays } from './wishes';

const SAME = 1e-4;

/** Sides stay in line with where they were, and end there too, unless they run into an arc. */
export function keepSides(lines: LineEntity[], ents: SketchEntity[]): SketchConstraint[] {
  const arcs = ents.filter(e => e.t === 'arc');
  return lines.flatMap(e => [...inLine(e), ...(['a', 'b'] as const).flatMap(k => endOf(e, k, arcs))]);
}

function inLine(e: LineEntity): SketchConstraint[] {
  const axis = [0, 1].find(k => Math.abs(e.a[k] - e.b[k]) < SAME);
  if (axis !== undefined) return [stays({ e: e.id, k: 'a' }, e.a)[axis]];
  const away = Math.abs(distPtLine([0, 0], e));
  return [...aslant(e), { id: '', t: 'pldist', refs: [{ e: 'O', k: 'p' }, { e: e.id }], v: away }];
}

function endOf(e: LineEntity, k: 'a' | 'b', arcs: ArcEntity[]): SketchConstraint[] {
  const at: Vec2 = e[k];
  const runsInto = (arc: ArcEntity) =>
    Math.abs(Math.abs(distPtLine(arc.c, e)) - arc.r) < SAME &&
    ['s', 'e'].some(end => dist(entPt(arc, end)!, at) < SAME);
  return arcs.some(runsInto) ? [] : stays({ e: e.id, k }, at);
}
