// Promises to tell whether one shape is sound where the kernel's own check passes it.
// Is given one shape, never an operation: whether a result is the right one is asked in `boolean` and in `offsets`.
// Others call `runsThroughItself` and `meetsItself`, `isSeenWhole` for a quick yes, and the looks at single faces and corners.
export { gapes, hasLooseCorner, hasSlackCorner, tightnessOf } from './loose-corners';
export { lacksEdge } from './lost-edges';
export { allLookOutward, looksOutward } from './outward';
export { checkOutlines, isPinched, pinchedFaces } from './pinched';
export { meetsItself } from './self-contact';
export { FEW, foldsBeside, overlapsItself, runsThroughItself } from './self-crossing';
export { isSpeck } from './specks';
export { isSeenWhole } from './star-shaped';
