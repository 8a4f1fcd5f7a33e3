// Ends that only lie on each other, as those of inserted outlines do. While a size changes they move together as if
// they were tied, so that the outline stays closed and smooth, and a hole stays in the middle of its round end.
import { SAME_IN_SKETCHES } from '../../../base/same-point';
import { dot, sub } from '../../../base/vec2';
import { endDirection, isRound } from '../curves';
import { Joints } from '../joints';
import { entPt } from '../points';
import { openSegment } from '../segments';
import type { ArcEntity, SketchConstraint, SketchEntity, SketchPointRef } from '../types';
import { Contacts } from './contacts';

/** The first and the last point of a curve that has ends. */
function endsOf(e: SketchEntity): SketchPointRef[] {
  const last = e.t === 'spline' || e.t === 'spline2' ? `i${e.pts.length - 1}` : e.t === 'arc' ? 'e' : 'b';
  const first = last[0] === 'i' ? 'i0' : e.t === 'arc' ? 's' : 'a';
  return [first, last].map(k => ({ e: e.id, k }));
}

/** What runs on by more than a quarter of a degree has a corner there. */
const SMOOTH = 1e-5;

function smooth(e0: SketchEntity, k0: SketchPointRef['k'], e1: SketchEntity, k1: SketchPointRef['k']) {
  const [u, v] = [endDirection(e0, k0), endDirection(e1, k1)];
  const rounds = [e0, e1].filter((e): e is ArcEntity => e.t === 'arc');
  if (!rounds.length || !u || !v || dot(u, v) > SMOOTH - 1) return [];
  const [at, refs] = [entPt(e0, String(k0))!, [{ e: e0.id }, { e: e1.id }]];
  const inner = rounds.length > 1 && dot(sub(rounds[0].c, at), sub(rounds[1].c, at)) > 0;
  return [{ id: '', t: 'tangent', refs, ...(inner && { inner }) } satisfies SketchConstraint];
}

/** Constraints for those that have none yet. */
export function meetings(ents: SketchEntity[], cons: SketchConstraint[]): SketchConstraint[] {
  const curves = ents.flatMap(e => {
    const seg = e.proj ? null : openSegment(e);
    return seg ? [{ e, seg, ends: endsOf(e) }] : [];
  });
  const joints = new Joints(curves.map(({ seg }) => seg));
  const tied = new Contacts(cons.filter(c => !c.off));
  return curves.flatMap(({ e, seg, ends }, i) =>
    ends.flatMap((end, n): SketchConstraint[] => {
      const [first] = joints.at(n ? seg.p1 : seg.p0);
      if (!first || first.piece >= i) return [];
      const { e: next, ends: theirs } = curves[first.piece];
      const other = theirs[first.at === 'p0' ? 0 : 1];
      if (tied.areSame(end, other)) return [];
      return [{ id: '', t: 'coincident', refs: [end, other] }, ...smooth(e, end.k, next, other.k)];
    }),
  );
}

/** The same for round curves about one centre. */
export function centres(ents: SketchEntity[], cons: SketchConstraint[]): SketchConstraint[] {
  const tied = new Contacts(cons.filter(c => !c.off));
  const first = new Map<string, SketchPointRef>();
  return ents.flatMap((e): SketchConstraint[] => {
    if (!isRound(e) || e.proj) return [];
    const centre = { e: e.id, k: 'c' };
    const place = e.c.map(v => Math.round(v / SAME_IN_SKETCHES)).join();
    const other = first.get(place);
    if (!other) first.set(place, centre);
    return other && !tied.areSame(centre, other) ? [{ id: '', t: 'coincident', refs: [centre, other] }] : [];
  });
}
