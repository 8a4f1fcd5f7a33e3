// The one door to the B-rep kernel. No function here changes or uses up the shapes it is given.
// Lengths are millimetres, angles degrees, points and directions lists of three numbers.
export { outlineAlong } from './build/beside-outlines';
export * from './boolean/booleans';
export * from './meshing/closed-mesh';
export { APART, endsInCrowd, mixedOnRound } from './fillets/corners';
export { isInner, isSmooth, SMOOTH, turnAt } from './shape/between-faces';
export * from './build/curves';
export { detached, scaled } from './build/detached';
export * from './fillets/fillets';
export { offsetSheet, simpleOffset } from './build/offset-sheets';
export { isValid } from './shape/valid';
export * from './measure/distance';
export * from './shape/edges';
export * from './build/faces';
export * from './meshing/facets';
export * from './runtime/errors';
export { backToBack } from './offsets/back-to-back';
export { surfaceOf } from './offsets/carved/behind';
export { callAfterSkin } from './offsets/called-after';
export { carvedWall, hasOnlyPatches, isFreeForm } from './offsets/carved/carve';
export * from './offsets/proof/extend';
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
export { areAllOf } from './boolean/run/limits';
export * from './lofts/loft';
export { centreOfMass } from './measure/face-shares';
export * from './measure/sizes';
export { mergeFaces, seamsOf, tidied, withWholeFaces } from './boolean/merge/merge-seams';
export { withFlatSides } from './boolean/merge/flat-sides';
export * from './meshing/mesh';
export * from './names';
export { hollowedOut } from './exchange/nested';
export { cutApart, fuseKeepingSeams, holdsSurface, splitBy, splitSolids } from './boolean/run/operate';
export { looksOutward } from './check/outward';
export * from './build/patches';
export { markApart, piecesOf } from './boolean/run/piles';
export { pointWithin } from './meshing/within';
export * from './boolean/merge/plain-faces';
export { finless, hasKeenCorner, staysShut } from './offsets/carved/lips';
export { hasSharpOutside } from './offsets/proof/outer-corners';
export { bendsTightly } from './offsets/rebuilt/parallel';
export { type Reach, wallProof } from './offsets/proof/proof';
export { provenWall } from './offsets/rebuilt/rebuilt';
export { hollowQuilt, isQuilt } from './offsets/carved/patch-wall';
export { NarrowStep, wholeAtSteps } from './offsets/set-back';
export * from './boolean/letters/relief';
export * from './build/sections';
export * from './check/self-contact';
export * from './build/sewing';
export * from './lofts/sheets';
export { tangentPlanes } from './measure/smooth-patch';
export * from './offsets/proof/sheet-proof';
export * from './offsets/shell';
export * from './build/solids';
export { partedBy, solidsOverlap } from './boolean/checks/soundness';
export { foldsBeside, overlapsItself, runsThroughItself } from './check/self-crossing';
export { polesThrough } from './build/spline-net';
export { openedThrough } from './offsets/ways/through-flats';
export * from './build/sweeps';
export * from './exchange/step';
export * from './shape/surfaces';
export * from './shape/topology';
export * from './build/transform';
export * from './meshing/triangles';
export * from './build/wires';
