// Every change of the setups is one step to undo, and marks the design changed.
import { markChanged } from '../../app/document/title';
import { A } from '../../app/state';
import { hook } from '../../base/hook';
import { UndoStack } from '../../base/undo-stack';
import type { CamWorkspaceState } from './state';

/** The tree and the toolpaths in the view. */
export const redraw = hook((): void => undefined);

export const camSteps = new UndoStack<CamWorkspaceState>({
  // Nothing below a setup or an operation is changed in place, so toolpaths are shared.
  take: () => ({
    setups: A.cam.setups.map(setup => ({ ...setup, ops: setup.ops.map(op => ({ ...op })) })),
    sel: A.cam.sel,
  }),
  restore(state) {
    A.cam = state;
    markChanged();
    redraw();
  },
  limit: 50,
});

export function change(edit: () => void): void {
  camSteps.push();
  edit();
  markChanged();
  redraw();
}
