// Round curves whose middle means something, as that of a hole or of the end of a lever, and those that only round a
// corner or close an arch: these go where their neighbours go.
import type { Vec2 } from '../../../../base/vec';
import { dist } from '../../../../base/vec2';
import { arcSweep, distPtLine } from '../../curves';
import { entPt } from '../../points';
import type { ArcEntity, CircleEntity, LineEntity, SketchConstraint, SketchEntity } from '../../types';

const SAME = 1e-4;

export type Round = ArcEntity | CircleEntity;
export const roundsOf = (ents: SketchEntity[]): Round[] =>
  ents.filter(e => e.t === 'arc' || e.t === 'circle') as Round[];

export const endsOn = (p: Vec2, { c, r }: Round): boolean => Math.abs(dist(c, p) - r) < SAME;

/** Whether the line goes on smoothly there, so that its end moves with the radius. */
export const runsInto = (e: LineEntity, k: 'a' | 'b', round: Round): boolean =>
  Math.abs(Math.abs(distPtLine(round.c, e)) - round.r) < SAME && endsOn(e[k], round);

export const reaches = (e: LineEntity, hub: Round): boolean => runsInto(e, 'a', hub) || runsInto(e, 'b', hub);

/**
 * Between sides that meet beyond at a sharper angle than this lies the end of a lever. With a bore in its middle it need
 * only be less than square, as at a flange with three holes.
 */
const LEVER = Math.PI / 3;
const BORED = (Math.PI * 4) / 9;

export function isHub(round: Round, ents: SketchEntity[]): boolean {
  if (round.t === 'circle') return true;
  const sweep = arcSweep(round);
  if (sweep > Math.PI - SAME) return true;
  const lines = ents.filter((e): e is LineEntity => e.t === 'line');
  const sides = ['s', 'e'].flatMap(end => {
    const p = entPt(round, end)!;
    return lines.flatMap(e => (['a', 'b'] as const).flatMap(k => (dist(e[k], p) < SAME ? [{ e, k }] : [])));
  });
  if (!sides.every(({ e, k }) => runsInto(e, k, round))) return false;
  const isBored = ents.some(e => e.t === 'circle' && dist(e.c, round.c) < SAME);
  return sides.length < 2 || sweep > Math.PI - (isBored ? BORED : LEVER) - SAME;
}

/** The middle of a flange between its ears has one arc above and one below. */
export const isMiddle = (round: Round, ents: SketchEntity[]): boolean =>
  roundsOf(ents).some(
    e => e !== round && e.t === 'arc' && Math.abs(e.r - round.r) < SAME && dist(e.c, round.c) < SAME,
  );

/** An arc that closes a side. The ends of others turn with what they run into, or leave a gap in a ring. */
export const isCap = (round: Round, smooth: SketchConstraint[]): round is ArcEntity =>
  round.t === 'arc' &&
  arcSweep(round) < Math.PI + SAME &&
  !smooth.some(({ refs }) => refs.some(({ e }) => e === round.id));

/** A wall that goes round a corner has an arc inside and one outside, about one middle. */
export const isInBend = (round: Round, ents: SketchEntity[]): boolean =>
  round.t === 'arc' &&
  ents.some(e => e.t === 'arc' && Math.abs(e.r - round.r) > SAME && dist(e.c, round.c) < SAME);
