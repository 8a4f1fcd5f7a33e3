// Gives dimensions new values. Where they leave a choice, the curves keep their looks: a rectangle moves
// along instead of being squeezed, and a larger side takes its neighbours with it.
import { len, sub } from '../../../base/vec2';
import { entPt, pointKeys } from '../points';
import type { SketchConstraint, SketchEntity, SketchPointRef, SolveResult } from '../types';
import { solve } from './solve';
import { turnedOver } from './turned-over';

/** A larger change goes in several steps: far from its solution a sketch finds others, inside out. */
const STEP = 1.4;

/** As `solve`, which it also is for a sketch that cannot take the values. */
export function resize(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  sizes: Map<SketchConstraint, number>,
): SolveResult {
  const changes = [...sizes].map(([dim, to]) => ({ dim, to, by: dim.v! > 0 ? to / dim.v! : 1 }));
  const steps = Math.max(1, ...changes.map(({ by }) => Math.ceil(Math.abs(Math.log(by) / Math.log(STEP)))));
  let upright = true;
  let result = { ok: true, err: 0 };
  for (let left = steps - 1; left >= 0; left--) {
    for (const { dim, to, by } of changes) dim.v = to / by ** (left / steps);
    const before = structuredClone(ents);
    solve(ents, cons, { cons: looks(ents), w: 1 });
    result = solve(ents, cons);
    upright &&= !turnedOver(before, ents, cons);
  }
  return { ...result, ok: result.ok && upright };
}

/** Pulls that keep each curve as it is, wherever it goes. A change counts by the curve's own size. */
function looks(ents: SketchEntity[]): SketchConstraint[] {
  return ents.flatMap((e): SketchConstraint[] => {
    if (e.proj) return [];
    if (e.t === 'circle') return [{ id: '', t: 'keepr', refs: [{ e: e.id }], r: e.r, w: 1 / (e.r || 1) }];
    const points = pointKeys(e).map(k => ({ ref: { e: e.id, k }, p: entPt(e, k)! }));
    const sides = points
      .slice(1)
      .map(({ ref, p }, i) => ({ refs: [points[i].ref, ref], d: sub(p, points[i].p) }));
    const w = 1 / (Math.max(...sides.map(({ d }) => len(d))) || 1);
    return sides.flatMap(({ refs, d }) => [apart(refs, 'h', d[0], w), apart(refs, 'v', d[1], w)]);
  });
}

const apart = (refs: SketchPointRef[], mode: 'h' | 'v', d: number, w: number): SketchConstraint => ({
  id: '',
  t: 'dist',
  refs,
  mode,
  v: Math.abs(d),
  w,
});
