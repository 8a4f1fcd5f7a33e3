// The electronics workspace: one circuit per design, as a schematic, a flat board and a solid. Here it joins the window.
import { deleteSelection } from '../../app/selection/bodies';
import { A } from '../../app/state';
import type { Editor } from '../../app/workspace/types';
import { importedDevices } from '../../engine/elec/library/registry';
import './commands';
import { ui } from './edits';
import './electronics.css';
import { elecImportFiles, elecLibLoad } from './my-parts';
import { elec } from './services';
import { onEscape, onKey } from './sheet/input';
import { sheetShown } from './state';
import { leaveWorkspace, showNewDesign, showTab } from './tab';
import { elecRows, OPEN_ROWS } from './tree';

Object.assign(globalThis, { __ELEC: ui, __KICAD: { importFiles: elecImportFiles, lib: importedDevices } });
elecLibLoad();

let treeOpened = false;

/** Does something on the sheet; false while the window shows the solid. */
const onSheet = (act: () => void) => () => {
  if (sheetShown()) act();
  return sheetShown();
};

export const editor: Editor = {
  enter: showTab,
  exit: leaveWorkspace,
  onTab: showTab,
  designChanged() {
    ui.steps.clear();
    ui.letGo();
    showNewDesign();
  },
  onKey: ({ key, altKey }) => sheetShown() && !altKey && onKey(ui, key),
  // What is selected in the design is not seen from the sheet, and must not be deleted from there.
  remove: () => sheetShown() || deleteSelection(),
  escape: onSheet(() => onEscape(ui)),
  toolWaits: () => sheetShown() && ui.tool !== 'select',
  hidesModel: sheetShown,
  fit: onSheet(() => ui.fit()),
  tree() {
    if (!treeOpened) for (const key of OPEN_ROWS) A.expand.add(key);
    treeOpened = true;
    return sheetShown() ? elecRows() : null;
  },
  undo: { ready: sheetShown, undo: () => ui.undo(), redo: () => ui.redo(), steps: () => ui.steps.steps() },
  services: { elec, elecImportFiles },
};
