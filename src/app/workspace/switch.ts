// One design holds the data of every workspace; the window shows one of them at a time.
import { hook } from '../../base/hook';
import { crumb } from '../../ui/errlog';
import { toast } from '../../ui/messages';
import { closeCommand } from '../commands/dialog/open';
import { CMDS } from '../commands/table';
import { refreshOverlay } from '../display/overlay';
import { drawBrowser } from '../document/hooks';
import { A } from '../state';
import { soon } from '../shell/run';
import { setSwitcher, setTabs } from '../shell/toolbar/toolbar';

export interface Workspace {
  /** On the switcher. */
  label: string;
  /** In the workspace menu, with its picture. */
  name: string;
  icon: string;
  /** False while the workspace has not been built. */
  exists?(): boolean;
  enter?(): void;
  exit?(): void;
  /** Shows the view of a toolbar tab. */
  onTab?(tab: string): void;
  /** Sees the keys before the window does; true for those it took. */
  onKey?(event: KeyboardEvent): boolean;
}

const later = () => false;
export const WORKSPACES: Record<string, Workspace> = {
  design: { label: 'DESIGN', name: 'Design', icon: 'design' },
  render: {
    label: 'RENDER',
    name: 'Render',
    icon: 'render',
    exists: () => CMDS.has('render'),
    enter() {
      toast('Render workspace — Scene Settings sets the lighting, Render saves an image');
      whileIn('render', 250, () => A.viewer.fit());
    },
  },
  animation: { label: 'ANIMATION', name: 'Animation', icon: 'animation', exists: later },
  electronics: { label: 'ELECTRONICS', name: 'Electronics', icon: 'el_board', exists: later },
  panel: { label: 'PANEL', name: 'Panel', icon: 'grid4', exists: later },
  controls: { label: 'CONTROLS', name: 'Control Panel', icon: 'ct_sheet', exists: later },
  simulation: { label: 'SIMULATION', name: 'Simulation', icon: 'simulation', exists: later },
  manufacture: { label: 'MANUFACTURE', name: 'Manufacture', icon: 'mfg_setup', exists: later },
  drafting: { label: '2D DRAFTING', name: '2D Drafting (DWG)', icon: 'df_pline', exists: later },
  drawing: { label: 'DRAWING', name: 'Drawing', icon: 'drawing', exists: later },
};

/** An editor brings what happens when its workspace is entered and left. */
export function addWorkspace(id: string, steps: Pick<Workspace, 'enter' | 'exit' | 'onTab' | 'onKey'>): void {
  Object.assign(WORKSPACES[id], { exists: undefined }, steps);
}
export const workspaceExists = (id: string): boolean => WORKSPACES[id]?.exists?.() ?? true;

/** Panels that speak of the workspace draw themselves again. */
export const onWorkspaceChange = hook((): void => undefined);
/** Turns the lights of rendered pictures on or off. */
export const applyScene = hook((): void => undefined);
export const createDrawing = hook(() => soon('Drawing'));

export const currentWorkspace = (): string => A.workspace ?? 'design';

/** Runs later, unless the window has left the workspace by then. */
export function whileIn(id: string, ms: number, run: () => void): void {
  const visit = visits;
  setTimeout(() => {
    if (visit === visits && currentWorkspace() === id) run();
  }, ms);
}
let visits = 0;

export function setWorkspace(id: string) {
  crumb(`workspace ${id}`);
  setTimeout(markPage, 0, id);
  setTimeout(onWorkspaceChange, 50);
  const refusal = refuse(id);
  if (refusal) return toast(refusal);
  if (!workspaceExists(id)) return soon(WORKSPACES[id].name);
  if (id === 'drawing') return createDrawing();
  if (A.mode === 'pickPlane') A.sketcher.cancelPlanePick();
  const from = currentWorkspace();
  if (from === 'drawing' || from !== id) WORKSPACES[from]?.exit?.();
  visits++;
  A.workspace = id;
  markPage(id);
  const next = WORKSPACES[id];
  setSwitcher(next?.label ?? 'DESIGN');
  closeCommand(false);
  A.selection = [];
  refreshOverlay();
  applyScene();
  setTabs('model');
  drawBrowser();
  next?.enter?.();
}

function refuse(id: string): string {
  if (A.mode === 'sketch') return 'Finish the sketch first';
  return A.mode === 'form' && id !== 'design' ? 'Finish the form first' : '';
}

function markPage(requested: string): void {
  document.body.dataset.workspace = A.workspace ?? requested;
}
