// The commands and dialogs of the control logic. Each takes the controls editor, as a LogicHost.
export { fbEditBlock } from './block-dialog';
export { ctData } from './data-dialog';
export { ctExport, ctImport, ctImportL5X } from './exchange';
export type { LogicHost } from './host';
export { ctNewFB, ctNewST, ctToST, fbNew, named, sfNew, showKind } from './sheets';
export { sfEditStep } from './step-dialog';
