// Clicks and boxes of the select tool.
import { boxArea } from '../../app/selection/area';
import type { Vec2 } from '../../base/vec';
import { keyAt, sampled, toPage } from './snap/hits';
import type { Sketcher2 } from './sketcher';
import type { PointerLike, PointerPress } from './types';

export function clickSelect(s: Sketcher2, x: number, y: number, additive: boolean): void {
  const key = keyAt(s, x, y);
  if (!additive) s.sel.clear();
  if (key && !key.startsWith('O|') && !s.sel.delete(key)) s.sel.add(key);
  s.render();
}

export function finishBox(s: Sketcher2, press: PointerPress, { clientX: x, clientY: y }: PointerLike): void {
  const page = toPage(s);
  const { holds, cut } = boxArea(press, { x, y });
  if (!press.shift) s.sel.clear();
  for (const e of s.ents) {
    const pts = sampled(e).map((p): Vec2 => [page(p)[0], page(p)[1]]);
    const taken = cut ? pts.some((p, i) => cut([pts[i - 1] ?? p, p]).length) : pts.every(holds);
    if (pts.length && taken) s.sel.add(e.id);
  }
  s.render();
}
