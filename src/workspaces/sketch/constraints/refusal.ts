// Says which constraints refuse a new one, and marks them in the sketch.
import { dimensionInWords } from '../../../app/params/held';
import { counted, listInWords } from '../../../base/words';
import { inTheWay, type SketchConstraint } from '../../../engine/sketchcore';
import { report } from '../../../ui/errlog';
import { toast } from '../../../ui/messages';
import { isDimension } from '../dimensions/kinds';
import type { EditedSketch } from '../sketch-editor';

const NAMES: Partial<Record<SketchConstraint['t'], string>> = {
  coincident: 'a point that is held on another curve',
  fix: 'a fixed point or curve',
  midpoint: 'a midpoint',
  symmetric: 'a symmetry',
  offset: 'an offset that keeps its distance',
  polygon: 'a regular polygon',
};

const MOST = 2;

/** `subject`: "That dimension" or "That constraint"; `to`: the size that it was to have. */
export function tellConflict(s: EditedSketch, subject: string, wanted: SketchConstraint, to?: number): void {
  const against = blame(s, wanted, to);
  const names = new Set(
    against.map(c => (isDimension(c) ? `the ${dimensionInWords(c)}` : (NAMES[c.t] ?? `a ${c.t} constraint`))),
  );
  const said = [...names].slice(0, MOST);
  if (names.size > MOST) said.push(counted(names.size - MOST, 'other constraint'));
  toast(`${subject} conflicts with ${listInWords(said) || 'other constraints'}`, 'err');
  if (!against.length) return;
  s.sel.clear();
  for (const c of against) s.sel.add(`C:${c.id}`);
}

function blame(s: EditedSketch, wanted: SketchConstraint, to?: number): SketchConstraint[] {
  try {
    return inTheWay(s.ents, s.cons, wanted, to);
  } catch (error) {
    report('sketch', error);
    return [];
  }
}
