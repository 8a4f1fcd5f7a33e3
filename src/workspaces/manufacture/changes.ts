// Every change of the setups is one step to undo, and marks the design changed.
import { documentSteps } from '../../app/document/steps';
import { A } from '../../app/state';
import { hook } from '../../base/hook';
import type { CamWorkspaceState } from './state';

/** The tree and the toolpaths in the view. */
export const redraw = hook((): void => undefined);

export const { steps: camSteps, change } = documentSteps<CamWorkspaceState>(
  {
    // Nothing below a setup or an operation is changed in place, so toolpaths are shared.
    take: () => ({
      setups: A.cam.setups.map(setup => ({ ...setup, ops: setup.ops.map(op => ({ ...op })) })),
      sel: A.cam.sel,
    }),
    restore: state => void (A.cam = state),
    limit: 50,
  },
  redraw,
);
