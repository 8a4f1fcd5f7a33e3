// Drawings of the model: sheets with views, dimensions and notes. Here they join the window.
import { closeCommand } from '../../app/commands/dialog/open';
import { runCommand } from '../../app/shell/run';
import { A } from '../../app/state';
import { showWorkspace } from '../../app/workspace/switch';
import type { Editor } from '../../app/workspace/types';
import { menuOpen } from '../../ui/menu';
import { toast } from '../../ui/messages';
import './commands';
import './drawing.css';
import './globals';
import { drawingRows, OPEN_ROWS } from './menus';
import { designUnit, drawingOfDesign } from './model';
import { drawing } from './services';
import { addDrawing, drawSheet, fitSheet, openDrawing, ui } from './session';
import { showDrawing } from './state';
import { Surface } from './surface';

/** Made when the first drawing is shown. */
let surface: Surface | null = null;

showDrawing.fill(openDrawing);
drawSheet.fill(all => surface?.draw(all));
fitSheet.fill(() => surface?.fit());

/** What is under way ends first, so that it is neither half kept nor lost. */
function finish(): void {
  surface?.release();
  closeCommand(false);
}

function travel(way: 'undo' | 'redo'): boolean {
  finish();
  return ui.travel(way);
}

export const editor: Editor = {
  open: () => runCommand('dwg_create'),
  addEmpty: () => addDrawing(drawingOfDesign({ standard: 'ASME', units: designUnit() })),
  enter() {
    surface ??= new Surface();
    surface.root.hidden = false;
    for (const key of OPEN_ROWS) A.expand.add(key);
  },
  exit() {
    finish();
    surface!.root.hidden = true;
    ui.shown = false;
    A.drawing = null;
  },
  designChanged() {
    ui.engine.setModel([]);
    if (A.workspace === 'drawing') showWorkspace('design');
  },
  onKey({ key }) {
    if (menuOpen()) return false;
    if (key === 'Escape' || (key === 'Enter' && ui.tool === 'projview')) ui.escape();
    else if (key === 'Delete' || key === 'Backspace') ui.deleteSelected();
    else if (key === 'F6') fitSheet();
    else return false;
    return true;
  },
  toolWaits: () => ui.tool !== 'select',
  hidesModel: () => true,
  fit() {
    fitSheet();
    return true;
  },
  tree() {
    if (!ui.shown) return null;
    // The tree is asked for after every rebuild.
    if (ui.readModel()) drawSheet(true);
    return drawingRows();
  },
  undo: {
    ready: () => ui.shown,
    undo: () => travel('undo'),
    redo: () => travel('redo') || toast('Nothing to redo'),
    steps: () => ui.steps(),
  },
  services: { drawing },
};
