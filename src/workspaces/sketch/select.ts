// Clicks and boxes of the select tool.
import { curveAt, pointAt, sampled, toPage } from './snap/hits';
import type { Sketcher2 } from './sketcher';
import type { PointerLike, PointerPress } from './types';

const REACH = 8;

export function clickSelect(s: Sketcher2, x: number, y: number, additive: boolean): void {
  const point = pointAt(s, x, y, REACH);
  const key = point
    ? point.ref.e === 'O'
      ? null
      : `${point.ref.e}|${point.ref.k}`
    : curveAt(s, x, y, REACH)?.id;
  if (!additive) s.sel.clear();
  if (key && !s.sel.delete(key)) s.sel.add(key);
  s.render();
}

const box = () => document.getElementById('selbox');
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
  const inside = (p: ArrayLike<number>) => {
    const [px, py] = page(p);
    return (px - x) * (px - press.x) <= 0 && (py - y) * (py - press.y) <= 0;
  };
  if (!press.shift) s.sel.clear();
  for (const e of s.ents) {
    const pts = sampled(e);
    if (pts.length && (x >= press.x ? pts.every(inside) : pts.some(inside))) s.sel.add(e.id);
  }
  s.render();
}
