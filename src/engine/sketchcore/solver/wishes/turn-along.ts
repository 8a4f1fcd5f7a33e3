// An arm that turns with its angle stays as thick all along: its other side, and its end, may only be drawn so.
import type { Vec2 } from '../../../../base/vec';
import { crs, dot, mid, perp, sub, unit } from '../../../../base/vec2';
import { distPtLine, lineDir } from '../../curves';
import type { LineEntity, SketchConstraint } from '../../types';
import { COST, type Wish } from './costs';
import type { Outline } from './outline';

/** `directions` names what turns together in any case. */
export const turnAlong = (
  outlines: Outline[],
  { refs }: SketchConstraint,
  directions: (line: string) => string,
): Wish[] =>
  outlines.flatMap(({ lines }) => {
    const free = lines.filter(({ id, cons }) => !cons && directions(id) !== directions('O'));
    return free
      .filter(({ id }) => refs.some(({ e }) => e === id))
      .flatMap((side): Wish[] => {
        const away = (e: LineEntity) => Math.abs(distPtLine(e.a, side));
        const [other] = free.filter(e => e !== side && isBeside(side, e)).sort((p, q) => away(p) - away(q));
        if (!other) return [];
        const ends = free.filter(e => isAcross(side, e) && meets(e, side) && meets(e, other));
        return [keep('parallel', side, other), ...ends.map(e => keep('perpendicular', side, e))];
      });
  });

const keep = (t: 'parallel' | 'perpendicular', side: LineEntity, other: LineEntity): Wish => ({
  con: { id: '', t, refs: [{ e: side.id }, { e: other.id }] },
  cost: COST.pivot,
});

/** Two sides of one arm, which is longer than thick. */
function isBeside(side: LineEntity, other: LineEntity): boolean {
  if (!isAlong(lineDir(side), lineDir(other))) return false;
  const along = unit(lineDir(side));
  const [from, to] = [side.a, side.b].map(p => dot(p, along));
  const at = dot(mid(other.a, other.b), along);
  return at > from && at < to && Math.abs(distPtLine(other.a, side)) < to - from;
}

const isAcross = (side: LineEntity, other: LineEntity) => isAlong(perp(lineDir(side)), lineDir(other));

/** Sizes that were rounded leave a little. */
const isAlong = (u: Vec2, v: Vec2) => Math.abs(crs(unit(u), unit(v))) < 1e-4;

const meets = (one: LineEntity, other: LineEntity): boolean =>
  [one.a, one.b].some(p => [other.a, other.b].some(q => Math.hypot(...sub(p, q)) < 1e-4));
