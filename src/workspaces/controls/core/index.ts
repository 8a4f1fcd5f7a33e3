// What the folders of the workspace build on. Each joins in its own `register.ts`, which the editor finds.
export { addActions, ctCmd } from './actions';
export { isLinked, on } from './hooks';
export { addSheetKind, kindOf, type SheetKindDef, type SheetOf, type SheetSettings } from './kinds';
export { type ControlsUI, ui } from './ui';
