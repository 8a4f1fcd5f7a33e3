// What the flat editors that lie over the 3D view do alike with the pointer.
import type { Vec2 } from '../base/vec';

/** Where the pointer is, in pixels from the element's upper left corner. */
export function pixelIn(
  element: Element,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
): Vec2 {
  const { left, top } = element.getBoundingClientRect();
  return [clientX - left, clientY - top];
}

/** The factor on a sheet's scale: above 1 for a wheel turned away from the user. */
export const wheelZoom = (deltaY: number): number => Math.exp(-0.0015 * deltaY);

/** The 3D view lies beneath the element and must hear nothing of its presses, nor of the events `also`. */
export function keepFromModel(element: Element, ...also: string[]): void {
  for (const type of ['pointerdown', 'dblclick', 'wheel', 'contextmenu', ...also])
    element.addEventListener(type, event => event.stopPropagation());
}
