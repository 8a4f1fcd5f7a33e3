// What the folders of the workspace build on. Each joins in its own `register.ts`, which the editor finds.
export { addActions } from './actions';
export { isLinked, on } from './hooks';
export { addSheetKind, kindOf, type SheetSettings } from './kinds';
export { ui } from './ui';
