// The one door to the B-rep kernel. No function here changes or uses up the shapes it is given.
// Lengths are millimetres, angles degrees, points and directions lists of three numbers.
export { outlineAlong } from './beside-outlines';
export * from './booleans';
export * from './meshing/closed-mesh';
export { APART, endsInCrowd, isInner, isSmooth, mixedOnRound, SMOOTH, turnAt } from './corners';
export * from './curves';
export { detached, scaled } from './detached';
export * from './details';
export * from './distance';
export * from './edges';
export * from './faces';
export * from './meshing/facets';
export * from './runtime/errors';
export { backToBack } from './offsets/back-to-back';
export { surfaceOf } from './offsets/behind';
export { callAfterSkin } from './offsets/called-after';
export { carvedWall, hasOnlyPatches, isFreeForm } from './offsets/carve';
export * from './offsets/extend';
export {
  giveUpKernel,
  initKernel,
  kernelLost,
  kernelReady,
  onKernelCrash,
  onKernelReplaced,
  R,
  replaceKernel,
} from './runtime/kernel';
export * from './runtime/in-hand';
export { isOutOfPatience, TookTooLong, withAllowance, withPatience } from './runtime/patience';
export { areAllOf } from './limits';
export * from './loft';
export { centreOfMass } from './face-shares';
export * from './measure';
export { mergeFaces, seamsOf, tidied, withWholeFaces } from './merge-seams';
export { withFlatSides } from './meshing/flat-sides';
export * from './meshing/mesh';
export * from './names';
export { hollowedOut } from './nested';
export { cutApart, fuseKeepingSeams, holdsSurface, splitBy, splitSolids } from './operate';
export { looksOutward } from './outward';
export * from './patches';
export { markApart, piecesOf } from './piles';
export { pointWithin } from './plugs';
export * from './plain-faces';
export { finless, hasKeenCorner, staysShut } from './offsets/lips';
export { hasSharpOutside } from './offsets/outer-corners';
export { bendsTightly } from './offsets/parallel';
export { type Reach, wallProof } from './offsets/proof';
export { provenWall } from './offsets/rebuilt';
export { hollowQuilt, isQuilt } from './offsets/patch-wall';
export { NarrowStep, wholeAtSteps } from './offsets/set-back';
export * from './relief';
export * from './sections';
export * from './self-contact';
export * from './sewing';
export * from './sheets';
export { tangentPlanes } from './smooth-patch';
export * from './offsets/sheet-proof';
export * from './offsets/shell';
export * from './solids';
export { foldsBeside, overlapsItself, partedBy, runsThroughItself, solidsOverlap } from './soundness';
export { polesThrough } from './offsets/spline-net';
export { openedThrough } from './offsets/through-flats';
export * from './sweeps';
export * from './step';
export * from './surfaces';
export * from './topology';
export * from './transform';
export * from './meshing/triangles';
export * from './wires';
