// Solves a sketch after its constraints have changed. Where they leave a choice, the curves keep their
// looks: a rectangle moves along instead of being squeezed, and a larger side takes its neighbours with it.
import { len, sub } from '../../../base/vec2';
import { entPt, pointKeys } from '../points';
import type { SketchConstraint, SketchEntity, SketchPointRef, SolveResult } from '../types';
import { solve } from './solve';
import { tangled } from './tangled';
import { turnedOver } from './turned-over';

/** As `solve`, but it also fails when a curve would vanish or turn over. `keep` holds on to more than looks. */
export function adapt(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  keep: SketchConstraint[] = [],
): SolveResult {
  const before = structuredClone(ents);
  for (const line of LINES) solve(ents, cons, { cons: [...looks(before, line), ...keep], w: 1 });
  const { ok, err } = solve(ents, cons);
  return { ok: ok && !turnedOver(before, ents, cons), err };
}

/** A larger change goes in several steps: far from its solution a sketch finds others, inside out. */
const STEP = 1.4;

/** Gives dimensions new values. Where they do not fit together, everything stays as it was. */
export function resize(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  sizes: Map<SketchConstraint, number>,
): SolveResult {
  const changes = [...sizes].map(([dim, to]) => ({ dim, from: dim.v || to, to }));
  const steps = Math.max(
    ...changes.map(({ from, to }) => Math.ceil(Math.abs(Math.log(to / from) / Math.log(STEP)))),
    1,
  );
  const setTo = (part: number) => {
    for (const { dim, from, to } of changes) dim.v = part < 1 ? from + (to - from) * part : to;
    return adapt(ents, cons);
  };
  const before = structuredClone(ents);
  const restore = () => {
    for (const [n, e] of ents.entries()) Object.assign(e, structuredClone(before[n]));
  };
  const were = changes.map(({ dim }) => dim.v);
  let i = 1;
  while (i < steps && setTo(i / steps).ok) i++;
  // The new values may fit although those on the way do not.
  if (i < steps) restore();
  const { ok, err } = setTo(1);
  if (ok && !tangled(before, ents)) return { ok, err };
  restore();
  changes.forEach(({ dim }, n) => {
    dim.v = were[n];
  });
  return { ok: false, err };
}

/**
 * How firmly lines keep their looks, first and then. They give way before arcs, which fit their neighbours
 * only as they are; but a line that is soft from the start is soon used up.
 */
const LINES = [0.2, 0.01];

/** Pulls that keep each curve as it is, wherever it goes. A change counts by the curve's own size. */
function looks(ents: SketchEntity[], line: number): SketchConstraint[] {
  return ents.flatMap((e): SketchConstraint[] => {
    if (e.proj) return [];
    if (e.t === 'circle') return [{ id: '', t: 'keepr', refs: [{ e: e.id }], r: e.r, w: 1 / (e.r || 1) }];
    const points = pointKeys(e).map(k => ({ ref: { e: e.id, k }, p: entPt(e, k)! }));
    const centre = points.find(({ ref }) => ref.k === 'c');
    const sides = points.flatMap(({ ref, p }, i) => {
      const from = centre ?? points[i - 1];
      return from && from.p !== p ? [{ refs: [from.ref, ref], d: sub(p, from.p) }] : [];
    });
    const w = (e.t === 'line' ? line : 1) / (Math.max(...sides.map(({ d }) => len(d))) || 1);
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
