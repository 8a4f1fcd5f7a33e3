// Every change of the sketch ends here: it is solved, and what can still move is found. The drawing
// colours curves and dimensions by the result; the palette puts it into words.
import { html, nothing, render } from 'lit-html';
import { isInReach } from '../../base/space';
import { counted } from '../../base/words';
import { dofInfo, paramSlots, refreshTextPaths, solve } from '../../engine/sketchcore';
import { report } from '../../ui/errlog';
import { toast } from '../../ui/messages';
import { drop } from './history';
import type { SketchEditor } from './sketch-editor';

export function analyze(s: SketchEditor): void {
  try {
    s.conflict = !solve(s.ents, s.cons).ok;
    if (leavesReach(s)) return;
    refreshTextPaths(s.ents);
    s.free = dofInfo(s.ents, s.cons).free;
    showFreedom(s);
  } catch (error) {
    report('sketch', error, (error as Error).stack);
  }
}

/** A change that would put something where no design reaches is taken back, with a word to the user. */
function leavesReach(s: SketchEditor): boolean {
  const was = s.outOfReach;
  s.outOfReach = !s.ents.every(e => paramSlots(e).every(({ o, k }) => isInReach([o[k] ?? 0])));
  if (was || !s.outOfReach || !s.hist.length) return false;
  drop(s);
  toast('That would lie farther away than a design reaches — nothing was changed', 'err');
  return true;
}

/** What the palette says about the sketch. */
export function freedomText({ ents, free }: Pick<SketchEditor, 'ents' | 'free'>): string {
  if (!ents.length) return '';
  // Construction lines may stay loose: nothing is built from them. Curves in space cannot be held.
  if (!ents.some(e => !e.cons && !e.proj && e.t !== 'curve3' && free?.has(e.id))) return 'Fully constrained';
  return `Free to move: ${counted(free!.size, 'curve')}`;
}

function showFreedom(s: SketchEditor): void {
  const line = globalThis.document?.getElementById('pDof');
  if (!line) return;
  const text = freedomText(s);
  line.classList.toggle('full', text === 'Fully constrained');
  render(html`${text}${s.conflict ? html` · <span class="conflict">conflict</span>` : nothing}`, line);
}
