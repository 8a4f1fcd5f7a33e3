// The select tool: what a press takes hold of, and how that follows the pointer.
import type { Vec2 } from '../../base/vec';
import { add, sub } from '../../base/vec2';
import { dimensionLine, ordinateTip, placeDimension } from '../../engine/drawing/compose/dimensions';
import { dimAt, markAt, noteAt } from '../../engine/drawing/picking';
import type { DrawingUI } from './board';
import { bringView } from './tools/views';

/** Takes the pointer's place on the sheet. */
export type Drag = (q: Vec2) => void;

/** Selects what is under the press; null when that is nothing that moves. */
export function grab(ui: DrawingUI, start: Vec2): Drag | null {
  const { sheet } = ui;
  const dim = dimAt(sheet, start);
  const [mark, note, view] = [markAt(sheet, start), noteAt(sheet, start), sheet.viewAt(start)];
  ui.select((dim ?? mark ?? note ?? view)?.id ?? null);
  const along =
    (from: Vec2, put: Drag): Drag =>
    q =>
      put(add(from, sub(q, start)));
  if (dim) {
    const v = sheet.view(dim.view)!;
    const line = dim.kind === 'linear' || dim.kind === 'aligned' ? dimensionLine(sheet, v, dim) : [start];
    const from = dim.kind === 'ordinate' ? ordinateTip(sheet, v, dim) : line[0];
    return along(from, q => placeDimension(sheet, v, dim, q));
  }
  if (mark) return null;
  if (note) return along([note.x, note.y], ([x, y]) => Object.assign(note, { x, y }));
  return view ? along([view.x, view.y], q => bringView(ui, view, q)) : null;
}
