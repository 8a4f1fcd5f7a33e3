// The operations that only look. A script that uses no others leaves the open dialog, the sketch that is being
// drawn, and the steps to undo and redo as they are.
const LOOKING = new Set(
  `features bodies lastBody bodyNames errors warnings export save screenshot view hide show render
  jointValues configTable exportConfigurations drawingExport
  draftingEntities draftingLayers draftingSave
  elecDevices elecNets elecERC elecSimulate elecSpice elecDRC elecStats elecGerbers elecBOM
  filaments camPost camTools camStats simResults
  animActions animSeek animPlay animPublish
  cutList dfmCheck costEstimate routeReport flatPattern`.split(/\s+/),
);

/** `js` is the name that JavaScript calls it by. */
export const onlyLooks = (js: string): boolean => LOOKING.has(js) || js.startsWith('FORM.');
