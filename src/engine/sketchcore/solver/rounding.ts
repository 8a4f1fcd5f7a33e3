// A new radius changes the rounding of a corner, and nothing else.
import { dist } from '../../../base/vec2';
import { arcSweep, distPtLine } from '../curves';
import { entPt } from '../points';
import type { ArcEntity, CircleEntity, LineEntity, SketchConstraint, SketchEntity } from '../types';
import { aslant, stays } from './wishes';

const SAME = 1e-4;

type Round = ArcEntity | CircleEntity;
export const roundsOf = (ents: SketchEntity[]): Round[] =>
  ents.filter(e => e.t === 'arc' || e.t === 'circle') as Round[];

/** Whether the line goes on smoothly there, so that its end moves with the radius. */
export const runsInto = (e: LineEntity, k: 'a' | 'b', { c, r }: Round): boolean =>
  Math.abs(Math.abs(distPtLine(c, e)) - r) < SAME && Math.abs(dist(c, e[k]) - r) < SAME;

/** What sides run into: the hubs of a lever, but also rounded corners. */
export const hubsOf = (ents: SketchEntity[], lines: LineEntity[]): Round[] =>
  roundsOf(ents).filter(round => lines.some(e => runsInto(e, 'a', round) || runsInto(e, 'b', round)));

/** Two sides run into it that would meet beyond. Its middle means nothing, unlike that of a hub or an arch. */
export function isRounding(round: SketchEntity, lines: LineEntity[]): boolean {
  if (round.t !== 'arc') return false;
  const isMet = (end: string) =>
    lines.some(e =>
      (['a', 'b'] as const).some(k => dist(e[k], entPt(round, end)!) < SAME && runsInto(e, k, round)),
    );
  return arcSweep(round) < Math.PI - SAME && isMet('s') && isMet('e');
}

/** Sides stay in line with where they were, and end there too, unless they run into an arc. */
export function keepSides(lines: LineEntity[], ents: SketchEntity[]): SketchConstraint[] {
  const rounds = roundsOf(ents);
  const endOf = (e: LineEntity, k: 'a' | 'b') =>
    rounds.some(round => runsInto(e, k, round)) ? [] : stays({ e: e.id, k }, e[k]);
  return lines.flatMap(e => [...inLine(e), ...endOf(e, 'a'), ...endOf(e, 'b')]);
}

function inLine(e: LineEntity): SketchConstraint[] {
  const axis = [0, 1].find(k => Math.abs(e.a[k] - e.b[k]) < SAME);
  if (axis !== undefined) return [stays({ e: e.id, k: 'a' }, e.a)[axis]];
  const away = Math.abs(distPtLine([0, 0], e));
  return [...aslant(e), { id: '', t: 'pldist', refs: [{ e: 'O', k: 'p' }, { e: e.id }], v: away }];
}
