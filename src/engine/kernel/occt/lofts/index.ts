// Promises solids and sheets through sections, and faces within any outline, that do not run through themselves.
// Is given closed wires in their order.
// Others call `loft` and `filling`.
export { loft, type LoftOptions } from './loft';
export { type Filling, filling, freeEdges, gapAtEdges, sheetBetween, withoutHoles } from './sheets';
