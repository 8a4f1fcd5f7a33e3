// Starts a design of one kind: an empty one in its workspace, or a drawing inside the one that is open.
import { newDoc } from '../document/file';
import { drawBrowser } from '../document/hooks';
import { mayLeave } from '../document/leave';
import { massFor } from '../document/design-file/parts';
import { updateTitle } from '../document/title';
import { closeHome } from '../home/state';
import { runCommand } from '../shell/run';
import { setTabs } from '../shell/toolbar/toolbar';
import { A } from '../state';
import { withEditor } from '../workspace/editors';
import { setWorkspace } from '../workspace/switch';
import { currentWorkspace } from '../workspace/table';
import { showElecStart } from './elec-start';
import { type KindId, NEW_KINDS, type NewChoice } from './kinds';

/** For whoever has asked about unsaved work. */
export async function emptyDesign(): Promise<void> {
  closeHome();
  // Awaited, so that `newDoc` runs after the switch has finished.
  if (currentWorkspace() !== 'design') await setWorkspace('design');
  newDoc();
}

/**
 * Custom units take length and mass as chosen, or mm and g where none are given; with other units,
 * the mass unit follows from `massFor`. Only a part of type 'sheet' opens on the sheet metal tab.
 */
function model({ k, units = 'mm', len = 'mm', mass = 'g', partType }: NewChoice): void {
  A.units = units === 'custom' ? len : units;
  A.massUnit = units === 'custom' ? mass : massFor(units);
  A.designType = k as typeof A.designType;
  A.tab = k === 'part' && partType === 'sheet' ? 'SHEET METAL' : 'SOLID';
  setTabs('model');
  drawBrowser();
}

/**
 * The tab is set before the switch. `then` runs only if the workspace really is the current one
 * afterwards, so no command starts in the wrong place.
 */
async function enter(workspace: string, tab: string, then?: () => void): Promise<void> {
  A.tabs[workspace] = tab;
  await setWorkspace(workspace);
  if (currentWorkspace() === workspace) then?.();
}

const START: Record<KindId, (choice: NewChoice) => unknown> = {
  part: model,
  assembly: model,
  hybrid: model,
  drawing: ({ dwgType }) =>
    dwgType === 'drawing' ? runCommand('dwg_create') : withEditor('drawing', editor => editor.addEmpty?.()),
  draft: () => setWorkspace('drafting'),
  controls: () => setWorkspace('controls'),
  panel: () => enter('panel', 'SCHEDULE'),
  elec: () => enter('electronics', 'SCHEMATIC', showElecStart),
  elib: () => enter('electronics', 'SCHEMATIC', () => runCommand('el_place')),
};

/**
 * A kind of the group '2d' neither asks about unsaved work nor empties the design. For the others,
 * a refusal returns before anything has changed.
 */
export async function createNewKind(choice: NewChoice): Promise<void> {
  const { group } = NEW_KINDS[choice.k];
  if (group === '2d') closeHome();
  else if (await mayLeave('Start a new design?')) await emptyDesign();
  else return;
  // Comes after `emptyDesign`, so units and type are set on the new design and not on the one
  // being left.
  await START[choice.k](choice);
  updateTitle();
}
