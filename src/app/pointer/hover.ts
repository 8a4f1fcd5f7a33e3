// What lies under the resting pointer. Looking is the dearest thing that a move can start, so it
// happens once a frame, at the newest place.
import { refreshOverlay } from '../display/overlay';
import { currentFilter } from '../selection/filter';
import { sameItem } from '../selection/same-item';
import type { SelectionItem } from '../selection/types';
import { updateHoverInfo } from '../shell/info';
import { A } from '../state';
import { curveAt, datumOrPart, lineAt, profileAt } from './fields';
import { itemAt } from './pick';

let waiting: [x: number, y: number] | null = null;
let asked = false;

export function hoverSoon(x: number, y: number): void {
  waiting = [x, y];
  if (asked) return;
  asked = true;
  requestAnimationFrame(() => {
    asked = false;
    if (waiting) hoverAt(...waiting);
    waiting = null;
  });
}

export const dropHover = (): void => {
  waiting = null;
};

export function hoverAt(x: number, y: number): void {
  if (A.mode === 'pickPlane') A.sketcher.hoverPlane(x, y);
  // A click may have opened a sketch since the pointer moved.
  else if (A.mode !== 'sketch') setHover(under(x, y));
}

function under(x: number, y: number): SelectionItem | null {
  const filter = currentFilter();
  if (filter.profiles) return profileAt(x, y);
  if (filter.curves) return filter.faces ? null : curveAt(x, y);
  const field = A.cmd?.activeField;
  const line = field?.sketchLines && lineAt(x, y);
  if (line) return line;
  if (field && (filter.planes || filter.axes || filter.cpoints)) return datumOrPart({ x, y, filter, field });
  return itemAt(x, y, filter);
}

export function setHover(item: SelectionItem | null): void {
  const before = A.hover;
  A.hover = item;
  if (item && before ? !sameItem(item, before) : item !== before) refreshOverlay();
  updateHoverInfo(item);
}
