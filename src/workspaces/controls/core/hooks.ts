// Where the folders of the workspace join the editor and the run. Each pushes its own function.
import { hook } from '../../../base/hook';
import type { ControlProject } from '../../../engine/controls';
import type { WiringIssue } from '../../../engine/panel';
import type { PlcSimSession } from '../../../engine/controls/session';

export const on = {
  /** After every redraw: panels over the sheet show, hide and fill themselves. */
  rendered: [] as (() => void)[],
  /**
   * Whatever the pointer holds down or drags is let go: it was cancelled or lost, the window lost the focus,
   * another sheet is shown, or the run is about to stop. Also called when nothing is held.
   */
  letGo: [] as (() => void)[],
  /** The workspace is left. */
  left: [] as (() => void)[],
  /** New or Open; the run has stopped by then. */
  designChanged: [] as (() => void)[],
  /** Copies what takes no undo step from the present project into the one that undo or redo brings back. */
  carryOver: [] as ((now: ControlProject, restored: ControlProject) => void)[],
  /** Design problems for the tree, besides those of the ladder analysis. */
  problems: [] as ((project: ControlProject) => WiringIssue[])[],

  /** Before each scan, in this order. A start and a reset make a new `sim.st`: key your own state by it. */
  readInputs: [] as ((sim: PlcSimSession) => void)[],
  stepMachines: [] as ((sim: PlcSimSession, dtMs: number) => void)[],
  /** After every tick of a run, paused or not. */
  ticked: [] as (() => void)[],
  /** A run has started, was reset, or has stopped. */
  simChanged: [] as (() => void)[],
};

export function tell<Args extends unknown[]>(list: ((...args: Args) => void)[], ...args: Args): void {
  for (const listener of list) listener(...args);
}

/** Whether a real controller is connected, for the tree's mode card. */
export const isLinked = hook((): boolean => false);
