// What is left of constraints when curves go.
import type { SketchConstraint, SketchPointRef } from '../../../engine/sketchcore';

/** The copies of an offset, each with its source. */
export const pairsOf = ({ refs }: SketchConstraint): [SketchPointRef, SketchPointRef][] =>
  refs.flatMap((ref, i) => (i % 2 ? [[refs[i - 1], ref] as [SketchPointRef, SketchPointRef]] : []));

/** An offset goes on without some of its curves; where its dimension stood on one of them, it shows the distance itself. */
export function withoutCurves(cons: SketchConstraint[], gone: Set<string>): SketchConstraint[] {
  const isHit = ({ refs }: Pick<SketchConstraint, 'refs'>) => refs.some(ref => gone.has(ref.e));
  return cons.flatMap(c => {
    if (!isHit(c)) return [c];
    if (c.t !== 'offset') return [];
    const pairs = pairsOf(c);
    const refs = pairs.filter(pair => !isHit({ refs: pair })).flat();
    if (!refs.length) return [];
    const lost = cons.find(
      dim =>
        dim.t === 'pldist' && isHit(dim) && pairs.some(pair => pair.every((r, i) => r.e === dim.refs[i].e)),
    );
    const { lp: _, ...rest } = c;
    return [lost ? { ...rest, refs, v: lost.v, ...(lost.expr ? { expr: lost.expr } : {}) } : { ...c, refs }];
  });
}
