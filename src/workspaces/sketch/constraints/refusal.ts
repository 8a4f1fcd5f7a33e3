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
  const names = namesOf(against);
  const said = names.slice(0, MOST);
  if (names.length > MOST) said.push(counted(names.length - MOST, 'other constraint'));
  toast(`${subject} conflicts with ${listInWords(said) || 'other constraints'}`, 'err');
  if (!against.length) return;
  s.sel.clear();
  for (const c of against) s.sel.add(`C:${c.id}`);
}

/** Each dimension counts: both walls of a channel may be 8 mm thick. */
function namesOf(against: SketchConstraint[]): string[] {
  const names = against.map(c =>
    isDimension(c) ? dimensionInWords(c) : (NAMES[c.t] ?? `a ${c.t} constraint`),
  );
  return names.flatMap((name, i) => {
    const isFirst = names.indexOf(name) === i;
    if (isDimension(against[i])) return `${isFirst ? 'the' : 'another'} ${name}`;
    return isFirst ? name : [];
  });
}

function blame(s: EditedSketch, wanted: SketchConstraint, to?: number): SketchConstraint[] {
  try {
    return inTheWay(s.ents, s.cons, wanted, to);
  } catch (error) {
    report('sketch', error);
    return [];
  }
}
