// Operator screens: the widget table, the drawing, its editor, and working a live screen.
export * from './drawing';
export * from './editor';
export { widgetSVG } from './faces';
export type { OperatorAction, ScreenHost } from './operator';
export * from './screen';
export * from './settings';
export * from './view';
export * from './widgets';
