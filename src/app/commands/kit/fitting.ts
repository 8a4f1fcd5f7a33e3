// Dialogs that take a size from what was picked, and then leave it to the user.
import { A } from '../../state';

/** Runs `resize` when `pick` names another pick than the last time, and shows what it has changed. */
export function fitOnce(values: { _sizedFor: string }, pick: string, resize: () => void): void {
  if (values._sizedFor === pick) return;
  values._sizedFor = pick;
  resize();
  queueMicrotask(() => A.cmd?.redraw());
}
