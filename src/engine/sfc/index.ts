// Sequential function charts: steps and transitions, one scan, the checks, the drawing and its editor.
export * from './chart';
export { CHART_WIDTH, sheetH } from './drawing';
export * from './editor';
export * from './scan';
