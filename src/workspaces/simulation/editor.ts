// Studies are set up on the model's faces, solved on voxel meshes in a worker, and shown on the model.
import { addDiagnostics } from '../../app/diagnostics';
import { exitFlatPattern } from '../../app/sheet-metal/flat-pattern';
import { afterBodies } from '../../app/display/bodies';
import { orDesignSteps } from '../../app/document/steps';
import { runCommand } from '../../app/shell/run';
import { A } from '../../app/state';
import { whileIn } from '../../app/workspace/switch';
import type { Editor } from '../../app/workspace/types';
import * as FEM from '../../engine/fem';
import * as GEN from '../../engine/generative';
import { toast } from '../../ui/messages';
import './commands/results';
import './commands/study';
import './commands/supports';
import { forgetAside } from './results/aside';
import { isProbing, probeOff } from './results/probe';
import { sim } from './services';
import './simulation.css';
import { simSolve } from './solve';
import { openStage, stage } from './stage';
import { simResults, simStudy } from './state';
import { settleResults, newStudy, studySteps } from './studies';
import { OPEN_ROWS, studyRows } from './tree';
import { drawScene, setupTab, showResults, showSetup } from './view';
import { NOT_GENERATED } from './windows';

import.meta.glob(['./kinds/*.ts', '!./kinds/*.test.ts'], { eager: true });

addDiagnostics({
  sim: () => ({ FEM, study: simStudy, solve: simSolve, show: showResults, newStudy }),
  gen: () => GEN,
});

/** A script that has entered has made its own study by then. */
const FIRST_STUDY_MS = 60;

function enter(): void {
  if (A.flatPattern) {
    exitFlatPattern();
    toast('The flat pattern is closed, because studies take the folded part');
  }
  openStage();
  for (const key of OPEN_ROWS) A.expand.add(key);
  A.sim.sel = simStudy()?.id ?? null;
  showSetup();
  whileIn('simulation', FIRST_STUDY_MS, () => {
    if (simStudy() || A.cmd) return;
    if (A.result.bodies.length) runCommand('sim_newstudy');
    else toast('Make a body in the Design workspace first');
  });
}

afterBodies.push(() => {
  // What a preview or a drag shows may not stay.
  if (!A.cmd?.preview && !A.dragging) settleResults();
  if (stage.open) drawScene();
});

export const editor: Editor = {
  enter,
  exit() {
    stage.open = A.sim.showing = false;
    drawScene();
  },
  designChanged() {
    studySteps.clear();
    forgetAside();
    if (stage.open) enter();
  },
  refuseTab(tab) {
    if (tab === setupTab() || simResults()) return undefined;
    return tab === 'EXPLORE' ? NOT_GENERATED : 'Solve the study to see results';
  },
  onTab: tab => (tab === setupTab() ? showSetup() : showResults()),
  escape() {
    if (!isProbing()) return false;
    probeOff();
    return true;
  },
  tree: studyRows,
  undo: orDesignSteps(studySteps),
  services: { sim },
};
