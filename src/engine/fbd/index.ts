// Function block diagrams: the block table, one evaluation, the checks, the drawing and its editor.
export * from './blocks';
export * from './check';
export * from './drawing';
export * from './editor';
export { H, OX, OY, pinIn, pinOut, sizeOf, W, wirePath } from './geometry';
export * from './scan';
