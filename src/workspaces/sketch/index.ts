// The sketch editor. Importing it makes its commands known; `startSketcher` puts it into the window.
import { theme } from '../../app/shell/theme';
import { type AppState, addState } from '../../app/state';
import { followZoom } from './display/drawing';
import { gridTick } from './grid';
import { updateLabels } from './labels';
import { Sketcher2 } from './sketcher';
import './sketch.css';
// In the order of the command search
import './tools';
import './modify';
import './project';
import './dialogs/move';
import './dimensions';
import './constraints';
import './commands';

declare module '../../app/state' {
  interface AppState {
    sketcher: Sketcher2;
    /** Whether the view turns onto a sketch that is opened. */
    autoLook: 'Always Orthographic' | 'Always' | 'Never' | string;
  }
}
addState({ autoLook: 'Always Orthographic' });

export function startSketcher(A: AppState): void {
  const s = new Sketcher2(A, A.viewer);
  A.sketcher = s;
  s.setTheme(theme());
  const frame = () => {
    requestAnimationFrame(frame); // first, so that a failure below does not end the loop
    followZoom(s);
    gridTick(s);
    updateLabels(s);
  };
  requestAnimationFrame(frame);
}
