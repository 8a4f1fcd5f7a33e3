// Trim, Extend and Break: where a curve ends is given by the curves that cross it.
import { breakAt, extendAt, type SketchEntity, trimAt } from '../../../engine/sketchcore';
import type { Vec2 } from '../../../base/vec';
import { dist } from '../../../base/vec2';
import { toast } from '../../../ui/messages';
import { state } from '../history';
import type { EditedSketch } from '../sketch-editor';
import { addTool } from '../tools/table';
import { trimKeep } from './kept-constraints';

function addCutTool(id: string, cut: (s: EditedSketch, e: SketchEntity, at: Vec2) => void): void {
  addTool(id, {
    click(s, { curve, at }) {
      const e = curve && s.E(curve.id);
      if (e && at) cut(s, e, at);
    },
  });
}

addCutTool('trim', (s, e, at) => {
  s.push();
  trimKeep(s, e, trimAt(s.ents, e, at));
  s.analyze();
  s.render();
});

addCutTool('extend', (s, e, at) => {
  const longer = extendAt(s.ents, e, at);
  if (!longer || e.t !== 'line') return toast('Nothing to extend to');
  const before = state(s);
  const ents = structuredClone(s.ents);
  const k = dist(longer.a, e.a) > 0 ? 'a' : 'b';
  const end = longer[k];
  e[k] = [...end];
  s.analyze();
  if (dist(e[k], end) < 1e-3) s.push(before);
  else {
    // A length would push the line along instead of making it longer.
    s.ents = ents;
    s.analyze();
    toast('Dimensions or constraints hold the end of that line');
  }
  s.render();
});

addCutTool('brk', (s, e, at) => {
  const pieces = breakAt(s.ents, e, at);
  if (!pieces) return toast('No crossing to break at');
  s.push();
  s.replace([e.id], pieces);
  const [first, second] = pieces;
  const line = e.t === 'line';
  s.cons_('coincident', [
    { e: first.id, k: line ? 'b' : 'e' },
    { e: second.id, k: line ? 'a' : 's' },
  ]);
  s.analyze();
  s.render();
});
