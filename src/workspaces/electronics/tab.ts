// The three tabs: the schematic and the flat board are the editor's, the third shows the design.
import { closeCommand } from '../../app/commands/dialog/open';
import { drawBrowser } from '../../app/document/hooks';
import { openTab } from '../../app/shell/toolbar/toolbar';
import { A } from '../../app/state';
import { showWorkspace } from '../../app/workspace/switch';
import { syncBoard } from '../../engine/elec/sync';
import { toast } from '../../ui/messages';
import { elecSurface, hideSurface, ui } from './edits';
import { isSolidBehind, pushBoard } from './push';
import type { Mode } from './sheet/tools';
import { showSheet } from './sheet/ui';
import { type ElecTab, elecTab, sheetShown } from './state';

/** Enters the workspace if need be. False when the window cannot leave what it is doing. */
export function elecSwitchTab(tab: ElecTab): boolean {
  if (A.workspace === 'electronics') openTab('electronics', tab);
  else {
    A.tabs.electronics = tab;
    showWorkspace('electronics');
  }
  return A.workspace === 'electronics';
}

/** Leaves view and selection alone when the tab is on show already. */
export const onTab = (tab: ElecTab): boolean =>
  (A.workspace === 'electronics' && elecTab() === tab) || elecSwitchTab(tab);

const tabOf = (mode: Mode): ElecTab => (mode === 'sch' ? 'SCHEMATIC' : '2D PCB');
showSheet.fill(mode => void (sheetShown() && elecSwitchTab(tabOf(mode))));

const BEHIND = 'The board has changed since it was made solid. Push to 3D PCB brings';

const hasSolid = () => A.features.some(f => f.type === 'pcb3d');

/** Showing the third tab makes a board, and merely opening a design must not add one to it. */
export function showNewDesign(): void {
  const tab = elecTab() === '3D PCB' && !hasSolid() ? 'SCHEMATIC' : elecTab();
  if (A.workspace !== 'electronics') A.tabs.electronics = tab;
  else if (tab === elecTab()) showTab();
  else elecSwitchTab(tab);
}

export function showTab(): void {
  closeCommand(false);
  const tab = elecTab();
  if (tab === '3D PCB') {
    leaveSheet();
    if (!hasSolid()) pushBoard();
    else A.viewer.fit();
    if (isSolidBehind()) toast(`${BEHIND} this one up to date`);
    return void drawBrowser();
  }
  if (tab === '2D PCB') syncBoard(A.elec.sch, A.elec.brd);
  ui.setMode(tab === 'SCHEMATIC' ? 'sch' : 'brd');
  elecSurface().show();
  ui.fit();
}

export function leaveSheet(): void {
  ui.letGo();
  ui.setTool('select');
  hideSurface();
}

/** Holes and drawings of the case are made by the solid. */
export function leaveWorkspace(): void {
  if (sheetShown() && isSolidBehind()) toast(`${BEHIND} the one in the design up to date`);
  leaveSheet();
}
