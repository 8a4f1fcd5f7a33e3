// Promises walls of even thickness, each proved by points (proof), in whichever way one is found.
// Is given a solid, the faces to open and how far the wall reaches. Ways: the kernel's own (shell), `carved` from space, `rebuilt` face by face.
// Others call `shell`, and `provenWall`, `carvedWall` or `hollowQuilt` where they know better which way leads there.
export { backToBack } from './back-to-back';
export { callAfterSkin } from './called-after';
export { surfaceOf } from './carved/behind';
export { carvedWall, hasOnlyPatches, isFreeForm } from './carved/carve';
export { finless, hasKeenCorner, staysShut } from './carved/lips';
export { hollowQuilt, isQuilt } from './carved/patch-wall';
export { wholeSurface } from './proof/extend';
export { hasSharpOutside } from './proof/outer-corners';
export { type Reach, wallProof } from './proof/proof';
export { sheetProof } from './proof/sheet-proof';
export { bendsTightly } from './rebuilt/parallel';
export { provenWall } from './rebuilt/rebuilt';
export { NarrowStep, wholeAtSteps } from './set-back';
export { crossedWall, shell } from './shell';
export { openedThrough } from './ways/through-flats';
