// Distances, angles and tangencies hold on either side: a hole 20 mm from an edge may lie left or right of
// it. From one side to the other it can only leap, which it should not do under a drag.
import { crs, sub } from '../../../base/vec2';
import { lineDir } from '../curves';
import { getPt } from '../points';
import { asideOf } from './equations';
import type { ConstraintKind, LineEntity, SketchConstraint, SketchEntity, SketchPointRef } from '../types';

export function changesSides(
  before: SketchEntity[],
  after: SketchEntity[],
  cons: SketchConstraint[],
): boolean {
  return cons.some(c => {
    if (c.off) return false;
    if (c.t === 'offset') {
      const [were, are] = [before, after].map(ents => sidesOfCopies(c, ents));
      return were.some((side, i) => side * are[i] < 0);
    }
    const side = SIDES[c.t];
    return !!side && side(c, before) * side(c, after) < 0;
  });
}

const lineOf = (ents: SketchEntity[], ref?: SketchPointRef): LineEntity | undefined => {
  const e = ref && ents.find(({ id }) => id === ref.e);
  return e?.t === 'line' ? e : undefined;
};

/** Above zero when the point lies on the left of the line, and zero when there is none of them. */
function leftOf(ents: SketchEntity[], line: SketchPointRef, ref: SketchPointRef): number {
  const [l, p] = [lineOf(ents, line), getPt(ents, ref)];
  return l && p ? crs(lineDir(l), sub(p, l.a)) : 0;
}

function sidesOfCopies({ refs }: SketchConstraint, ents: SketchEntity[]): number[] {
  const curves = refs.map(ref => ents.find(({ id }) => id === ref.e));
  return curves.flatMap((from, i) => {
    const copy = curves[i - 1];
    return i % 2 && copy && from ? [asideOf(copy, from) ?? 0] : [];
  });
}

/** The side that each kind is on, as a sign. */
const SIDES: Partial<Record<ConstraintKind, (c: SketchConstraint, ents: SketchEntity[]) => number>> = {
  pldist: ({ refs: [p, line] }, ents) => leftOf(ents, line, p),
  tangent({ refs: [r0, r1] }, ents) {
    const [line, round] = lineOf(ents, r0) ? [r0, r1] : [r1, r0];
    return leftOf(ents, line, { e: round.e, k: 'c' });
  },
  angle({ refs: [r0, r1] }, ents) {
    const [u, v] = [lineOf(ents, r0), lineOf(ents, r1)];
    return u && v ? crs(lineDir(u), lineDir(v)) : 0;
  },
  dist({ refs: [r0, r1], mode }, ents) {
    const [p, q] = [getPt(ents, r0), getPt(ents, r1)];
    if (!p || !q || !mode || mode === 'a') return 0;
    const [x, y] = sub(q, p);
    return mode === 'h' ? x : y;
  },
};
