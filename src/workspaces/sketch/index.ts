// The sketch editor. Importing it makes its commands known; `startSketcher` puts it into the window.
import type { AppState } from '../../app/state';
import { Sketcher2 } from './sketcher';

export function startSketcher(A: AppState): void {
  A.sketcher = new Sketcher2(A, A.viewer);
}
export { Sketcher2 };
