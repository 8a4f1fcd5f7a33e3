// One design holds the data of every workspace; the window shows one of them at a time.
import { hook } from '../../base/hook';
import { crumb } from '../../ui/errlog';
import { toastWhile } from '../../ui/messages';
import { closeCommand } from '../commands/dialog/open';
import { refreshOverlay } from '../display/overlay';
import { drawBrowser } from '../document/hooks';
import { setTabs } from '../shell/toolbar/toolbar';
import { A } from '../state';
import { withEditor } from './editors';
import { currentWorkspace, EDITORS, MANIFESTS, tabChanged, workspaceShown } from './table';

/** Turns the lights of rendered pictures on or off. */
export const applyScene = hook((): void => undefined);

let visits = 0;
let requests = 0;

/** Runs later, unless the window has left the workspace by then. */
export function whileIn(id: string, ms: number, run: () => void): void {
  const visit = visits;
  setTimeout(() => {
    if (visit === visits && currentWorkspace() === id) run();
  }, ms);
}

/** Switches at once when the workspace's editor is loaded, else as soon as it is. */
export async function setWorkspace(id: string): Promise<void> {
  crumb(`workspace ${id}`);
  const request = ++requests;
  if (refused(id)) return;
  if (id === 'design') return showWorkspace(id);
  if (!MANIFESTS.has(id)) throw new Error(`There is no workspace ${id}`);
  await withEditor(id, editor => {
    if (request !== requests) return; // the user went on while it loaded
    if (editor.open) editor.open();
    else showWorkspace(id);
  });
}

/** For an editor that shows itself. */
export function showWorkspace(id: string): void {
  if (refused(id)) return;
  if (A.mode === 'pickPlane') A.sketcher.cancelPlanePick();
  const from = currentWorkspace();
  if (from !== id) EDITORS.get(from)?.exit?.();
  for (const tell of tabChanged) tell();
  visits++;
  A.workspace = id;
  for (const tell of workspaceShown) tell();
  document.body.dataset.workspace = id;
  closeCommand(false);
  A.selection = [];
  refreshOverlay();
  applyScene();
  setTabs('model');
  drawBrowser();
  EDITORS.get(id)?.enter?.();
}

function refused(id: string): boolean {
  const now = A.mode;
  const mode = id === 'design' ? undefined : MANIFESTS.get(now)?.mode;
  const reason = now === 'sketch' ? 'Finish the sketch first' : mode?.finishFirst;
  if (reason) toastWhile(() => A.mode === now, reason);
  return !!reason;
}
