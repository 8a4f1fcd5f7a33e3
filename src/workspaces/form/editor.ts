// The form editor as the window sees it.
import { addDiagnostics } from '../../app/diagnostics';
import { closeCommand } from '../../app/commands';
import { displayBodies } from '../../app/display/bodies';
import { drawBrowser } from '../../app/document/hooks';
import { markChanged } from '../../app/document/title';
import { hideUsed } from '../../app/document/undo';
import { keyPlace } from '../../app/shell/keys/keymap';
import { A } from '../../app/state';
import type { Editor } from '../../app/workspace/types';
import * as form from '../../engine/form';
import './commands/actions';
import './commands/edit-form';
import './commands/from-model';
import './commands/previews';
import './commands/primitives';
import './commands/symmetry';
import type { DisplayMode } from './display';
import {
  catchUpPreview,
  type FormFeature,
  formEnter,
  formFinish,
  formUI,
  leaveForm,
  renderFormDialogSel,
} from './mode';

// Connects the window's keys, Escape, deletion and undo to formUI. The command files are imported
// for their effect: loading them registers the dialogs. Undo and redo both pass through `travel`,
// which deals with an open preview before it steps.
addDiagnostics({ form, formUI: () => formUI, formEnter, formFinish });

const DISPLAY_KEYS: Record<string, DisplayMode> = { 1: 'box', 2: 'frame', 3: 'smooth' };

/** Edit Form stays open, and its pending move is the newest step. Other previews are dropped. */
function travel(step: () => void): void {
  catchUpPreview();
  if (A.cmdId === 'fm_edit') formUI.keepMoves();
  else if (formUI.base) return void closeCommand(false);
  const before = formUI.cage;
  step();
  // Compared by identity, so a step that leaves the same cage in place marks no change and redraws
  // no bodies.
  if (formUI.cage !== before) {
    markChanged();
    // Takes the wrapped bodies from before and after the step, so undoing a conversion can be told
    // from redoing it.
    hideUsed('bodies', before.wraps ?? [], formUI.cage.wraps ?? []);
    displayBodies();
    drawBrowser();
  }
  renderFormDialogSel();
}

export const editor: Editor = {
  edit: record => formEnter(record as FormFeature),
  designChanged: leaveForm,
  pointer: () => formUI,
  // True tells the caller that the key was used; other keys give false.
  onKey(event) {
    const mode = event.altKey && DISPLAY_KEYS[keyPlace(event)];
    if (mode) formUI.setDisplay(mode);
    return !!mode;
  },
  // The first press clears a selection; with nothing selected it finishes the form.
  escape() {
    if (formUI.sel.length) formUI.select([]);
    else formFinish();
    return true;
  },
  // Does nothing during a preview.
  remove() {
    if (!formUI.base) formUI.deleteSelected();
  },
  undo: {
    undo: () => travel(() => formUI.undo()),
    redo: () => travel(() => formUI.redo()),
    // An open preview counts as one more step to undo: 3 in the history show as 4.
    steps: () => [formUI.history.length + (formUI.base ? 1 : 0), formUI.future.length],
  },
};
