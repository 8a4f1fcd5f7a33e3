// Promises walls of even thickness, each proved by points (proof), in whichever way one is found.
// Is given a solid, the faces to open and how far the wall reaches. `ways/ways.ts` lists the ways: the kernel's own, `rebuilt` face by face, `carved` from space.
// Others call `walled`, and `shell` for the plain ways alone; `wallProof` tells whether a wall is right, `sheetProof` the same of one on an open surface.
export { callAfterSkin, callBySides } from './called-after';
export { carvedWall, isFreeForm } from './carved/carve';
export { hasKeenCorner, staysShut } from './carved/lips';
export { wholeSurface } from './proof/extend';
export { hasSharpOutside } from './proof/outer-corners';
export { type Reach, wallProof } from './proof/proof';
export { sheetProof } from './proof/sheet-proof';
export { bendsTightly } from './rebuilt/parallel';
export { NarrowStep } from './set-back';
export { isFineMesh } from './ways/fine-mesh';
export { shell, type WallTask, walled } from './shell';
