// Ends that only lie on each other, as those of inserted outlines do. While a size changes they move together as if
// they were tied, so that the outline stays closed.
import { Joints } from '../joints';
import { openSegment } from '../segments';
import type { SketchConstraint, SketchEntity, SketchPointRef } from '../types';
import { Contacts } from './contacts';

/** The first and the last point of a curve that has ends. */
function endsOf(e: SketchEntity): SketchPointRef[] {
  const last = e.t === 'spline' || e.t === 'spline2' ? `i${e.pts.length - 1}` : e.t === 'arc' ? 'e' : 'b';
  const first = last[0] === 'i' ? 'i0' : e.t === 'arc' ? 's' : 'a';
  return [first, last].map(k => ({ e: e.id, k }));
}

/** Constraints for those that have none yet. */
export function meetings(ents: SketchEntity[], cons: SketchConstraint[]): SketchConstraint[] {
  const curves = ents.flatMap(e => {
    const seg = e.proj ? null : openSegment(e);
    return seg ? [{ seg, ends: endsOf(e) }] : [];
  });
  const joints = new Joints(curves.map(({ seg }) => seg));
  const tied = new Contacts(cons.filter(c => !c.off));
  return curves.flatMap(({ seg, ends }, i) =>
    ends.flatMap((end, n): SketchConstraint[] => {
      const [first] = joints.at(n ? seg.p1 : seg.p0);
      if (!first || first.piece >= i) return [];
      const other = curves[first.piece].ends[first.at === 'p0' ? 0 : 1];
      return tied.areSame(end, other) ? [] : [{ id: '', t: 'coincident', refs: [end, other] }];
    }),
  );
}
