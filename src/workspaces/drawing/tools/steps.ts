// The clicks that many tools ask for. A wrong one is answered with what to click instead, and asked for again.
import type { Vec2 } from '../../../base/vec';
import { COLORS, Pen } from '../../../engine/drawing/compose/pen';
import type { PickedLine } from '../../../engine/drawing/constructions';
import type { SnapPoint } from '../../../engine/drawing/sheet';
import type { DrawingView } from '../../../engine/drawing/types';
import { toast } from '../../../ui/messages';
import type { Click, Clicks, DrawingUI, Preview, Step } from '../board';

/** `take` answers what the click gives, or the words for a wrong one. */
export function* until<T extends object>(step: Step, take: (click: Click) => T | string): Clicks<T> {
  for (;;) {
    const got = take(yield step);
    if (typeof got !== 'string') return got;
    if (got) toast(got);
  }
}

export interface OnView {
  view: DrawingView;
  /** In the view. */
  at: Vec2;
  /** On the sheet. */
  p: Vec2;
}

export const onView = (ui: DrawingUI, wrong: string, step: Step = {}): Clicks<OnView> =>
  until(step, ({ q, snap }) => {
    const view = ui.sheet.viewAt(q);
    return snap ?? (view ? { view, at: ui.sheet.fromSheet(view, q), p: q } : wrong);
  });

export const SAME_VIEW = 'Stay on the same view';

/** With `view`, a point of that one. */
export const snapped = (
  ui: DrawingUI,
  wrong: string,
  view?: DrawingView,
  step: Step = {},
): Clicks<SnapPoint> =>
  until(
    { ...step, snap: view ?? true },
    ({ q, snap }) => snap ?? (ui.pointAt(q, true).snap ? SAME_VIEW : wrong),
  );

export function hitAt(ui: DrawingUI, q: Vec2) {
  const view = ui.sheet.viewAt(q);
  const hit = view && ui.sheet.segmentAt(view, q, ui.reach);
  return hit ? { ...hit, view, at: ui.sheet.fromSheet(view, q) } : undefined;
}

export function lineAt(ui: DrawingUI, q: Vec2): (PickedLine & { view: DrawingView }) | undefined {
  const hit = hitAt(ui, q);
  return hit?.ends && { ends: hit.ends, at: hit.at, view: hit.view };
}

export function sketched(color: string, draw: (pen: Pen) => void): Preview {
  const pen = new Pen([], color, 'Dimensions');
  draw(pen);
  return { prims: pen.prims };
}

/** A line from a point to the pointer. */
export const rubberBand =
  (from: Vec2, color = COLORS.dim, dash?: number[]) =>
  ({ q, snap }: Click): Preview =>
    sketched(color, pen => pen.line([from, snap?.p ?? q], 0.25, dash));

/** Shows which line has been picked. */
export const marked =
  (ui: DrawingUI, { view, ends }: PickedLine & { view: DrawingView }) =>
  (): Preview =>
    sketched(COLORS.sel, pen =>
      pen.line(
        ends.map(p => ui.sheet.toSheet(view, p)),
        0.7,
      ),
    );

/** For what a question or a file brings later: it counts only while the same drawing is still shown. */
export function whenAnswered<T>(
  ui: DrawingUI,
  answer: Promise<T | null | undefined>,
  use: (value: T) => void,
): void {
  const { d } = ui;
  void answer.then(value => value != null && ui.shown && ui.d === d && use(value));
}
