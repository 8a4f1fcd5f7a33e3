// Storyboards tell how an assembly comes apart and goes together. They move what is shown, never the model.
import { runCommand } from '../../app/shell/run';
import { addDiagnostics, diagnostics } from '../../app/diagnostics';
import { afterBodies } from '../../app/display/bodies';
import { orDesignSteps } from '../../app/document/steps';
import { A } from '../../app/state';
import type { Editor } from '../../app/workspace/types';
import './animation.css';
import { removeBar } from './bar';
import './commands';
import { animStop, playOrPause } from './player';
import { anim } from './services';
import { stopFrames } from './publish';
import { animPoseAt, goHome, poseBodies } from './stage';
import { animBoard } from './state';
import {
  explodeActions,
  needStoryboard,
  newStoryboard,
  showStoryboard,
  storyboardSteps,
} from './storyboards';
import { OPEN_ROWS, storyboardRows } from './tree';

/**
 * The hook in afterBodies stays registered after the workspace is left, so this flag decides
 * whether bodies are posed.
 */
let shown = false;

/**
 * A storyboard has to exist before it can be shown, hence needStoryboard comes first.
 */
function enter(): void {
  shown = true;
  for (const key of OPEN_ROWS) A.expand.add(key);
  needStoryboard();
  showStoryboard();
}

afterBodies.push(() => shown && poseBodies());
addDiagnostics({
  anim: () => ({
    animExplodeActions: explodeActions,
    newStoryboard,
    animBoard,
    animPoseAt,
    createDrawingFromAnimation: () => runCommand('dwg_createanim'),
    makeAnimDrawing: diagnostics.makeAnimDrawing, // of the drawing workspace
  }),
});

export const editor: Editor = {
  enter,
  // The flag falls first, so that bodies rebuilt from here on stay where the model has them.
  exit() {
    shown = false;
    animStop();
    removeBar();
    goHome();
  },
  // The undo steps belong to the design that was replaced, so they are cleared even while another
  // workspace is shown.
  designChanged() {
    animStop();
    storyboardSteps.clear();
    if (!shown) return;
    enter();
    A.dirty = false; // an empty first storyboard is no work to lose
  },
  onKey(event) {
    if (event.key === ' ') playOrPause();
    return event.key === ' ';
  },
  escape() {
    // Read before animStop, which sets it to false; otherwise Escape would be reported as unused.
    const { playing } = A.anim;
    if (playing) animStop();
    // stopFrames stands first because it has to run even when playback was stopped as well.
    return stopFrames() || playing;
  },
  tree: storyboardRows,
  undo: orDesignSteps(storyboardSteps),
  services: { anim },
};
