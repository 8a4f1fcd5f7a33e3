import type { Vec2 } from '../../../base/vec';
import type { SketchEntity } from '../../../engine/sketchcore';
import { newText, openTextDialog, startText, textDialog } from '../dialogs/text';
import { dropClicks } from '../new-shape';
import { line } from '../shapes';
import { addTool } from './table';

addTool('sktext', {
  dialog: textDialog,
  start(s) {
    if (!s.skDialog) openTextDialog(s);
  },
  place(s) {
    const [click] = s.clicks;
    dropClicks(s);
    startText(s, click);
  },
  preview({ v }) {
    const { made } = newText();
    if (!made) return [];
    return made.text || made.path ? [made] : cross(made.p, ARM * v.pixelSize());
  },
});

const ARM = 6; // pixels

/** Marks where a text will start that nobody has typed yet. */
function cross([x, y]: Vec2, arm: number): SketchEntity[] {
  return [line([x - arm, y], [x + arm, y]), line([x, y - arm], [x, y + arm])];
}
