// Promises to tell whether one shape is sound where the kernel's own check, `isValid`, passes it.
// Is given one shape, never an operation: whether a result is the right one is asked in `boolean/checks`, `offsets/proof` and `fillets`.
// Others call `runsThroughItself` for a solid, `meetsItself` for a sheet, `overlapsItself` for a mesh, `solidsOverlap` for several solids.
export { foldsBeside, overlapsItself, runsThroughItself } from './self-crossing';
export { meetsItself } from './self-contact';
export { solidsOverlap } from './overlapping-solids';
// A quick yes; a no only means that it takes a longer look.
export { allLookOutward, looksOutward } from './outward';
export { isSeenWhole } from './star-shaped';
// What may be wrong with a single face, its outline and its corners.
export { hasLooseCorner, hasSlackCorner, largestCorner, LOOSE, SLACK } from './loose-corners';
export { lacksEdge } from './lost-edges';
export { isPinched } from './pinched';
export { isSpeck } from './specks';
