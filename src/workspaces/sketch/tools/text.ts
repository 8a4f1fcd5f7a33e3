import type { Vec2 } from '../../../base/vec';
import type { SketchEntity } from '../../../engine/sketchcore';
import { openTextDialog, picked, textDialog } from '../dialogs/text';
import { line } from '../shapes';
import { addTool } from './table';

addTool('sktext', {
  dialog: textDialog,
  start(s) {
    if (!s.skDialog) openTextDialog(s);
  },
  place(s) {
    const click = s.clicks[0];
    s.clicks = [];
    s.textPos = click.p;
    s.textSnap = click;
    if (!s.skDialog) openTextDialog(s);
    picked(s);
  },
  preview({ skText, v }) {
    if (!skText) return [];
    return skText.text || skText.path ? [skText] : cross(skText.p, ARM * v.pixelSize());
  },
});

const ARM = 6; // pixels

/** Marks where a text will start that nobody has typed yet. */
function cross([x, y]: Vec2, arm: number): SketchEntity[] {
  return [line([x - arm, y], [x + arm, y]), line([x, y - arm], [x, y + arm])];
}
