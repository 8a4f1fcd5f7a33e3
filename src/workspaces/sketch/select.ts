// The selection: made by clicks and boxes of the select tool, and what is done with it.
import { boxArea } from '../../app/selection/area';
import type { Vec2 } from '../../base/vec';
import { toast } from '../../ui/messages';
import { keyAt, sampled, toPage } from './snap/hits';
import type { EditedSketch, SketchEditor } from './sketch-editor';
import { dropClicks } from './new-shape';
import type { PointerLike, PointerPress } from './types';

/**
 * Without `additive` the set is emptied first, so the key found is added. With it, `delete` tells
 * whether the key was there, which makes the click a toggle, and a click on nothing changes
 * nothing. Keys that begin with `O|` are not taken.
 */
export function clickSelect(s: EditedSketch, x: number, y: number, additive: boolean): void {
  const key = keyAt(s, x, y);
  if (!additive) s.sel.clear();
  if (key && !key.startsWith('O|') && !s.sel.delete(key)) s.sel.add(key);
  s.render();
}

export function finishBox(
  s: EditedSketch,
  press: PointerPress,
  { clientX: x, clientY: y }: PointerLike,
): void {
  const page = toPage(s);
  const { holds, cut } = boxArea(press, { x, y });
  if (!press.shift) s.sel.clear();
  for (const e of s.ents) {
    const pts = sampled(e).map((p): Vec2 => [page(p)[0], page(p)[1]]);
    // With `cut`, one crossed piece between neighbouring samples is enough; without it every
    // sample has to lie inside. The first sample has none before it and is paired with itself.
    const taken = cut ? pts.some((p, i) => cut([pts[i - 1] ?? p, p]).length) : pts.every(holds);
    // `every` holds for an empty list, so without the length check a curve with no samples would
    // be selected.
    if (pts.length && taken) s.sel.add(e.id);
  }
  s.render();
}

export function toggleConstruction(s: EditedSketch) {
  const chosen = s.selEnts().flatMap(id => s.E(id) ?? []);
  if (!chosen.length) return toast('Select sketch curves first');
  s.push();
  for (const e of chosen) {
    if (e.cons) delete e.cons;
    else e.cons = true;
  }
  s.analyze();
  s.render();
}

export function deleteSelected(s: SketchEditor): void {
  if (!s.sel.size) return;
  const gone = s.selEnts();
  const ties = new Set([...s.sel].flatMap(key => (key.startsWith('C:') ? [key.slice(2)] : [])));
  // The end of a curve alone, such as `a|b`, gives neither, and then no undo step is recorded.
  if (gone.length || ties.size) {
    s.push();
    s.replace(gone, []);
    s.cons = s.cons.filter(c => !ties.has(c.id));
    dropClicks(s); // they may hang on what is gone
  }
  s.sel.clear();
  s.hoverKey = null;
  s.analyze();
  s.render();
}
