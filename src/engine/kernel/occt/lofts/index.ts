// Promises solids and sheets through sections, and faces within any outline, that do not run through themselves.
// Is given closed wires in their order.
// Others call `loft` and `filling`.
export { loft } from './loft';
export { filling, freeEdges, gapAtEdges, sheetBetween, withoutHoles } from './sheets';
