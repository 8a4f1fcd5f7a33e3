// Clicks and boxes of the select tool.
import { keyAt, sampled, toPage } from './snap/hits';
import type { Sketcher2 } from './sketcher';
import type { PointerLike, PointerPress } from './types';

export function clickSelect(s: Sketcher2, x: number, y: number, additive: boolean): void {
  const key = keyAt(s, x, y);
  if (!additive) s.sel.clear();
  if (key && !key.startsWith('O|') && !s.sel.delete(key)) s.sel.add(key);
  s.render();
}

const box = () => globalThis.document?.getElementById('selbox');
export const hideBox = (): void => box()?.removeAttribute('style');

export function drawBox(s: Sketcher2, press: PointerPress, { clientX: x, clientY: y }: PointerLike): void {
  const element = box();
  if (!element) return;
  const room = s.v.container.getBoundingClientRect();
  const [left, top] = [Math.min(x, press.x) - room.left, Math.min(y, press.y) - room.top];
  const size = `width:${Math.abs(x - press.x)}px;height:${Math.abs(y - press.y)}px`;
  element.style.cssText = `display:block;left:${left}px;top:${top}px;${size}`;
  element.classList.toggle('crossing', x < press.x);
}

/** Drawn to the right it takes what lies inside, to the left also what it touches. */
export function finishBox(s: Sketcher2, press: PointerPress, { clientX: x, clientY: y }: PointerLike): void {
  const page = toPage(s);
  const lo = [Math.min(x, press.x), Math.min(y, press.y)];
  const hi = [Math.max(x, press.x), Math.max(y, press.y)];
  const inside = (p: number[]) => p[0] >= lo[0] && p[0] <= hi[0] && p[1] >= lo[1] && p[1] <= hi[1];
  if (!press.shift) s.sel.clear();
  for (const e of s.ents) {
    const pts = sampled(e).map(page);
    const touched = () => pts.some((p, i) => inside(p) || (i > 0 && crosses(pts[i - 1], p, lo, hi)));
    if (pts.length && (x >= press.x ? pts.every(inside) : touched())) s.sel.add(e.id);
  }
  s.render();
}

/** Whether some of the segment a-b lies in the box. */
function crosses(a: number[], b: number[], lo: number[], hi: number[]): boolean {
  let from = 0;
  let to = 1;
  for (const k of [0, 1]) {
    const d = b[k] - a[k];
    const ends = d
      ? [(lo[k] - a[k]) / d, (hi[k] - a[k]) / d]
      : a[k] < lo[k] || a[k] > hi[k]
        ? [2, 2]
        : [0, 1];
    from = Math.max(from, Math.min(...ends));
    to = Math.min(to, Math.max(...ends));
  }
  return from <= to;
}
