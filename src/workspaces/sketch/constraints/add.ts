// Adds constraints so that little changes: circles keep their size if they can, and a circle goes to a
// line, not the line to the circle. What cannot hold beside the others is taken back.
import {
  adapt,
  isRound,
  type LineEntity,
  meetings,
  type SketchConstraint,
  type SketchEntity,
} from '../../../engine/sketchcore';
import { isDimension } from '../dimensions/kinds';
import { cid } from '../edit';
import { state } from '../history';
import { type NewConstraint, ref, tie } from '../shapes';
import { tellConflict } from './refusal';
import type { EditedSketch } from '../sketch-editor';

/** How strongly curves hold on to what they are, against a new constraint. */
const KEEP = 0.3;

/** One undo step for all that hold; none when none does. */
export function addConstraints(s: EditedSketch, wanted: NewConstraint[]): void {
  const before = state(s);
  const made = wanted.map(c => ({ ...c, id: cid() }));
  const refused = made.filter(c => !settles(s, c));
  if (refused.length < made.length) s.push(before);
  if (refused.length) tellConflict(s, 'That constraint', refused[0]);
  s.analyze();
}

function settles(s: EditedSketch, c: SketchConstraint): boolean {
  const before = structuredClone(s.ents);
  const keep = whatToKeep(s, c);
  const cons = [...s.cons, c];
  // Ends that only lie on each other come along, if they can.
  const touching = meetings(s.ents, cons);
  for (const more of touching.length ? [touching, []] : [[]]) {
    if (adapt(s.ents, [...cons, ...more], keep).ok) {
      s.cons.push(c);
      return true;
    }
    s.ents = structuredClone(before);
  }
  return false;
}

function whatToKeep(s: EditedSketch, c: SketchConstraint): SketchConstraint[] {
  const curves = [...new Set(c.refs.map(r => r.e))].flatMap(id => s.E(id) ?? []);
  const terms = curves.flatMap((e): NewConstraint[] => {
    if (c.t === 'tangent') return e.t === 'line' ? endsToKeep(s, e) : [];
    const round = isRound(e);
    return round && !isSized(s, e) ? [tie('keepr', [ref(e)], { r: e.r })] : [];
  });
  return terms.map(term => ({ ...term, id: '', w: KEEP }));
}

/** An end that lies on a circle slides along it, and the circle stays: the hubs of a lever. */
function endsToKeep(s: EditedSketch, e: LineEntity): NewConstraint[] {
  return (['a', 'b'] as const).map(k => {
    const lies = s.cons.find(({ t, refs }) => t === 'coincident' && refs[0].e === e.id && refs[0].k === k);
    const rim = lies?.refs[1].k === undefined && s.E(lies?.refs[1].e ?? '');
    return rim && isRound(rim)
      ? tie('fix', [ref(rim, 'c')], { at: [...rim.c] })
      : tie('fix', [ref(e, k)], { at: [...e[k]] });
  });
}

/** Whether a dimension gives the size of the whole curve. */
export const isSized = (s: Pick<EditedSketch, 'cons'>, e: SketchEntity): boolean =>
  s.cons.some(c => isDimension(c) && c.refs.some(r => r.e === e.id && r.k === undefined));
