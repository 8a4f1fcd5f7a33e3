import { getPt, type SketchPointRef } from '../../../engine/sketchcore';
import { addCons, paramVals } from '../edit';
import type { EditedSketch } from '../sketch-editor';

/** Holds a point or a whole curve where it is, or lets go of it. */
export function toggleFix(s: EditedSketch, ref: SketchPointRef): void {
  const fixed = s.cons.find(c => c.t === 'fix' && c.refs[0].e === ref.e && c.refs[0].k === ref.k);
  s.push();
  if (fixed) s.cons = s.cons.filter(c => c !== fixed);
  else if (ref.k !== undefined) addCons(s, 'fix', [ref], { at: getPt(s.ents, ref) });
  else addCons(s, 'fix', [ref], { vals: paramVals(s.E(ref.e)!) });
  s.analyze();
}
