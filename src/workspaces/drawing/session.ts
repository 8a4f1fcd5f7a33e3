// The one board of the window, and how a drawing comes onto it.
import { openCommand } from '../../app/commands/dialog/open';
import { drawBrowser, showUndoSteps } from '../../app/document/hooks';
import { markChanged } from '../../app/document/title';
import { markTool } from '../../app/shell/toolbar/toolbar';
import { A } from '../../app/state';
import { showWorkspace, whileIn } from '../../app/workspace/switch';
import { hook } from '../../base/hook';
import type { Drawing } from '../../engine/drawing/types';
import { DrawingUI } from './board';
import { drawingBodies, flatData, leftOut, parts, tableOf } from './model';
import { TOOLS } from './tools/table';

/** The surface fills them when it is first shown. */
export const drawSheet = hook((_all: boolean): void => undefined);
export const fitSheet = hook((): void => undefined);

export const ui: DrawingUI = new DrawingUI(
  {
    bodies: drawingBodies,
    hidden: leftOut,
    flat: flatData,
    parts,
    table: tableOf,
    changed: markChanged,
    draw: drawSheet,
    toolChanged: () => markTool(`dwg_${ui.tool}`),
  },
  TOOLS,
);

/** The sheet is to be seen before the dialog comes. */
const DIALOG_MS = 50;

/** False when the window could not be had. */
export function openDrawing(d: Drawing, startBase = false): boolean {
  showWorkspace('drawing');
  if (A.workspace !== 'drawing') return false;
  A.drawing = d;
  ui.show(d);
  drawBrowser();
  showUndoSteps();
  fitSheet();
  if (startBase && !d.views.length) whileIn('drawing', DIALOG_MS, () => openCommand('dwg_baseview'));
  return true;
}

export function addDrawing(d: Drawing, startBase = false): boolean {
  if (!openDrawing(d, startBase)) return false;
  A.drawings.push(d);
  markChanged();
  return true;
}

/** The drawing that was shown last, else the newest. */
export const lastDrawing = (): Drawing | undefined =>
  A.drawings.find(d => d === ui.sheet?.d) ?? A.drawings.at(-1);

/** For the commands that work on a drawing: away from the drawings they open the last one. */
export const onDrawing = {
  refusal: () =>
    ui.shown || lastDrawing()
      ? null
      : 'Create or open a drawing first (Design workspace › File › New Drawing)',
  prepare() {
    if (!ui.shown) openDrawing(lastDrawing()!);
  },
};
