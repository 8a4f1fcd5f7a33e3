// Solves a sketch after its constraints have changed. Where they leave a choice, the curves keep their
// looks: a rectangle moves along instead of being squeezed, and a larger side takes its neighbours with it.
import { len, sub } from '../../../base/vec2';
import { entPt, pointKeys } from '../points';
import type { SketchConstraint, SketchEntity, SolveResult } from '../types';
import { diagonals } from './diagonals';
import { solve } from './solve';
import { turnedOver } from './turned-over';

/** As `solve`, but it also fails when a curve would vanish or turn over. `keep` holds on to more than looks. */
export function adapt(
  ents: SketchEntity[],
  cons: SketchConstraint[],
  keep: SketchConstraint[] = [],
): SolveResult {
  const before = structuredClone(ents);
  const turned = new Set([...diagonals(before)].map(e => e.id));
  const looks = (all: SketchEntity[], line = LINES[0]) => pulls(all, turned, line);
  for (const line of LINES) solve(ents, cons, { cons: [...looks(before, line), ...keep], w: 1 });
  // What gives way pulls a little at what stays, so that the second time tells the last digits.
  for (let i = 0; i < 2; i++)
    solve(ents, cons, { cons: [...nearly(looks(before), looks(ents)), ...keep], w: 1 });
  const { ok, err } = solve(ents, cons);
  return { ok: ok && !turnedOver(before, ents, cons), err };
}

/**
 * How firmly lines keep their lengths and directions, first and then. They give way before arcs, which fit their
 * neighbours only as they are; but a line that is soft from the start is soon used up. Lengths give way before
 * directions: what was square stays so.
 */
const LINES = [
  { length: 0.2, heading: 1 },
  { length: 0.01, heading: 0.05 },
];

/** A change below this is no more than what solving leaves behind. */
const SLIGHT = 0.01;

/**
 * What could nearly stay as it was is held there, to the last digit; the rest where it has come to. Of lines that
 * share a new length the long ones take it: the legs of a bracket stay as wide as they were drawn.
 */
function nearly(was: SketchConstraint[], now: SketchConstraint[]): SketchConstraint[] {
  const isLength = ({ t, mode }: SketchConstraint) => t === 'dist' && !mode;
  const changes = was.map((pull, i) => {
    const [from, to] = [pull, now[i]].map(({ v, r }) => v ?? r ?? 0);
    return Math.abs(to - from) / (pull.t === 'heading' ? 1 : Math.abs(from) || 1);
  });
  const most = Math.max(0, ...changes.filter((_, i) => isLength(was[i])));
  return was.map((pull, i) => {
    if (changes[i] < Math.max(SLIGHT, isLength(pull) ? most / 2 : 0)) return pull;
    return isLength(pull) ? { ...now[i], w: 0.01 * now[i].w! } : now[i];
  });
}

/** They keep each curve as it is, wherever it goes. A change counts by the curve's own size. `turned` may turn. */
function pulls(
  ents: SketchEntity[],
  turned: ReadonlySet<string>,
  line: (typeof LINES)[0],
): SketchConstraint[] {
  return ents.flatMap((e): SketchConstraint[] => {
    if (e.proj || turned.has(e.id)) return [];
    if (e.t === 'circle') return [{ id: '', t: 'keepr', refs: [{ e: e.id }], r: e.r, w: 1 / (e.r || 1) }];
    const points = pointKeys(e).map(k => ({ ref: { e: e.id, k }, p: entPt(e, k)! }));
    const centre = points.find(({ ref }) => ref.k === 'c');
    const sides = points.flatMap(({ ref, p }, i) => {
      const from = centre ?? points[i - 1];
      return from && from.p !== p ? [{ refs: [from.ref, ref], d: sub(p, from.p) }] : [];
    });
    const size = Math.max(...sides.map(({ d }) => len(d))) || 1;
    return sides.flatMap(({ refs, d }): SketchConstraint[] => {
      const pull = (t: 'dist' | 'heading', v: number, w: number, mode?: 'h' | 'v'): SketchConstraint => ({
        ...{ id: '', t, refs, v, w: w / size },
        ...(mode && { mode }),
      });
      if (e.t !== 'line') return [pull('dist', Math.abs(d[0]), 1, 'h'), pull('dist', Math.abs(d[1]), 1, 'v')];
      // Turned round, a line is as long as before.
      return [pull('dist', len(d), line.length), pull('heading', Math.atan2(d[1], d[0]), line.heading)];
    });
  });
}
