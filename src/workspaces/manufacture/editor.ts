// From the part to a program for the machine: setups, their operations, and the toolpaths in the view.
import { afterBodies } from '../../app/display/bodies';
import { drawBrowser } from '../../app/document/hooks';
import { orSay } from '../../app/document/say';
import { orDesignSteps } from '../../app/document/steps';
import { runCommand } from '../../app/shell/run';
import { A } from '../../app/state';
import { whileIn } from '../../app/workspace/switch';
import type { Editor } from '../../app/workspace/types';
import type { CamSetup } from '../../engine/cam/types';
import { toast } from '../../ui/messages';
import { camSteps, redraw } from './changes';
import './commands';
import { camClear, drawSetup } from './display';
import './globals';
import { camCtx, generated, isStale, needsWork, wasStopped } from './generation';
import './manufacture.css';
import { cam } from './services';
import { watchStock } from './parts';
import { camSetup, opSelected, opsInScope, select } from './state';
import { deleteOp, forgetRows, setupRows } from './tree';

let shown = false;
/** The bodies that the toolpaths were last held against: a dialog rebuilds the model with every key. */
let drawnFor: unknown[] = [];

function markStale(setup: CamSetup): void {
  const ctx = camCtx(setup);
  if (ctx.bodies.length) for (const op of setup.ops) op.dirty = isStale(op, ctx);
}

/** Draws what is up to date at once, and the rest when it has been generated. */
async function displayToolpaths(): Promise<void> {
  const setup = camSetup();
  camClear();
  if (!shown || !setup) return;
  for (const one of A.cam.setups) {
    watchStock(one);
    markStale(one);
  }
  const [ctx, ops] = [camCtx(setup), opsInScope(false)];
  if (!ctx.bodies.length) return;
  drawSetup(
    ctx,
    ops.filter(op => !op.dirty),
  );
  const late = ops.filter(op => needsWork(op, ctx) && !wasStopped(op, ctx));
  if (late.length && (await generated(setup, late))) redraw();
}

redraw.fill(() => {
  void orSay(displayToolpaths());
  drawBrowser();
});

afterBodies.push(() => {
  const now = A.viewer.bodies.flatMap(({ shape, visible }) => [shape, visible]);
  if (!shown || (now.length === drawnFor.length && now.every((one, i) => one === drawnFor[i]))) return;
  drawnFor = now;
  redraw();
});

function enter(): void {
  shown = true;
  if (!A.cam.sel) select(A.cam.setups[0]);
  redraw();
  whileIn('manufacture', 60, () => {
    if (A.cam.setups.length || A.cmd) return;
    if (A.result.bodies.length) runCommand('mfg_setup');
    else toast('Make a body in the Design workspace first');
  });
}

export const editor: Editor = {
  enter,
  exit() {
    [shown, drawnFor] = [false, []];
    camClear();
  },
  designChanged() {
    camSteps.clear();
    forgetRows();
    camClear();
    drawnFor = [null];
    if (shown) whileIn('manufacture', 0, enter); // once its bodies are built
  },
  remove() {
    const op = opSelected();
    if (op) deleteOp(camSetup()!, op);
  },
  tree: setupRows,
  undo: orDesignSteps(camSteps),
  services: { cam },
};
