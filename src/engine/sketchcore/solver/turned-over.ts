// Tells a sketch that has moved from one that was turned over on the way. The equations hold for both:
// they know nothing against a side of no length, or a fillet that loops round its corner.
import { dot } from '../../../base/vec2';
import { arcSweep, endDirection, isRound, lineDir } from '../curves';
import type { SketchConstraint, SketchEntity } from '../types';
import { Contacts } from './contacts';
import { tangled } from './tangled';

/** `least`: the size below which a curve may not shrink. Both lists hold the same curves in the same order. */
export function turnedOver(
  before: SketchEntity[],
  after: SketchEntity[],
  cons: SketchConstraint[],
  least = 1e-3,
): boolean {
  // Solving leaves small differences also in what it should not move.
  if (after.some((e, i) => sizeOf(e) < Math.min(least, 0.999 * sizeOf(before[i])))) return true;
  const tangent = cons.filter(c => c.t === 'tangent' && !c.off);
  const offsets = cons.filter(c => c.t === 'offset' && !c.off);
  if (!tangent.length && !offsets.length) return false;
  const [was, is] = [before, after].map(ents => new Map(ents.map(e => [e.id, e])));
  if (offsets.some(c => runsBack(c, was) !== runsBack(c, is) || tangled(copies(c, was), copies(c, is))))
    return true;
  const contacts = new Contacts(cons);
  return tangent.some(({ refs: [r0, r1] }) => {
    const pair = [r0, r1].map(r => was.get(r?.e));
    const [e0, e1] = pair;
    if (!e0 || !e1) return false;
    const [p0, p1] = [contacts.between(e0, e1), contacts.between(e1, e0)];
    if (p0?.e !== e0.id || p1?.e !== e1.id) return false;
    /** Above zero where one curve doubles back on the other. */
    const kink = (ents: Map<string, SketchEntity>) => {
      const [u, v] = [p0, p1].map(at => endDirection(ents.get(at.e)!, at.k));
      return u && v ? dot(u, v) : 0;
    };
    return kink(was) * kink(is) < 0 || pair.some(e => turns(e!, is.get(e!.id)!));
  });
}

const copies = ({ refs }: SketchConstraint, ents: Map<string, SketchEntity>): SketchEntity[] =>
  refs.flatMap(({ e }, i) => (i % 2 ? [] : (ents.get(e) ?? [])));

/** Which copies run against their sources: one that has shrunk past nothing does. */
function runsBack({ refs }: SketchConstraint, ents: Map<string, SketchEntity>): string {
  return refs
    .map((ref, i) => {
      const [from, copy] = [ents.get(ref.e), ents.get(refs[i - 1]?.e)];
      return i % 2 && copy?.t === 'line' && from?.t === 'line' && dot(lineDir(copy), lineDir(from)) < 0;
    })
    .join();
}

/** A line that runs the other way, or an arc that shrank to nothing and came back as nearly a circle. */
function turns(was: SketchEntity, is: SketchEntity): boolean {
  if (was.t === 'line' && is.t === 'line') return dot(lineDir(was), lineDir(is)) < 0;
  return was.t === 'arc' && is.t === 'arc' && Math.abs(arcSweep(is) - arcSweep(was)) > Math.PI;
}

function sizeOf(e: SketchEntity): number {
  if (e.t === 'line') return Math.hypot(e.b[0] - e.a[0], e.b[1] - e.a[1]);
  return isRound(e) ? e.r : Infinity;
}
